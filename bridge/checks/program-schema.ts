/*
 * Describes what a programme's file may hold and brings it into the shape that the rest of the
 * program works with. Small checks for texts, colours and numbers are put together to styles,
 * widgets, items and outputs, and at last to `programSchema`. Defaults, clamping and conversions
 * happen while a value is checked, so the output can differ from the input. Items and widgets are
 * checked by their `type`, through `byType`. The constants are built from top to bottom when the
 * module is loaded, so each must stand before those that use it; `byType` and `listFields` are
 * function declarations and may stand at the end. `KNOWN_FIELDS` is gathered from the finished
 * schemas.
 */
import * as v from 'valibot'
import { generateId } from '../generate-id'
import {
  DEFAULT_LAYOUT,
  DEFAULT_TELEPROMPTER_CONFIG,
  DEFAULT_TEXT_STYLE,
  DEFAULT_TRANSITION,
  DEFAULT_VIDEO_PLAYBACK_STATE,
} from '../records/defaults'
import type {
  AnnouncementSlide,
  LyricsSection,
  ProgramDocument,
  ProjectionProfile,
  Slide,
  SlideOverride,
} from '../records/program'
import type { BackgroundConfig, PartialSlideStyle, SlideStyle } from '../records/style'
import type { CountdownWidget, Widget } from '../records/widgets'
import { bringInto, RANGES, type Range } from './limits'
import { withThreeSlashes } from './media-sources'

/**
 * The records of a programme as files may hold them. A field with a default may be missing; fields that aren't named
 * here stay on their records.
 */
type Check<T> = v.GenericSchema<unknown, T>

/** For numbers that tell something and aren't drawn: places, lengths of films, numbers of verses. */
const LARGEST = 1_000_000

/**
 * A number is taken as its digits, so a label of 12 becomes '12'. The first pattern finds any
 * surrogate, also those of a whole pair; the second, with its `u` flag, matches only halves that
 * stand alone, so an emoji stays as it is.
 */
const text = v.pipe(
  v.union([v.string(), v.pipe(v.number(), v.transform(String))]),
  // Half a character, as a careless cut leaves it, can't become part of an address.
  // Photos inside a text take millions of letters, so the halves are only looked for where any character has two.
  v.transform((value) =>
    /[\ud800-\udfff]/.test(value) ? value.replace(/\p{Surrogate}/gu, '\ufffd') : value,
  ),
)
/** In a shadow's place a longer text could stand for twenty shadows more. */
const COLOUR =
  /^(?:#[\da-f]{3,8}|[a-z]{3,30}|(?:rgb|hsl|hwb|lab|lch|oklab|oklch|color)a?\([\w\s.,%/+-]{1,99}\))$/i
/** What is none leaves the usual one. */
const colour = <Usual extends string | undefined>(usual: Usual) =>
  v.optional(
    v.pipe(
      text,
      v.transform((value) => (COLOUR.test(value.trim()) ? value : usual)),
    ),
    usual,
  )
const flag = v.boolean()
/** Much is looked up by ids, in records that have some names of their own and in lists with fixed places. */
const id = v.pipe(
  text,
  v.check((value) => !(value in {}) && !value.startsWith('__')),
)
/**
 * Beyond these bounds a number is refused rather than brought into them, so under `mend` it is
 * taken out and the field's default holds. Numbers made by `within` are clamped instead.
 */
const number = v.pipe(v.number(), v.minValue(-LARGEST), v.maxValue(LARGEST))
const amount = v.pipe(v.number(), v.minValue(0), v.maxValue(LARGEST))
/**
 * A value out of range is no issue here, so `mend` neither takes it out nor counts it: a font size
 * of 500 becomes 300, and one of 2 becomes 8. What is no number at all still fails.
 */
const within = (range: Range) =>
  v.pipe(
    v.number(),
    v.transform((value) => bringInto(range, value)),
  )
/**
 * One clamping check for each row of `RANGES`, under the same name. The cast is needed because
 * `Object.fromEntries` loses the names; a new row is available here without further work.
 */
const drawn = Object.fromEntries(Object.entries(RANGES).map(([name, range]) => [name, within(range)])) as {
  readonly [Name in keyof typeof RANGES]: ReturnType<typeof within>
}

/** Where an item stands: anything that is no number means its beginning. */
const cursor = v.fallback(v.optional(v.number(), 0), 0)

/**
 * Without a bucket, checksum or ext the reference can't be used, and `mend` takes out the whole of
 * it. The records that carry one have it as optional, so they stay. The size isn't held to
 * `LARGEST`.
 */
const cloudRef = v.looseObject({
  bucket: text,
  checksum: text,
  ext: text,
  fileId: v.optional(text),
  spaceId: v.optional(text),
  size: v.optional(v.number()),
  filename: v.optional(text),
  fileName: v.optional(text),
})

/**
 * No field has a default, so one that is missing stays missing. That lets the same check serve the
 * default style and the partial ones.
 */
const background: Check<BackgroundConfig> = v.looseObject({
  type: v.optional(v.picklist(['image', 'video', 'color'])),
  path: v.optional(text),
  color: colour(undefined),
  resourceId: v.optional(text),
  cloudRef: v.optional(cloudRef),
  overlay: v.optional(drawn.share),
  overlayColor: colour(undefined),
  brightness: v.optional(drawn.brightness),
  blur: v.optional(drawn.pictureBlur),
  glass: v.optional(flag),
  glassBlur: v.optional(drawn.glassBlur),
  glassOpacity: v.optional(drawn.share),
  glassColor: colour(undefined),
  glassBorderRadius: v.optional(drawn.cornerRadius),
  glassMarginTop: v.optional(drawn.margin),
  glassMarginRight: v.optional(drawn.margin),
  glassMarginBottom: v.optional(drawn.margin),
  glassMarginLeft: v.optional(drawn.margin),
  glassMarginLinked: v.optional(flag),
})

const { textShadow: shadow, textStroke: stroke } = DEFAULT_TEXT_STYLE

/**
 * An optional field's default goes through the check that it wraps. A missing `textShadow`
 * therefore begins as {} and comes out with all five fields filled in, and `textStroke` likewise
 * with its three.
 */
const textStyle = v.looseObject({
  fontFamily: v.optional(text, DEFAULT_TEXT_STYLE.fontFamily),
  fontSize: v.optional(drawn.fontSize, DEFAULT_TEXT_STYLE.fontSize),
  color: colour(DEFAULT_TEXT_STYLE.color),
  letterSpacing: v.optional(drawn.letterSpacing, DEFAULT_TEXT_STYLE.letterSpacing),
  lineHeight: v.optional(drawn.lineHeight, DEFAULT_TEXT_STYLE.lineHeight),
  textShadow: v.optional(
    v.looseObject({
      enabled: v.optional(flag, shadow.enabled),
      color: colour(shadow.color),
      blur: v.optional(drawn.shadowBlur, shadow.blur),
      offsetX: v.optional(drawn.shadowOffset, shadow.offsetX),
      offsetY: v.optional(drawn.shadowOffset, shadow.offsetY),
    }),
    {},
  ),
  textStroke: v.optional(
    v.looseObject({
      enabled: v.optional(flag, stroke.enabled),
      color: colour(stroke.color),
      width: v.optional(drawn.strokeWidth, stroke.width),
    }),
    {},
  ),
})

const layout = v.looseObject({
  horizontalAlign: v.optional(v.picklist(['left', 'center', 'right']), DEFAULT_LAYOUT.horizontalAlign),
  verticalAlign: v.optional(v.picklist(['top', 'center', 'bottom']), DEFAULT_LAYOUT.verticalAlign),
  paddingTop: v.optional(drawn.margin, DEFAULT_LAYOUT.paddingTop),
  paddingBottom: v.optional(drawn.margin, DEFAULT_LAYOUT.paddingBottom),
  paddingLeft: v.optional(drawn.margin, DEFAULT_LAYOUT.paddingLeft),
  paddingRight: v.optional(drawn.margin, DEFAULT_LAYOUT.paddingRight),
})

const transition = v.looseObject({
  enabled: v.optional(flag, DEFAULT_TRANSITION.enabled),
  type: v.optional(
    v.picklist([
      ...(['none', 'fade', 'slide-left', 'slide-right', 'slide-up'] as const),
      ...(['slide-down', 'zoom-in', 'zoom-out'] as const),
    ]),
    DEFAULT_TRANSITION.type,
  ),
  duration: v.optional(drawn.transition, DEFAULT_TRANSITION.duration),
  easing: v.optional(
    v.picklist(['ease', 'ease-in', 'ease-out', 'ease-in-out', 'linear']),
    DEFAULT_TRANSITION.easing,
  ),
})

/**
 * Each {} is filled in by its own check, so an empty style comes out complete, with no background.
 */
const defaultStyle: Check<SlideStyle> = v.looseObject({
  background: v.optional(v.nullable(background), null),
  text: v.optional(textStyle, {}),
  layout: v.optional(layout, {}),
  transition: v.optional(transition, {}),
})

/**
 * `v.partial` lets missing fields stay missing, so that a partial style names only what it
 * changes. It goes one level deep: a `textShadow` that is there still gets defaults for the fields
 * it lacks. `v.partial` takes object schemas without a pipe, so the three that it wraps must stay
 * such.
 */
const partialStyleEntries = {
  background: v.optional(v.nullable(background)),
  text: v.optional(v.partial(textStyle)),
  layout: v.optional(v.partial(layout)),
  transition: v.optional(v.partial(transition)),
}
export const partialStyle: Check<PartialSlideStyle> = v.looseObject(partialStyleEntries)

/**
 * `generateId` is passed as a function, so each widget without an id gets one of its own. The same
 * happens under `mend` to an id that the check refuses, such as 'toString': it is taken out first
 * and replaced on the next pass.
 */
const widgetEntries = {
  id: v.optional(id, generateId),
  position: v.optional(
    v.picklist([
      ...(['top-left', 'top-center', 'top-right', 'center-left', 'center', 'center-right'] as const),
      ...(['bottom-left', 'bottom-center', 'bottom-right'] as const),
    ]),
    'center',
  ),
  offsetX: v.optional(drawn.offset),
  offsetY: v.optional(drawn.offset),
  width: v.optional(drawn.widgetLength),
  height: v.optional(drawn.widgetLength),
  opacity: v.optional(drawn.share),
  fontSize: v.optional(drawn.fontSize),
  color: colour(undefined),
}

/**
 * Shared by today's countdown widget and the retired countdown item, so that both read old and new
 * files with the same defaults. The duration is in seconds: 300 are five minutes, and 100,000 are
 * brought down to 86,399.
 */
const countdownEntries = {
  duration: v.optional(drawn.countdown, 300),
  displayMode: v.optional(v.picklist(['hms', 'ms', 'seconds']), 'ms'),
  showProgressBar: v.optional(flag, true),
  showEndMessage: v.optional(flag, false),
  endMessage: v.optional(text, ''),
}

/**
 * Each key has to be the `type` that its check demands, since `byType` finds the check by it.
 * `satisfies` makes the compiler ask for an entry when a new type of widget is added. In
 * 'svg-animation' the width and height stand after the spread on purpose: they replace the common
 * ones and end at 800 pixels.
 */
const widgets = {
  countdown: v.looseObject({ ...widgetEntries, type: v.literal('countdown'), ...countdownEntries }),
  clock: v.looseObject({
    ...widgetEntries,
    type: v.literal('clock'),
    format: v.optional(v.picklist(['24h', '12h']), '24h'),
    showSeconds: v.optional(flag, true),
  }),
  'svg-animation': v.looseObject({
    ...widgetEntries,
    type: v.literal('svg-animation'),
    width: v.optional(drawn.drawingLength),
    height: v.optional(drawn.drawingLength),
    svgContent: v.optional(text, ''),
  }),
  marquee: v.looseObject({
    ...widgetEntries,
    type: v.literal('marquee'),
    text: v.optional(text, ''),
    speed: v.optional(drawn.marqueeSpeed),
    direction: v.optional(v.picklist(['left', 'right'])),
  }),
  date: v.looseObject({ ...widgetEntries, type: v.literal('date'), dateFormat: v.optional(text) }),
} satisfies { [Type in Widget['type']]: Check<Widget & { type: Type }> }

/**
 * A widget of an unknown type keeps its place as long as its type is a text; its common fields are
 * checked, the others stay untouched. Without a type it fails, and `mend` takes it out of its
 * list.
 */
const widget = byType<Widget>(widgets, v.looseObject({ ...widgetEntries, type: v.string() }))

/**
 * What all items have in common. Unlike a widget, an item without an id gets an empty one here,
 * not a new one.
 */
const itemEntries = {
  id: v.optional(id, ''),
  title: v.optional(text, ''),
  style: v.optional(partialStyle),
  widgets: v.optional(v.array(widget)),
  placeholder: v.optional(flag),
}

const styledSection = v.looseObject({
  content: text,
  label: v.optional(text),
  style: v.optional(partialStyle),
})
/**
 * A section is either a bare text or a record with a style. Choosing by the kind of input, rather
 * than with a union, keeps the path of an issue exact: a bad label is taken out alone, and the
 * section stays. Null counts as an object here, and fails.
 */
const section: Check<LyricsSection> = v.lazy((input) =>
  typeof input === 'object' ? styledSection : text,
) as Check<LyricsSection>

/**
 * `Verse` has no default, so that `verses` can still see where a number is missing.
 */
const verse = v.looseObject({
  Verse: v.optional(number),
  LastVerse: v.optional(number),
  Scripture: v.optional(text, ''),
  ParagraphStart: v.optional(number),
})

/** A verse that has lost its number follows the one before it. */
const verses = v.pipe(
  v.array(verse),
  v.transform((all) => {
    let last = 0
    return all.map((one) => {
      // Verses numbered 3, none, none, 7, none come out as 3, 4, 5, 7, 8. Because the count starts
      // at 0, a first verse without a number becomes 1.
      last = one.Verse ?? last + 1
      return { ...one, Verse: last }
    })
  }),
)

/**
 * `verses` is the one field that must be there, though the list may be empty. A passage without it
 * is taken out, and the reading goes on with the others.
 */
const passage = v.looseObject({
  bookName: v.optional(text, ''),
  bookAbbName: v.optional(text, ''),
  chapter: v.optional(number, 1),
  verses,
  reference: v.optional(text, ''),
  versionId: v.optional(text),
  versionName: v.optional(text),
  editedContent: v.optional(text),
})

const pageEntries = {
  index: v.optional(amount, 0),
  imageUrl: v.optional(text, ''),
  thumbnailUrl: v.optional(text, ''),
  cloudRef: v.optional(cloudRef),
}

/**
 * Presentations and PDF files are stored alike and differ only in their type. An item without a
 * list of pages is of no use and fails as a whole.
 */
const documentEntries = {
  ...itemEntries,
  filePath: v.optional(text, ''),
  fileCloudRef: v.optional(cloudRef),
  pages: v.array(v.looseObject(pageEntries)),
  currentPage: cursor,
}

const playback = DEFAULT_VIDEO_PLAYBACK_STATE
/**
 * Volume and rate are brought into their ranges, but a negative time is refused and falls back to
 * its default.
 */
const playbackState = v.looseObject({
  isPlaying: v.optional(flag, playback.isPlaying),
  currentTime: v.optional(amount, playback.currentTime),
  duration: v.optional(amount, playback.duration),
  volume: v.optional(drawn.volume, playback.volume),
  playbackRate: v.optional(drawn.playbackRate, playback.playbackRate),
  muted: v.optional(flag, playback.muted),
})

const sermonPage = v.looseObject({
  id: v.optional(id, generateId),
  projectionType: v.optional(
    v.picklist(['title', 'heading', 'verse', 'points', 'image', 'table', 'custom']),
    'custom',
  ),
  title: v.optional(text),
  subtitle: v.optional(text),
  content: v.optional(text),
  items: v.optional(v.array(text)),
  verseRef: v.optional(
    v.looseObject({
      book: v.optional(text, ''),
      chapter: v.optional(number, 1),
      verseStart: v.optional(number, 1),
      verseEnd: v.optional(number),
      lastChapter: v.optional(number),
      written: v.optional(text),
      versionId: v.optional(text),
      versionName: v.optional(text),
      resolvedText: v.optional(text),
      resolvedVerses: v.optional(verses),
    }),
  ),
  imagePath: v.optional(v.pipe(text, v.transform(withThreeSlashes))),
  imageCaption: v.optional(text),
  sourceLineStart: v.optional(number),
  sourceLineEnd: v.optional(number),
  pmPos: v.optional(v.number()),
  pmNodeSize: v.optional(v.number()),
  splitPageIndex: v.optional(number),
  splitPageTotal: v.optional(number),
  hidden: v.optional(flag),
  isNote: v.optional(flag),
  style: v.optional(partialStyle),
})

/**
 * Keyed by `type` like `widgets`, with the compiler asking for one check per type of item. Lists
 * without a default, such as the sections of a song or the pages of a picture item, are required:
 * without one the item fails. Passages and sermon pages may be missing and are then empty.
 */
const items = {
  lyrics: v.looseObject({
    ...itemEntries,
    type: v.literal('lyrics'),
    sections: v.array(section),
    currentSection: cursor,
  }),
  bible: v.pipe(
    v.looseObject({
      ...itemEntries,
      type: v.literal('bible'),
      versionId: v.optional(text, ''),
      versionName: v.optional(text, ''),
      passages: v.optional(v.array(passage), []),
    }),
    // Screens are measured anew for the outputs that show them.
    v.transform(({ framesByProfile: _, ...item }) => item),
  ),
  announcement: v.looseObject({
    ...itemEntries,
    type: v.literal('announcement'),
    content: v.optional(text, ''),
  }),
  ppt: v.looseObject({ type: v.literal('ppt'), ...documentEntries }),
  pdf: v.looseObject({ type: v.literal('pdf'), ...documentEntries }),
  image: v.looseObject({
    ...itemEntries,
    type: v.literal('image'),
    pages: v.array(
      v.looseObject({
        ...pageEntries,
        sourcePath: v.optional(text),
        storageMode: v.optional(v.picklist(['managed', 'external']), 'external'),
        resourceId: v.optional(text),
        width: v.optional(amount),
        height: v.optional(amount),
      }),
    ),
    currentPage: cursor,
  }),
  video: v.looseObject({
    ...itemEntries,
    type: v.literal('video'),
    filePath: v.optional(text, ''),
    fileCloudRef: v.optional(cloudRef),
    thumbnailUrl: v.optional(text),
    duration: v.optional(amount),
    playbackState: v.optional(playbackState, {}),
    overlay: v.optional(
      v.looseObject({
        enabled: v.optional(flag, true),
        content: v.optional(text, ''),
        position: v.optional(v.picklist(['top', 'center', 'bottom']), 'bottom'),
        style: v.optional(
          v.looseObject({
            fontFamily: v.optional(text),
            fontSize: v.optional(drawn.fontSize),
            color: colour(undefined),
          }),
        ),
      }),
    ),
  }),
  sermon: v.looseObject({
    ...itemEntries,
    type: v.literal('sermon'),
    manuscript: v.optional(text, ''),
    manuscriptMeta: v.optional(
      v.looseObject({
        title: v.optional(text, ''),
        author: v.optional(text),
        date: v.optional(text),
        scripture: v.optional(text),
        preachingType: v.optional(text),
      }),
    ),
    manuscriptFilePath: v.optional(text),
    notesAreNamed: v.optional(flag),
    projectionSlides: v.optional(v.array(sermonPage), []),
    currentProjectionIndex: cursor,
    _revealedCountByProjection: v.optional(v.record(v.string(), number)),
    _revealedCount: v.optional(number),
  }),
} satisfies { [Type in Slide['type']]: Check<Slide & { type: Type }> }

/** Countdowns were items once; now they are widgets, so an empty announcement carries one. */
const retiredCountdown = v.pipe(
  v.looseObject({ ...itemEntries, ...countdownEntries }),
  v.transform(({ id, title, style, ...item }): AnnouncementSlide => {
    // Only id, title, style and these five fields are carried over. Anything else on the old item
    // ends here, including widgets of its own and fields that aren't named.
    const { duration, displayMode, showProgressBar, endMessage, showEndMessage } = item
    const countdown: CountdownWidget = {
      id: generateId(),
      type: 'countdown',
      position: 'center',
      ...{ duration, displayMode, showProgressBar, endMessage, showEndMessage },
      fontSize: 120,
    }
    // An item without a title would have nothing to be listed by, so it gets the word for a
    // countdown. One of 600 seconds without a title becomes an announcement with this title, no
    // text, and a centred widget that runs for ten minutes.
    const announcement = { id, type: 'announcement', title: title || '倒计时', content: '' } as const
    // The style is spread in only where there is one, so that no `style` key with undefined
    // appears.
    return { ...announcement, ...(style && { style }), widgets: [countdown] }
  }),
)

/** A later version may have written items that this one only lists. */
const item = byType<Slide>(
  { ...items, countdown: retiredCountdown },
  v.looseObject({ ...itemEntries, type: id }),
)

/**
 * `partialStyleEntries` is spread rather than wrapped, so the style's own fields stand directly
 * beside `sectionOverrides`.
 */
const itemOverride: Check<SlideOverride> = v.looseObject({
  ...partialStyleEntries,
  sectionOverrides: v.optional(v.record(v.string(), partialStyle)),
})

/**
 * The canvas uses the range of displays, not the narrower one for sizes that somebody types: a
 * width of 200 stays 200, though the typed range begins at 320. A missing `teleprompterConfig`
 * stays missing; one that is there gets defaults for what it lacks.
 */
const profile: Check<ProjectionProfile> = v.looseObject({
  id: v.optional(id, generateId),
  name: v.optional(text, ''),
  canvasWidth: v.optional(drawn.display, 1920),
  canvasHeight: v.optional(drawn.display, 1080),
  styleOverrides: v.optional(
    v.looseObject({
      ...partialStyleEntries,
      slideOverrides: v.optional(v.record(v.string(), itemOverride)),
    }),
  ),
  teleprompterConfig: v.optional(
    v.looseObject({
      enabled: v.optional(flag, DEFAULT_TELEPROMPTER_CONFIG.enabled),
      previewLines: v.optional(drawn.previewLines, DEFAULT_TELEPROMPTER_CONFIG.previewLines),
      previewOpacity: v.optional(drawn.share, DEFAULT_TELEPROMPTER_CONFIG.previewOpacity),
      separator: v.optional(text, DEFAULT_TELEPROMPTER_CONFIG.separator),
    }),
  ),
})

/**
 * `program` is the only field that must be there. This is `v.object`, not `v.looseObject`: fields
 * at the top that aren't named here are left out of the output, while those on the records inside
 * stay.
 */
export const programSchema: Check<ProgramDocument> = v.object({
  program: v.array(item),
  defaultStyle: v.optional(defaultStyle, {}),
  profiles: v.optional(v.array(profile), []),
  displayAssignments: v.optional(v.record(v.string(), v.number()), {}),
  globalWidgets: v.optional(v.array(widget)),
})

/** The check that a record's `type` asks for. */
function byType<T>(checks: Readonly<Record<string, v.GenericSchema>>, other: v.GenericSchema): Check<T> {
  // The choice is made anew for each input, before anything about it has been checked. It may be
  // null or a bare text, hence the careful way to its type.
  return v.lazy((input) => {
    const type = (input as { type?: unknown } | null)?.type
    // `Object.hasOwn` keeps inherited names out: an item of type 'toString' goes to `other`, whose
    // `id` check refuses the type. `mend` then takes out the type, and on the next pass the whole
    // item, which can't do without one.
    return typeof type === 'string' && Object.hasOwn(checks, type) ? checks[type] : other
  }) as Check<T>
}

/** The names of all fields that a schema has, however deep. */
function listFields(schema: unknown): string[] {
  // Parts that a schema doesn't have arrive here as undefined and end the walk.
  if (typeof schema !== 'object' || schema === null) return []
  // These are the places where valibot keeps inner schemas: `entries` of objects, `wrapped` of
  // optional ones, `item` of arrays, `value` of records, and `pipe`. The choice inside `v.lazy`
  // depends on an input, so the walk can't follow it; whatever is reached only that way has to be
  // listed in `KNOWN_FIELDS` by hand, or long texts in its fields would count as unknown.
  const {
    entries = {},
    wrapped,
    item,
    value,
    pipe = [],
  } = schema as {
    readonly [part in 'wrapped' | 'item' | 'value']?: unknown
  } & { readonly entries?: Readonly<Record<string, unknown>>; readonly pipe?: readonly unknown[] }
  // A pipe's part that is the schema itself is skipped, or the walk would never end.
  const inside = [...Object.values(entries), wrapped, item, value, ...pipe.filter((part) => part !== schema)]
  // The same name may come up many times, as `id` does; the set made from the result keeps it
  // once. Names lose their place here, so a known name is known wherever it stands.
  return [...Object.keys(entries), ...inside.flatMap(listFields)]
}

/** What this version reads. Checks that depend on a record's type stand apart from the programme's own. */
export const KNOWN_FIELDS: ReadonlySet<string> = new Set(
  [
    programSchema,
    profile,
    styledSection,
    retiredCountdown,
    ...Object.values({ ...items, ...widgets }),
  ].flatMap(listFields),
)
