import type { BibleFrame, BiblePassage } from '../../bridge/records/program'
import type { SlideStyle } from '../../bridge/records/style'
import { BUILT_IN_CANVAS, type CanvasSize } from '../program/canvas'
import type { Paddings } from '../program/margins'
import { getShownVerses, renderPassageTitle, renderShownVerse } from '../program/scripture-html'
import { DEFAULT_TEXT_STYLE } from '../program/style'
import { lastNumberOf, verseLabel } from '../program/verse-numbers'
import { fontFamilyList } from './font-family'
import { WORD_BREAK } from './line-ends'
import { drawMarkup } from './Markup'
import pageStyleSheet from './slide.css?inline'
import { getLineLength } from './text-styles'

/** Used where a canvas or style says nothing, or 0. Lengths in px; the line height is a factor. */
export const DEFAULT_FRAME_CONFIG = {
  containerWidth: BUILT_IN_CANVAS.width,
  containerHeight: BUILT_IN_CANVAS.height,
  defaultFontSize: 48,
  defaultLineHeight: 1.6,
  defaultPadding: 64,
} as const

/**
 * The screens of a Bible item on one output. Text is measured in the page as it stands: wait for
 * `loadFrameFont` first, or the screens are cut for the stand-in font.
 */
export function calculateAllFrames(
  passages: readonly BiblePassage[],
  style: SlideStyle,
  containerSize?: CanvasSize,
  versionName?: string,
): BibleFrame[] {
  return passages.flatMap((passage, index) =>
    calculatePassageFrames(passage, index, style, containerSize, versionName),
  )
}

/** The screens of one passage: whole verses, in order, each on one screen. At least one screen. */
export function calculatePassageFrames(
  passage: BiblePassage,
  passageIndex: number,
  style: SlideStyle,
  containerSize: CanvasSize = BUILT_IN_CANVAS,
  versionName?: string,
): BibleFrame[] {
  if (getShownVerses(passage).length === 0) return [{ passageIndex, startVerseIndex: 0, endVerseIndex: 0 }]
  const { paddingTop, paddingBottom } = getPaddings(style)
  const heights = measurePassage(passage, style, containerSize, versionName)
  return divideVerses(heights, containerSize.height - paddingTop - paddingBottom).map(
    ([startVerseIndex, endVerseIndex]) => ({ passageIndex, startVerseIndex, endVerseIndex }),
  )
}

/** Heights in px; the edges of the verses count from a common top. */
interface PassageHeights {
  readonly verses: readonly { readonly top: number; readonly bottom: number }[]
  /** the heading that the passage's first screen shows */
  readonly heading: number
  /** kept free on the screens after it */
  readonly titleRoom: number
}

/** Fills each screen with as many verses as fit. A verse that is too high for any screen gets its own. */
export function divideVerses(
  heights: PassageHeights,
  availableHeight: number,
): [start: number, end: number][] {
  const { verses, heading, titleRoom } = heights
  const frames: [number, number][] = []
  let start = 0
  for (let index = 1; index < verses.length; index++) {
    const needed = (start === 0 ? heading : titleRoom) + verses[index].bottom - verses[start].top
    if (needed > availableHeight) {
      frames.push([start, index - 1])
      start = index
    }
  }
  return [...frames, [start, verses.length - 1]]
}

/** Resolves when the text of a style's font can be measured; a font that can't be had counts as ready. */
export async function loadFrameFont(style: SlideStyle, passages: readonly BiblePassage[]): Promise<void> {
  const { fontFamily, fontSize } = style.text ?? DEFAULT_TEXT_STYLE
  // Large fonts come in pieces by script: only the text tells which ones are needed.
  const text = passages.flatMap((passage) => getShownVerses(passage).map(({ words }) => words)).join('')
  const font = `${fontSize}px ${fontFamilyList(fontFamily)}`
  await Promise.all([document.fonts.load(font, text), document.fonts.load(`bold ${font}`, text)]).catch(
    () => undefined,
  )
}

/** Short name, chapter and verses, as in "约 3:16-18". It only reserves the room of a title. */
export function generateFrameTitle(
  passage: BiblePassage,
  startVerseIndex: number,
  endVerseIndex: number,
): string {
  const bookName = passage.bookAbbName ?? ''
  const start = passage.verses[startVerseIndex]
  if (!start) return bookName
  const end = passage.verses[endVerseIndex] ?? start
  const range = startVerseIndex === endVerseIndex ? verseLabel(start) : `${start.Verse}-${lastNumberOf(end)}`
  return `${bookName} ${passage.chapter}:${range}`
}

function getPaddings(style: SlideStyle): Paddings {
  const { defaultPadding } = DEFAULT_FRAME_CONFIG
  return {
    paddingTop: style.layout?.paddingTop || defaultPadding,
    paddingRight: style.layout?.paddingRight || defaultPadding,
    paddingBottom: style.layout?.paddingBottom || defaultPadding,
    paddingLeft: style.layout?.paddingLeft || defaultPadding,
  }
}

/**
 * A box off the screen with an output's canvas, paddings and font. Shadowed, so that the editor's own style
 * sheets don't change the measure; the pages' one applies. The caller attaches and removes it.
 */
export function createMeasureContainer(canvas: CanvasSize, style: SlideStyle) {
  const { defaultFontSize, defaultLineHeight } = DEFAULT_FRAME_CONFIG
  const fontSize = style.text?.fontSize || defaultFontSize

  const root = document.createElement('div')
  root.style.all = 'initial'
  Object.assign(root.style, {
    position: 'absolute',
    left: '-9999px',
    top: '-9999px',
    width: `${canvas.width}px`,
    height: `${canvas.height}px`,
    overflow: 'hidden',
    containerType: 'size',
    fontFamily: fontFamilyList(style.text?.fontFamily),
    fontSize: `${fontSize}px`,
    lineHeight: String(style.text?.lineHeight || defaultLineHeight),
    letterSpacing: `${style.text?.letterSpacing || 0}px`,
    wordBreak: WORD_BREAK,
  })
  const sheet = document.createElement('style')
  sheet.textContent = pageStyleSheet
  const layer = document.createElement('div')
  layer.className = 'slide-content-layer'
  layer.dataset.type = 'bible'
  for (const [side, padding] of Object.entries(getPaddings(style))) {
    layer.style[side as 'paddingTop'] = `${padding}px`
  }
  const title = document.createElement('h1')
  title.className = 'slide-title'
  title.style.fontSize = `${Math.round(0.5 * fontSize)}px`
  const content = document.createElement('div')
  content.className = 'slide-text'
  layer.append(title, content)
  root.attachShadow({ mode: 'open' }).append(sheet, layer)
  return { root, title, content }
}

/** The one place that lays text out: the whole passage at once, however many screens it will fill. */
function measurePassage(
  passage: BiblePassage,
  style: SlideStyle,
  canvas: CanvasSize,
  versionName?: string,
): PassageHeights {
  const { root, title, content } = createMeasureContainer(canvas, style)
  const fontSize = style.text?.fontSize || DEFAULT_FRAME_CONFIG.defaultFontSize
  const room = {
    letterSpacing: style.text?.letterSpacing,
    lineLength: getLineLength(getPaddings(style), canvas.width),
  }
  const paragraphs = getShownVerses(passage).map((verse) =>
    renderShownVerse(verse)
      .split('\n')
      .map((line) => {
        const paragraph = document.createElement('p')
        paragraph.innerHTML = drawMarkup(line, { ...room, fontSize })
        return paragraph
      }),
  )
  content.append(...paragraphs.flat())
  title.textContent = generateFrameTitle(passage, 0, passage.verses.length - 1)
  document.body.append(root)
  try {
    const verses = paragraphs.map((lines) => ({
      top: lines[0].getBoundingClientRect().top,
      bottom: lines[lines.length - 1].getBoundingClientRect().bottom,
    }))
    const titleRoom = title.getBoundingClientRect().height

    // The heading that people see is larger than the text and stands apart from it.
    const titleSize = Math.round(1.2 * fontSize)
    title.innerHTML = drawMarkup(renderPassageTitle(passage, versionName), {
      ...room,
      fontSize: titleSize,
    })
    title.style.fontSize = `${titleSize}px`
    const heading = content.getBoundingClientRect().top - title.getBoundingClientRect().top
    return { verses, heading, titleRoom }
  } finally {
    root.remove()
  }
}
