import type { PartialSlideStyle, SlideStyle } from './style'
import type { Widget } from './widgets'

/** The key of the built-in output wherever outputs are told apart by profile id. */
export const DEFAULT_OUTPUT = '__default__'

/** The programme as held, saved and loaded. */
export interface ProgramDocument {
  readonly program: readonly Slide[]
  readonly defaultStyle: SlideStyle
  readonly profiles: readonly ProjectionProfile[]
  /** profile id or `DEFAULT_OUTPUT` to display id */
  readonly displayAssignments: Readonly<Record<string, number>>
  /** absent when there are none */
  readonly globalWidgets?: readonly Widget[]
}

export type SlideType = Slide['type']

/** One item of the running order. Fields that this version doesn't know stay on the record and are saved back. */
export type Slide =
  LyricsSlide | BibleSlide | AnnouncementSlide | DocumentSlide | ImageSlide | VideoSlide | SermonSlide

interface SlideBase {
  readonly id: string
  readonly title: string
  /** only what differs from the programme's default style */
  readonly style?: PartialSlideStyle
  readonly widgets?: readonly Widget[]
  /** an empty item from a template, not yet filled */
  readonly placeholder?: boolean
}

export interface LyricsSlide extends SlideBase {
  readonly type: 'lyrics'
  readonly sections: readonly LyricsSection[]
  readonly currentSection: number
}

/** A section without label and style is kept as plain text. */
export type LyricsSection = string | StyledLyricsSection

export interface StyledLyricsSection {
  readonly content: string
  /** who sings; never stored for "合唱", which is everyone */
  readonly label?: string
  readonly style?: PartialSlideStyle
}

export interface BibleSlide extends SlideBase {
  readonly type: 'bible'
  readonly versionId: string
  readonly versionName: string
  readonly passages: readonly BiblePassage[]
  /** screens per output; absent until first computed */
  readonly framesByProfile?: Readonly<Record<string, BibleFrameState>>
}

export interface BiblePassage {
  readonly bookName: string
  readonly bookAbbName: string
  readonly chapter: number
  readonly verses: readonly BibleVerse[]
  readonly reference: string
  /** of its words; files of earlier versions only have the item's */
  readonly versionId?: string
  readonly versionName?: string
  /** what the operator typed in place of the verses */
  readonly editedContent?: string
}

export interface BibleVerse {
  readonly Verse: number
  /** the last number, where the printed text joins several verses */
  readonly LastVerse?: number
  /** may hold inline markup */
  readonly Scripture: string
  readonly ParagraphStart?: number
}

/** One screen of a Bible item: indexes of the verses, or typed lines, within one passage; both inclusive. */
export interface BibleFrame {
  readonly passageIndex: number
  readonly startVerseIndex: number
  readonly endVerseIndex: number
}

export interface BibleFrameState {
  readonly frames: readonly BibleFrame[]
  readonly currentFrame: number
  /** the verse that was turned to, while changes of the text's size part the passage anew */
  readonly heldVerse?: Pick<BibleFrame, 'passageIndex' | 'startVerseIndex'>
  /** asks for the screens to be measured again */
  readonly dirty: boolean
}

export interface AnnouncementSlide extends SlideBase {
  readonly type: 'announcement'
  readonly content: string
}

/** A slide deck or PDF file turned into page images. */
export interface DocumentSlide extends SlideBase {
  readonly type: 'ppt' | 'pdf'
  /** the source file; empty when it isn't available */
  readonly filePath: string
  readonly fileCloudRef?: CloudResourceRef
  readonly pages: readonly SlidePage[]
  readonly currentPage: number
}

export interface SlidePage {
  readonly index: number
  readonly imageUrl: string
  readonly thumbnailUrl: string
  readonly cloudRef?: CloudResourceRef
}

export interface ImageSlide extends SlideBase {
  readonly type: 'image'
  readonly pages: readonly ImagePage[]
  readonly currentPage: number
}

export interface ImagePage {
  readonly index: number
  readonly imageUrl: string
  readonly thumbnailUrl: string
  readonly sourcePath?: string
  /** managed: copied into the user's library; external: used where it lies */
  readonly storageMode: 'managed' | 'external'
  readonly resourceId?: string
  readonly width?: number
  readonly height?: number
  readonly cloudRef?: CloudResourceRef
}

export interface VideoSlide extends SlideBase {
  readonly type: 'video'
  readonly filePath: string
  readonly fileCloudRef?: CloudResourceRef
  readonly thumbnailUrl?: string
  /** seconds */
  readonly duration?: number
  readonly playbackState: VideoPlaybackState
  readonly overlay?: VideoOverlay
}

export interface VideoPlaybackState {
  readonly isPlaying: boolean
  /** seconds */
  readonly currentTime: number
  readonly duration: number
  /** 0 to 1 */
  readonly volume: number
  /** 0.5 to 2 */
  readonly playbackRate: number
  readonly muted: boolean
}

export interface VideoOverlay {
  readonly enabled: boolean
  readonly content: string
  readonly position: 'top' | 'center' | 'bottom'
  readonly style?: { readonly fontFamily?: string; readonly fontSize?: number; readonly color?: string }
}

export interface SermonSlide extends SlideBase {
  readonly type: 'sermon'
  /** Markdown with its header */
  readonly manuscript: string
  readonly manuscriptMeta?: SermonMeta
  readonly manuscriptFilePath?: string
  /** Its private notes have a heading of theirs. Earlier versions took for notes whatever stood above "讲章正文". */
  readonly notesAreNamed?: boolean
  readonly projectionSlides: readonly SermonProjectionSlide[]
  /** index into the full list, hidden pages included */
  readonly currentProjectionIndex: number
  /** how many points of a page are revealed, by page index */
  readonly _revealedCountByProjection?: Readonly<Record<string, number>>
  /** written by earlier versions; only read */
  readonly _revealedCount?: number
}

export interface SermonMeta {
  readonly title: string
  readonly author?: string
  readonly date?: string
  readonly scripture?: string
  readonly preachingType?: string
  /** what other programs have written into a manuscript's header; only the text itself keeps it */
  readonly otherLines?: string
}

export type SermonProjectionType = 'title' | 'heading' | 'verse' | 'points' | 'image' | 'table' | 'custom'

/** One projection page of a sermon. The text fields hold HTML; whoever puts plain text in escapes it first. */
export interface SermonProjectionSlide {
  readonly id: string
  readonly projectionType: SermonProjectionType
  readonly title?: string
  readonly subtitle?: string
  readonly content?: string
  readonly items?: readonly string[]
  readonly verseRef?: SermonVerseRef
  readonly imagePath?: string
  readonly imageCaption?: string
  readonly sourceLineStart?: number
  readonly sourceLineEnd?: number
  readonly pmPos?: number
  readonly pmNodeSize?: number
  /** set on the parts of a long passage that was split over several pages */
  readonly splitPageIndex?: number
  readonly splitPageTotal?: number
  readonly hidden?: boolean
  /** made of what the preacher noted before the sermon; while it is hidden, the programme doesn't have it */
  readonly isNote?: boolean
  readonly style?: PartialSlideStyle
}

export interface SermonVerseRef {
  readonly book: string
  readonly chapter: number
  readonly verseStart: number
  /** in the last chapter, where the passage reaches over several */
  readonly verseEnd?: number
  readonly lastChapter?: number
  /** the whole reference as the preacher wrote it, where that isn't “约翰福音 3:16-18” */
  readonly written?: string
  readonly versionId?: string
  /** shown after the reference */
  readonly versionName?: string
  readonly resolvedText?: string
  readonly resolvedVerses?: readonly BibleVerse[]
}

/** One output beside the built-in one, with its own canvas and style. */
export interface ProjectionProfile {
  readonly id: string
  readonly name: string
  readonly canvasWidth: number
  readonly canvasHeight: number
  readonly styleOverrides?: StyleOverrides
  readonly teleprompterConfig?: TeleprompterConfig
}

/** What an output lays over the programme's styles: for everything, and for single items by item id. */
export interface StyleOverrides extends PartialSlideStyle {
  readonly slideOverrides?: Readonly<Record<string, SlideOverride>>
}

export interface SlideOverride extends PartialSlideStyle {
  /** by lyrics section or sermon page index */
  readonly sectionOverrides?: Readonly<Record<string, PartialSlideStyle>>
}

export interface TeleprompterConfig {
  readonly enabled: boolean
  readonly previewLines: number
  /** percent */
  readonly previewOpacity: number
  readonly separator: string
}

/** Names a stored file by its content, wherever it lies. */
export interface CloudResourceRef {
  readonly bucket: string
  readonly checksum: string
  readonly ext: string
  readonly fileId?: string
  readonly spaceId?: string
  readonly size?: number
  readonly filename?: string
  /** as files of earlier versions spell it; only read */
  readonly fileName?: string
}
