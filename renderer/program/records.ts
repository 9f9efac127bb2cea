import { generateId } from '../../bridge/generate-id'
import { DEFAULT_VIDEO_PLAYBACK_STATE } from '../../bridge/records/defaults'
import type { Slide, SlideType } from '../../bridge/records/program'

type WithoutId<T> = T extends unknown ? Omit<T, 'id'> & { readonly id?: string } : never
/** Changes of a record; its identity isn't among them. */
export type SomeFields<T> = T extends unknown ? Partial<Omit<T, 'id' | 'type'>> : never

/** An item before it enters the programme, where it gets its id. */
export type NewSlide = WithoutId<Slide>
export type SlideChanges = SomeFields<Slide>
export type SlideOf<T extends SlideType> = Slide & { readonly type: T }

/** The item that is being created, while it is shown in the preview. */
export const CREATION_DRAFT_ID = '__creation_draft__'

export { DEFAULT_VIDEO_PLAYBACK_STATE, generateId }

const EMPTY_CONTENT = {
  bible: { versionId: '', versionName: '', passages: [], framesByProfile: {} },
  lyrics: { sections: [], currentSection: 0 },
  announcement: { content: '' },
  ppt: { filePath: '', pages: [], currentPage: 0 },
  pdf: { filePath: '', pages: [], currentPage: 0 },
  image: { pages: [], currentPage: 0 },
  video: { filePath: '', playbackState: DEFAULT_VIDEO_PLAYBACK_STATE },
  sermon: { manuscript: '', projectionSlides: [], currentProjectionIndex: 0 },
} satisfies { [T in SlideType]: Omit<SlideOf<T>, 'id' | 'type' | 'title'> }

/** An empty item of a kind, to be filled later. */
export function createPlaceholderSlide(type: SlideType, title: string): NewSlide {
  return { type, title, placeholder: true, ...structuredClone(EMPTY_CONTENT[type]) } as NewSlide
}

export function isPlaceholder(slide: Pick<Slide, 'placeholder'>): boolean {
  return slide.placeholder === true
}
