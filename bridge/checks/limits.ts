/**
 * How much a programme, a sermon or a style can have, wherever it comes from: a file, a phone, the cloud, a manuscript or
 * the clipboard. Whatever is drawn or gone through has its row here. Numbers beyond their range are brought into it;
 * texts and lists beyond theirs are refused with a sentence that names them, so each is far longer than anybody's.
 */

export interface Range {
  readonly min: number
  readonly max: number
}

const upTo = (max: number): Range => ({ min: 0, max })
const around = (max: number): Range => ({ min: -max, max })

/** In pixels, whatever a display may have: a bar above a door, or a wall of several that the system takes for one. */
const DISPLAY: Range = { min: 64, max: 16_384 }

/** Numbers that are drawn, in pixels where nothing else is said. The editor's controls end where these do. */
export const RANGES = {
  /** as somebody types them; an output may also have the size of its display */
  canvasWidth: { min: 320, max: 7680 },
  canvasHeight: { min: 240, max: 4320 },
  display: DISPLAY,
  /** Of a page or a panel, to any place of it: recommended margins follow the picture. */
  margin: upTo(DISPLAY.max),
  offset: around(DISPLAY.max),
  /** percent */
  share: upTo(100),
  /** percent, 100 leaves the picture as it is */
  brightness: upTo(200),
  pictureBlur: upTo(20),
  glassBlur: upTo(30),
  cornerRadius: upTo(40),
  fontSize: { min: 8, max: 300 },
  letterSpacing: around(20),
  /** multiple of the font size */
  lineHeight: { min: 0.5, max: 3 },
  shadowBlur: upTo(20),
  shadowOffset: around(20),
  strokeWidth: upTo(20),
  /** ms */
  transition: upTo(2000),
  widgetLength: upTo(DISPLAY.max),
  drawingLength: upTo(800),
  /** Columns or rows that one cell of a table takes: far more than can be read. The browser lays out every one. */
  cellSpan: upTo(40),
  /** px per second */
  marqueeSpeed: upTo(500),
  /** seconds, up to the last one of a day */
  countdown: upTo(24 * 60 * 60 - 1),
  previewLines: { min: 1, max: 6 },
  /** 1 is the film's own */
  playbackRate: { min: 0.5, max: 2 },
  volume: upTo(1),
} as const satisfies Readonly<Record<string, Range>>

export const bringInto = ({ min, max }: Range, value: number) => Math.min(max, Math.max(min, value))

/**
 * Pixels of a picture: a stitched panorama of 30,000 × 8,000 has its place. A file of a few KB can claim more, and every
 * window that draws it stands still for seconds.
 */
export const PICTURE_PIXELS = 300_000_000
/** Of one that screens get as it is. Every camera's photo has fewer; larger ones are shown by a copy. */
export const SHOWN_PIXELS = 64_000_000
/** Of one that screens get whole until its copy is drawn: they stand still for a second. With more it is twenty. */
export const AT_ONCE_PIXELS = 250_000_000

/** Letters of one text. */
export const LETTERS = {
  /** It stands in one line: a title, a name, a format. */
  line: 5000,
  /** An announcement or a page of a sermon: what a screen has no room for isn't drawn. */
  page: 1_000_000,
  /** What somebody pastes into a field of several lines. */
  pasted: 200_000,
  /** Without the pictures that it may have inside. */
  manuscript: 1_000_000,
  /** Where a file lies, or a small picture itself. */
  address: 1_000_000,
  /** A drawing is typed in as its file has it. */
  drawing: 10_000_000,
} as const

export type TextKind = keyof typeof LETTERS

/** What the fields of the records hold; any other text, also one of a later version, counts as a page. */
const FIELDS: Readonly<Record<TextKind, readonly string[]>> = {
  line: [
    // A verse is no line, but shorter than that in every Bible.
    ...['Scripture', 'id', 'type', 'title', 'name', 'label', 'reference', 'bookName', 'bookAbbName', 'book'],
    ...['versionId', 'versionName', 'author', 'date', 'scripture', 'preachingType', 'resourceId'],
    ...['fontFamily', 'color', 'overlayColor', 'glassColor', 'separator', 'endMessage', 'dateFormat'],
    ...['bucket', 'checksum', 'ext', 'fileId', 'spaceId', 'filename', 'fileName'],
  ],
  page: [],
  pasted: [],
  manuscript: ['manuscript'],
  address: [
    ...['path', 'imageUrl', 'thumbnailUrl', 'filePath', 'imagePath', 'sourcePath', 'manuscriptFilePath'],
  ],
  drawing: ['svgContent'],
}
const KINDS = new Map(
  Object.entries(FIELDS).flatMap(([kind, names]) => names.map((name) => [name, kind as TextKind] as const)),
)
export const kindOfText = (field: string): TextKind => KINDS.get(field) ?? 'page'

/** What there is too much of. */
export type Part =
  | 'items'
  | 'outputs'
  | 'lyrics'
  | 'verses'
  | 'pages'
  | 'sermon-pages'
  | 'points'
  | 'widgets'
  | 'content'
  | 'text'
  | 'text-and-pictures'

interface ListLimit {
  /** entries of one list */
  readonly most: number
  /** entries of all such lists together; no limit of their own where it is absent */
  readonly inAll?: number
  readonly name: Part
}

/** Lists that are drawn or gone through. */
export const LISTS: Readonly<Record<string, ListLimit>> = {
  program: { most: 5000, name: 'items' },
  profiles: { most: 50, name: 'outputs' },
  sections: { most: 2000, inAll: 50_000, name: 'lyrics' },
  passages: { most: 1000, inAll: 10_000, name: 'verses' },
  verses: { most: 5000, inAll: 50_000, name: 'verses' },
  pages: { most: 5000, inAll: 50_000, name: 'pages' },
  projectionSlides: { most: 5000, inAll: 50_000, name: 'sermon-pages' },
  items: { most: 2000, inAll: 20_000, name: 'points' },
  widgets: { most: 500, inAll: 5000, name: 'widgets' },
  globalWidgets: { most: 500, name: 'widgets' },
}
export const ANY_OTHER_LIST: ListLimit = { most: 20_000, name: 'content' }

/** Letters of one section, verse or typed line: more than a screen has room for in the smallest writing. */
export const LETTERS_ON_SCREEN = 30_000

/** Letters of one line of a text, without the pictures in it. Some manuscripts have none but this one. */
export const LETTERS_IN_LINE = 300_000

/** Of one element. Drawing programs write some dozens. */
export const ATTRIBUTES = 10_000

/** To a browser each one is a page of its own. */
export const DRAWINGS_ON_SCREEN = 50

/** Records and lists inside one another. */
export const DEPTH = 100

/** Sums of what stands in lists of lists. */
export const SUMS = {
  /** A reading is measured for every output before it is shown: a book of the Bible for some, a chapter for many. */
  measuredVerses: 8000,
  measuredLetters: 1_000_000,
  /** The preview shows all sections of a song side by side. */
  songLetters: 200_000,
  /** All points of a page have their place on the screen, before they are shown, too. */
  pointLetters: 200_000,
  /** Widgets all stand on the screen at once, each in a line of its own. */
  widgetLetters: 50_000,
  /** All pages of a sermon are listed beside it, and on phones: twice the longest manuscript. */
  sermonLetters: 2_000_000,
  /** Each step of a service takes all words along, to what is kept for a bad day. A whole Bible has a third of it. */
  letters: 10_000_000,
  /** Records, lists and what is in them: a hundred services. */
  values: 2_000_000,
  /** In fields of a later version, which stay on their records though nothing here shows them. */
  unknownLetters: 1_000_000,
} as const
