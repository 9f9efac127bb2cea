import { useEffect } from 'react'
import {
  type BibleFrame,
  type BibleSlide,
  DEFAULT_OUTPUT,
  type ProjectionProfile,
  type Slide,
} from '../../../bridge/records/program'
import type { SlideStyle } from '../../../bridge/records/style'
import { getCanvasSize } from '../../program/canvas'
import { getSlideStyle } from '../../program/payload'
import { sameJson } from '../../program/plain-data'
import { type ProgramStore, useProgramStore } from '../../program/store'
import { fontFamilyList } from '../../slides'
import { calculateAllFrames, loadFrameFont } from '../../slides/bible-frames'
import { getDisplayedSlide, useActiveProfile } from './displayed'

const isBible = (slide: Slide | null | undefined): slide is BibleSlide => slide?.type === 'bible'

function getDisplayedBible(state: ProgramStore): BibleSlide | undefined {
  const slide = getDisplayedSlide(state)
  return isBible(slide) ? slide : undefined
}

/** The longest psalm on three outputs. Of more, those that nobody sees follow in quiet moments. */
const MOST_VERSES_AT_ONCE = 600

/** Draws nothing, so that what it watches draws nothing again. Keys turn pages also while the preview isn't there. */
export function BibleFrames(): null {
  useBibleFrames()
  return null
}

/**
 * Cuts Bible items into screens, for each output apart, since each has its own canvas and text size. Measuring text
 * is the dearest work of the preview: it happens once for the same words in the same looks.
 */
export function useBibleFrames(): void {
  const slide = useProgramStore(getDisplayedBible)
  const program = useProgramStore((state) => state.program)
  const isCreating = useProgramStore((state) => state.creationDraft !== null)
  const defaultStyle = useProgramStore((state) => state.defaultStyle)
  const profiles = useProgramStore((state) => state.profiles)
  const seenOutputs = useProgramStore((state) => state.seenOutputs)
  const profile = useActiveProfile()

  // What is on show can't wait: its next step may be projected at once.
  useEffect(() => {
    if (!slide) return
    const others = isCreating ? [] : [...profiles, null]
    const verses = slide.passages.reduce((sum, passage) => sum + passage.verses.length, 0)
    let room = MOST_VERSES_AT_ONCE
    for (const output of [profile, ...others]) {
      if (isMeasured(findBible(slide.id) ?? slide, output, defaultStyle)) continue
      room -= verses
      if (room >= 0 || output === profile || seenOutputs.includes(keyOf(output))) {
        measureFrames(slide, output, defaultStyle)
      }
    }
  }, [slide, isCreating, profile, profiles, seenOutputs, defaultStyle])

  // The rest of the service follows one by one in quiet moments: the overview shows all screens, and stepping
  // into a long passage must not have to wait for them.
  useEffect(() => {
    const work = measureInTurn(program, new Set([profile, ...profiles, null]), defaultStyle)
    // Each one mostly changes the programme, which begins this anew. The next must not hang on that.
    const goOn = () =>
      requestIdleCallback(() => {
        if (!work.next().done) turn = goOn()
      })
    let turn = goOn()
    return () => cancelIdleCallback(turn)
  }, [program, profile, profiles, defaultStyle])
}

/** Stops after each reading that had to be measured. */
function* measureInTurn(
  program: readonly Slide[],
  outputs: Iterable<ProjectionProfile | null>,
  defaultStyle: SlideStyle,
) {
  for (const output of outputs) {
    for (const item of program) {
      if (!isBible(item) || isMeasured(item, output, defaultStyle)) continue
      measureFrames(item, output, defaultStyle)
      yield
    }
  }
}

const keyOf = (profile: ProjectionProfile | null) => profile?.id ?? DEFAULT_OUTPUT

/** The looks that the screens of some verses were last measured in, by output. */
const measuredLooks = new WeakMap<BibleSlide['passages'], Map<string, string>>()

function describeLooks(
  slide: BibleSlide,
  profile: ProjectionProfile | null,
  defaultStyle: SlideStyle,
): string {
  const { text, layout } = getSlideStyle(defaultStyle, slide, profile)
  const { fontFamily, fontSize, lineHeight, letterSpacing } = text
  const font = [fontFamily, fontSize, lineHeight, letterSpacing]
  return JSON.stringify([getCanvasSize(profile), font, layout, slide.versionName])
}

/**
 * Screens that came with the programme were cut for the fonts of another computer: they don't count. An item without
 * verses has none to measure.
 */
function isMeasured(slide: BibleSlide, profile: ProjectionProfile | null, defaultStyle: SlideStyle): boolean {
  const { passages, framesByProfile } = slide
  if (passages.length === 0) return true
  const looks = measuredLooks.get(passages)?.get(keyOf(profile))
  return (
    framesByProfile?.[keyOf(profile)]?.dirty === false &&
    looks === describeLooks(slide, profile, defaultStyle)
  )
}

function measureFrames(slide: BibleSlide, profile: ProjectionProfile | null, defaultStyle: SlideStyle): void {
  const { passages, versionName } = slide
  const style = getSlideStyle(defaultStyle, slide, profile)
  const measure = () => calculateAllFrames(passages, style, getCanvasSize(profile), versionName)

  const looks = describeLooks(slide, profile, defaultStyle)
  const known = measuredLooks.get(passages) ?? new Map<string, string>()
  measuredLooks.set(passages, known.set(keyOf(profile), looks))
  const frames = measure()
  storeFrames(slide.id, keyOf(profile), frames)
  if (isFontLoaded(style, slide)) return
  // The screens can't wait for the font, but they are cut anew when it has come.
  loadFrameFont(style, passages).then(() => {
    const isUnchanged = findBible(slide.id)?.passages === passages && known.get(keyOf(profile)) === looks
    const remeasured = isUnchanged ? measure() : frames
    if (!sameJson(remeasured, frames)) storeFrames(slide.id, keyOf(profile), remeasured)
  })
}

function isFontLoaded({ text }: SlideStyle, slide: BibleSlide): boolean {
  const words = slide.passages.flatMap((passage) => passage.verses.map((verse) => verse.Scripture)).join('')
  return document.fonts.check(`${text.fontSize}px ${fontFamilyList(text.fontFamily)}`, words)
}

function findBible(id: string): BibleSlide | undefined {
  const { program, creationDraft } = useProgramStore.getState()
  const slide = creationDraft?.id === id ? creationDraft : program.find((candidate) => candidate.id === id)
  return isBible(slide) ? slide : undefined
}

function storeFrames(slideId: string, outputId: string, frames: readonly BibleFrame[]): void {
  const { creationDraft, updateCreationDraftBibleFrames, initBibleFrames } = useProgramStore.getState()
  if (creationDraft?.id === slideId) updateCreationDraftBibleFrames(outputId, frames)
  else initBibleFrames(slideId, outputId, frames)
}
