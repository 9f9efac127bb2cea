import { rewriteMedia } from './program-media'
import type { CloudResourceRef, ProgramDocument } from './records'
import { isCloudRefPath } from './resource-paths'

interface CloudReference {
  readonly path: string
  readonly ref: CloudResourceRef
}

/** Everything in a programme that lies in a cloud space, place by place. */
export function listCloudReferences(programme: ProgramDocument): readonly CloudReference[] {
  const references: CloudReference[] = []
  replaceCloudReferences(programme, (reference) => {
    references.push(reference)
    return undefined
  })
  return references
}

/** Puts files of this computer in the place of the references that have one; the others stay as they are. */
export function replaceCloudReferences(
  programme: ProgramDocument,
  findFile: (reference: CloudReference) => string | undefined,
): ProgramDocument {
  const local = (path: string | undefined, ref: CloudResourceRef | undefined) =>
    ref && path && isCloudRefPath(path) ? findFile({ path, ref }) : undefined
  const withLocalImage = <
    Page extends { imageUrl: string; thumbnailUrl: string; cloudRef?: CloudResourceRef },
  >(
    page: Page,
  ): Page => {
    const file = local(page.imageUrl, page.cloudRef)
    return file ? { ...page, imageUrl: file, thumbnailUrl: file } : page
  }
  return rewriteMedia(programme, {
    background: (background) => ({
      ...background,
      path: local(background.path, background.cloudRef) ?? background.path,
    }),
    documentPage: withLocalImage,
    original: ({ filePath, fileCloudRef }) => ({
      filePath: local(filePath, fileCloudRef) ?? filePath,
      fileCloudRef,
    }),
    imagePage: withLocalImage,
  })
}
