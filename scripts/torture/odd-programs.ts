/*
 * Makes programmes whose texts are put together from awkward words, for tests that send them
 * somewhere and compare what returns. Small makers build on each other: words become lines, lines
 * become texts, and these fill styles, widgets, sections and whole items. All of them draw from
 * the one dice that the caller passes in, so the order of the draws decides the result. Adding,
 * removing or moving a draw changes what a known seed makes.
 */
import type {
  LyricsSection,
  PartialSlideStyle,
  ProgramDocument,
  SermonProjectionSlide,
  Slide,
} from '../../bridge/records'
import { DEFAULT_STYLE, DEFAULT_VIDEO_PLAYBACK_STATE } from '../../bridge/records/defaults'
import type { Widget } from '../../bridge/records/widgets'
import type { Dice } from './dice'

/** What people have typed or pasted, or well might. Some of it looks like markup, code or an attack. */
export const WORDS = [
  ...[
    '奇异恩典',
    'Amazing grace',
    '<ann@example.org>',
    '<pause>',
    'I <3 you',
    '1 < 2 > 0',
    '<<重复>>',
    'a <b',
  ],
  ...[
    '<b>',
    '</b>',
    '<p>光',
    '<!-- 停 -->',
    '</script>',
    '<title>',
    '&amp;',
    'R&B',
    '&#8203;',
    '"引号"',
    '“引号',
  ],
  ...['\n', '\n\n', '\r\n', '\t', '   ', '\u3000', '\u200b', '\u2028', '\ufeff', '\u0000', '\u001b'],
  ...['👨‍👩‍👧', '𠮷', 'e\u0301', 'שלום', 'السلام', 'ﷺ', '聖\ufe00', '①', '½'],
  ...[
    '$&$1',
    '{count}',
    '%E8%AE',
    '%s',
    '\\',
    '\\n',
    '`',
    '```',
    '---',
    '| a | b |',
    '1. ',
    '- ',
    '# ',
    '__',
    '~~',
  ],
  ...['C:\\主日\\湖.png', '\\\\nas\\a.png', 'https://example.org/?a=1&b=2', 'assets/slides/a.png', 'data:,x'],
  ...['null', 'undefined', 'NaN', '0', '-1', 'true', '{}', '[]', 'constructor', '__proto__', 'toString'],
]

/** The same dice make the same programme: odd in every text, and as honest as any. */
export function makeOddProgram(dice: Dice): ProgramDocument {
  // The list may be empty, so callers get empty texts, items without sections and programmes
  // without items as well. The + 1 is there to let the full number come up.
  const some = <T>(most: number, make: (index: number) => T): T[] =>
    Array.from({ length: dice.below(most + 1) }, (_, index) => make(index))
  // Spreading the empty object leaves the key out altogether, rather than present and undefined.
  // When it is left out, its maker isn't called and draws nothing from the dice.
  const perhaps = <T extends object>(make: () => T): T | object => (dice.roll() < 0.5 ? make() : {})
  // The words are drawn before the joiner. No words at all give an empty line.
  const line = () => some(6, () => dice.pick(WORDS)).join(dice.pick(['', ' ']))
  /** Now and then a long list of the same kind. */
  const text = () => (dice.roll() < 0.1 ? `${dice.pick(WORDS)}\n`.repeat(400) : some(4, line).join('\n'))

  // Each part is drawn for itself, so a style can have all three, some or none.
  const style = (): PartialSlideStyle => ({
    ...perhaps(() => ({ text: { fontSize: 8 + dice.below(200), fontFamily: line(), color: '#fff' } })),
    ...perhaps(() => ({ background: { type: 'color', color: '#102030', blur: dice.below(20) } })),
    ...perhaps(() => ({ layout: { paddingTop: dice.below(400) } })),
  })
  // All three candidates are built before one is picked, so the lines for the marquee and the date
  // are drawn even when the clock wins.
  const widget = (id: string): Widget =>
    dice.pick<Widget>([
      { id, type: 'marquee', position: 'center', text: line(), speed: 50 },
      { id, type: 'clock', position: 'top-left', format: '24h', showSeconds: false },
      { id, type: 'date', position: 'center', dateFormat: line() },
    ])
  // A section comes in both forms that the type allows: a bare string, or an object with its
  // content and perhaps a label and style.
  const section = (): LyricsSection =>
    dice.roll() < 0.5 ? text() : { content: text(), ...perhaps(() => ({ label: line(), style: style() })) }
  const verse = (index: number) => ({ Verse: index + 1, Scripture: line() })
  const page = (id: string): SermonProjectionSlide => ({
    id,
    projectionType: dice.pick(['verse', 'points', 'table', 'custom']),
    ...perhaps(() => ({ title: line(), hidden: dice.roll() < 0.5 })),
    ...perhaps(() => ({ content: text() })),
    ...perhaps(() => ({ items: some(4, line) })),
    ...perhaps(() => ({ verseRef: { book: line(), chapter: 3, verseStart: 16, written: line() } })),
  })

  const item = (index: number): Slide => {
    const id = `item-${index}`
    // The later text replaces the one from style() whole, so an item's own style has a font size
    // of 60 and no font family or colour. A section's style keeps what was drawn.
    const base = {
      id,
      title: line(),
      ...perhaps(() => ({ style: { ...style(), text: { fontSize: 60 } } })),
      ...perhaps(() => ({ widgets: some(2, (number) => widget(`${id}-${number}`)) })),
    }
    // These are functions, unlike the widgets above, so only the picked kind is built and draws
    // from the dice; the call at the end builds it.
    return dice.pick<() => Slide>([
      () => ({ ...base, type: 'lyrics', sections: some(5, section), currentSection: 0 }),
      () => ({ ...base, type: 'announcement', content: text() }),
      () => ({
        ...base,
        type: 'bible',
        versionId: 'cunps',
        versionName: line(),
        passages: some(3, () => ({
          ...{ bookName: line(), bookAbbName: line(), chapter: 3, reference: line(), verses: some(9, verse) },
          ...perhaps(() => ({ editedContent: text() })),
        })),
      }),
      () => ({
        ...base,
        type: 'video',
        filePath: '',
        playbackState: DEFAULT_VIDEO_PLAYBACK_STATE,
        ...perhaps(() => ({ overlay: { enabled: true, content: text(), position: 'top' } })),
      }),
      () => ({
        ...base,
        type: 'sermon',
        manuscript: text(),
        projectionSlides: some(5, (number) => page(`${id}-${number}`)),
        currentProjectionIndex: 0,
        ...perhaps(() => ({ manuscriptMeta: { title: line(), author: line(), scripture: line() } })),
      }),
    ])()
  }

  // Drawn ahead of the profiles and global widgets, so a change to those leaves a seed's items as
  // they were.
  const program = some(8, item)
  return {
    program,
    defaultStyle: DEFAULT_STYLE,
    profiles: some(2, (index) => ({
      ...{ id: `output-${index}`, name: line(), canvasWidth: 1280, canvasHeight: 720 },
      ...perhaps(() => ({ styleOverrides: { layout: { paddingLeft: dice.below(90) } } })),
    })),
    displayAssignments: {},
    globalWidgets: some(2, (number) => widget(`global-${number}`)),
  }
}
