import { Transform } from '@tiptap/pm/transform'
import { withThreeSlashes } from '../../../bridge/checks/media-sources'
import { isRelative, locatePicture } from '../../manuscript/pictures'
import { readMarkdown } from './markdown/read'
import { writeMarkdown } from './markdown/write'
import { schema } from './schema'

/** A text that finds its pictures from every folder, where it found them beside this file before. */
export function nameWholeAddresses(body: string, manuscriptPath: string): string {
  if (!manuscriptPath) return body
  const text = new Transform(readMarkdown(body, schema))
  text.doc.descendants(({ type, attrs }, position) => {
    if (type.name !== 'image' || !isRelative(attrs.src ?? '')) return
    text.setNodeAttribute(position, 'src', withThreeSlashes(locatePicture(attrs.src, manuscriptPath)))
  })
  return text.docChanged ? writeMarkdown(text.doc) : body
}
