import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { hostOf } from '../../bridge/checks/media-sources'
import { generateId } from '../../bridge/generate-id'
import { isMediaBackground, rewriteMedia } from '../../bridge/program-media'
import type { ProgramDocument } from '../../bridge/records'
import { isBuiltinBackgroundPath, isCloudRefPath, isPackagePath } from '../../bridge/resource-paths'
import { say } from '../../bridge/say'
import { checkIsFile } from '../files/check-file'
import { getKnownHosts } from '../files/chosen-files'
import { explainFileError } from '../files/file-errors'
import { nameSome } from '../files/name-some'
import { whenWritten } from '../files/replace-safely'
import { read } from '../reader/readers'
import { toAbsolutePath } from '../resources/resource-paths'
import { setHugePicturesAside } from './huge-pictures'
import { findMissingFonts, findMissingMedia } from './missing-media'
import { noteOpened, noteVersion } from './old-files'
import type { Reach } from './open-package'
import { pruneOrphanProfileSlideOverrides } from './package-format'
import type { SendProgress } from './package-writer'
import { getUnpackedFolder } from './unpacked-copies'
import { locateEntry } from './zip/extract-zip'

/**
 * Opens a programme file. Its media are unpacked into a folder of their own, which stays: the programme shows them
 * from there, and the next save reads them there.
 */
export async function loadPackage(
  filePath: string,
  onProgress?: SendProgress,
  reach: Reach = hostsBeside(filePath),
): Promise<ProgramDocument> {
  const extractDir = join(getUnpackedFolder(), generateId())
  try {
    onProgress?.({ stage: 'reading', percent: 0, ...say('reading') })
    await whenWritten(filePath)
    await checkIsFile(filePath)
    await noteVersion(filePath)
    await mkdir(extractDir, { recursive: true })

    onProgress?.({ stage: 'extracting', percent: 20, ...say('unpacking') })
    const { damaged, largePictures, document, warning, isPartial } = await read(
      'openPackage',
      { filePath, folder: extractDir, reach },
      {
        onProgress: (percentDone) =>
          onProgress?.({ stage: 'extracting', percent: 20 + 0.6 * percentDone, ...say('unpacking') }),
      },
    )
    onProgress?.({ stage: 'resolving', percent: 80, ...say('resolving') })
    const huge = await setHugePicturesAside(largePictures)

    // It opens all the same: one spoilt picture must not cost the service. But the operator has to know.
    const notices = [
      damaged.length > 0 && say('file-damaged-in-part', { names: nameSome(damaged) }),
      huge.length > 0 && say('pictures-huge', { names: nameSome(huge) }),
      warning,
    ]
    for (const notice of notices) {
      if (!notice) continue
      console.warn('[QZ Load]', notice.message)
      onProgress?.({ stage: 'error', percent: 80, ...notice })
    }
    await noteOpened(filePath, !isPartial && damaged.length === 0)
    const programme = pruneOrphanProfileSlideOverrides(convertFromPackagePaths(document, extractDir))
    onProgress?.({ stage: 'done', percent: 100, ...say('opened') })
    // Not waited for: a drive of the network may take its time to say that it isn't there.
    void tellMissingMedia(programme, onProgress)
    return programme
  } catch (error) {
    // Nothing shows what has been unpacked so far.
    await rm(extractDir, { recursive: true, force: true }).catch(() => {})
    throw explainFileError(error)
  }
}

/** Films don't travel in the file, and whoever opens it on another computer should know before the service. */
export async function tellMissingMedia(programme: ProgramDocument, onProgress?: SendProgress): Promise<void> {
  const missing = await findMissingMedia(programme)
  const fonts = await findMissingFonts(programme)
  const notices = [
    missing.length > 0 && say('media-missing', { names: nameSome(missing) }),
    fonts.length > 0 && say('fonts-missing', { names: nameSome(fonts) }),
  ]
  for (const notice of notices) {
    if (!notice) continue
    console.warn('[QZ Load]', notice.message)
    onProgress?.({ stage: 'error', percent: 100, ...notice })
  }
}

/** Where the file itself lies, its media may lie, too. */
function hostsBeside(filePath: string): Reach {
  const host = hostOf(filePath)
  const hosts = getKnownHosts()
  return host ? hosts.add(host) : hosts
}

/** The programme with the media of the package as files of this computer. */
export function convertFromPackagePaths(programme: ProgramDocument, extractDir: string): ProgramDocument {
  /** A path that would lead out of the folder stays as it is, a file that isn't there. */
  const unpacked = (path: string) => (path && isPackagePath(path) && locateEntry(extractDir, path)) || path

  return rewriteMedia(programme, {
    background: (background) => {
      if (!isMediaBackground(background)) return background
      const { path } = background
      return { ...background, path: isBuiltinBackgroundPath(path) ? toAbsolutePath(path) : unpacked(path) }
    },
    documentPage: (page) => {
      const imageUrl = unpacked(page.imageUrl)
      return { ...page, imageUrl, thumbnailUrl: imageUrl }
    },
    original: ({ filePath, fileCloudRef }) => ({
      filePath: unpacked(filePath),
      ...(fileCloudRef && { fileCloudRef }),
    }),
    imagePage: (page) => {
      const isKept = !page.imageUrl || isCloudRefPath(page.imageUrl) || isPackagePath(page.imageUrl)
      const imageUrl = isKept ? unpacked(page.imageUrl) : toAbsolutePath(page.imageUrl)
      return { ...page, imageUrl, thumbnailUrl: imageUrl }
    },
  })
}
