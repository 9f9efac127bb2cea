import { isMediaBackground } from './program-media'
import type { ProjectionData, SlideStyle, SlideType } from './records'

/** What a page says in place of a file's path. */
export type NameFile = (reference: string) => string

/** Items whose pages are pictures. */
export const isPicture = (type: SlideType) => type === 'ppt' || type === 'pdf' || type === 'image'

/** A page of the projection with other names for the files that it shows. */
export function nameMediaOfPage(page: ProjectionData, name: NameFile): ProjectionData {
  const { type, style, content, imageUrl, videoUrl, sermonImagePath } = page
  return {
    ...page,
    ...nameBackground(style, name),
    ...(content && (isPicture(type) || type === 'video') && { content: name(content) }),
    ...(imageUrl && { imageUrl: name(imageUrl) }),
    ...(videoUrl && { videoUrl: name(videoUrl) }),
    ...(sermonImagePath && { sermonImagePath: name(sermonImagePath) }),
  }
}

export function nameBackground(style: SlideStyle | undefined, name: NameFile): { style?: SlideStyle } {
  const background = style?.background
  if (!style || !isMediaBackground(background)) return {}
  return { style: { ...style, background: { ...background, path: name(background.path) } } }
}
