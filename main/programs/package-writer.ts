/*
 * Turns a programme and the media it names into one ZIP archive, and prepares the same data for a
 * cloud space. A save is queued by its target path, then collects the media, rewrites the paths in
 * the document, writes the archive beside the old file and notes what went in. The path under
 * which a resource was collected joins these steps: it leads to the packed name during the rewrite
 * and to the bytes during the copying. Progress runs from 0 to 10 while collecting and from 20 to
 * 90 while packing, and notices of gaps use the same callback as failures.
 */
import { type FileHandle, open, writeFile } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { DamagedProgram } from '../../bridge/checks/damaged-program'
import { MAX_JSON_BYTES } from '../../bridge/checks/parse-json'
import { checkOpensAgain } from '../../bridge/checks/read-program'
import { isMediaBackground, rewriteMedia } from '../../bridge/program-media'
import type {
  CloudResourceRef,
  FileProgress,
  PackageMeta,
  ProgramDocument,
  ProgramMark,
} from '../../bridge/records'
import { formatCloudRefPath, isBuiltinBackgroundPath, isCloudRefPath } from '../../bridge/resource-paths'
import { type Said, say } from '../../bridge/say'
import { app } from '../../shell'
import { explainFileError } from '../files/file-errors'
import { nameSome } from '../files/name-some'
import { inTurn, writeBeside } from '../files/replace-safely'
import { logDetail } from '../log-detail'
import { toAbsolutePath } from '../resources/resource-paths'
import { keepPicturesNamedIn } from '../resources/spared-pictures'
import {
  type CloudRefsConfig,
  type CollectedResources,
  collectAllResourcePaths,
  type PackageResource,
} from './asset-collection'
import { findWholeFile } from './huge-pictures'
import { noteSavedMedia, replaceLostMedia } from './lost-media'
import { keepOldFile, noteVersion } from './old-files'
import { pruneOrphanProfileSlideOverrides, QZ_PACKAGE } from './package-format'
import { buildProgramSummary } from './program-summary'
import { keepCopiesNamedIn } from './unpacked-copies'
import { copyBytes } from './zip/copy-bytes'
import type { PackedFile } from './zip/extract-zip'
import { SideBySide } from './zip/side-by-side'
import { ZipWriter } from './zip/zip-writer'

export interface PackageOptions {
  /** also embed the source files of slide decks and PDFs */
  readonly includeOriginals?: boolean
  /**
   * Goes into the meta document, and along with every note about saved media, old files and
   * versions.
   */
  readonly mark?: ProgramMark
  /**
   * Being present is enough to keep a save from being noted as a version; media become references
   * only when its enabled flag is set too.
   */
  readonly cloudRefs?: CloudRefsConfig
}

export type SendProgress = (progress: FileProgress) => void

/**
 * What collecting hands on to packing, complete enough that the archive and the closing notices
 * need no second look at the programme.
 */
export interface PackageArtifacts extends CollectedResources {
  /**
   * The programme after its media paths were rewritten, not the one that was passed in.
   */
  readonly manifestData: ProgramDocument
  readonly meta: PackageMeta
  /** of what it couldn't give back */
  readonly warning?: Required<Said>
  /**
   * The resources without skipEmbed. One whose file is gone by the time of packing gets no entry.
   */
  readonly embeddedResources: readonly PackageResource[]
  /** the embedded files and the two documents */
  readonly totalFiles: number
}

/** Files filled at the same time, which keeps the copying threads busy when there are many small ones. */
const FILES_AT_ONCE = 6

/** Everything that goes into a package or to a cloud space, with each media path as it will be found there. */
export async function buildPackageArtifacts(
  asShown: ProgramDocument,
  options: PackageOptions = {},
  sendProgress?: SendProgress,
): Promise<PackageArtifacts> {
  const { includeOriginals = false, mark, cloudRefs } = options
  sendProgress?.({ stage: 'collecting', percent: 0, ...say('collecting') })
  // From here on only this programme counts. Collecting and rewriting have to see the same paths,
  // or the lookups by path would miss.
  const programme = await replaceLostMedia(asShown, includeOriginals, mark, cloudRefs?.spaceId)
  // A cloud config that isn't enabled counts as none here, although its spaceId was already used
  // above.
  const collected = await collectAllResourcePaths(
    programme,
    includeOriginals,
    cloudRefs?.enabled ? cloudRefs : undefined,
  )

  const { resources, cloudUploadFailures, cloudUploadError, strippedResourcesSize } = collected
  // Notes the cloud place of local files only. The empty list makes flatMap drop the others, among
  // them paths that are cloud references already.
  const placed = resources.flatMap(({ absolutePath, cloudRef }) =>
    cloudRef && !isCloudRefPath(absolutePath) ? [[absolutePath, { placed: cloudRef }] as const] : [],
  )
  noteSavedMedia(placed, mark)
  // What skips embedding without having a cloud reference counts as a duplicate. With 10 resources
  // of which 3 skip, 2 of them with a reference, 7 are embedded and 1 is a duplicate, so the log
  // says 8 before and 7 after.
  const embeddedResources = resources.filter(({ skipEmbed }) => !skipEmbed)
  const cloudRefCount = resources.filter(({ skipEmbed, cloudRef }) => skipEmbed && cloudRef).length
  const aliasCount = resources.length - embeddedResources.length - cloudRefCount
  logDetail(
    `[QZ Save] 资源统计 | 去重前: ${embeddedResources.length + aliasCount}, ` +
      `去重后嵌入: ${embeddedResources.length}, 去重减少: ${aliasCount}` +
      (cloudRefCount > 0 ? `, 云端引用: ${cloudRefCount}` : '') +
      (cloudUploadFailures > 0 ? `, 上传失败回退嵌入: ${cloudUploadFailures}` : ''),
  )

  const totalFiles = embeddedResources.length + 2
  sendProgress?.({
    stage: 'collecting',
    percent: 10,
    ...(cloudUploadFailures > 0
      ? say('collected-without-cloud', { count: cloudUploadFailures })
      : say('collected', { count: resources.length })),
    totalFiles,
  })

  // Takes all resources, not just the embedded ones: a duplicate has to lead to its entry, and a
  // cloud file to its reference.
  const manifestData = convertToPackagePaths(programme, resources)
  // Looks at the rewritten document before anything is written. The answer travels along as the
  // warning that tellOfGaps passes on after packing.
  const warning = checkOpensAgain(manifestData)
  // This and the next call get the rewritten document, in which the path of a background or page
  // that found no resource still stands.
  await keepCopiesNamedIn(JSON.stringify(manifestData))
  await keepPicturesNamedIn(manifestData)
  const summary = buildProgramSummary(programme)
  return {
    manifestData,
    warning,
    meta: {
      version: QZ_PACKAGE.FORMAT_VERSION,
      createdAt: new Date().toISOString(),
      createdBy: `Selvane ${readAppVersion()}`,
      platform: process.platform,
      ...(mark && { mark }),
      includesOriginals: includeOriginals,
      slideCount: programme.program.length,
      totalAssets: embeddedResources.length,
      ...(cloudRefCount > 0 && { cloudRefCount }),
      ...(summary && { summary }),
    },
    resources,
    embeddedResources,
    leftOut: collected.leftOut,
    cloudUploadFailures,
    cloudUploadError,
    strippedResourcesSize,
    totalFiles,
  }
}

/**
 * Where a medium is found. The locator sets cloudRef together with a cloud path and leaves it out
 * with an entry name.
 */
interface Located {
  readonly path: string
  readonly cloudRef?: CloudResourceRef
}

/** The programme as its package names the media. What wasn't collected keeps its path. */
export function convertToPackagePaths(
  programme: ProgramDocument,
  resources: readonly PackageResource[],
): ProgramDocument {
  const locate = createLocator(resources)
  const pruned = pruneOrphanProfileSlideOverrides(programme)
  const { program, defaultStyle, profiles, displayAssignments, globalWidgets } = rewriteMedia(pruned, {
    background: (background) => {
      if (!isMediaBackground(background) || isBuiltinBackgroundPath(background.path)) return background
      // The old reference is taken off first and comes back only with the located place, so that a
      // background which is now embedded doesn't point to the cloud as well.
      const { cloudRef, ...others } = background
      // Resources are listed by absolute path, so a background is looked up by that form of its
      // own path.
      const located = locate(background.path, cloudRef, toAbsolutePath(background.path))
      // A cloud path stays as it is when it has no usable record or wasn't embedded from the
      // cache. Only an entry made from the cached copy replaces it.
      const staysInCloud = isCloudRefPath(background.path) && (!located || located.cloudRef)
      return staysInCloud ? background : { ...others, ...located }
    },
    // A page without a resource keeps its image path but loses its reference, and its thumbnail
    // becomes the image itself.
    documentPage: ({ cloudRef, ...page }) => {
      const located = locate(page.imageUrl, cloudRef) ?? { path: page.imageUrl }
      return { ...page, ...asPageImage(located) }
    },
    // Unlike a page, an original without a resource doesn't keep its local path.
    original: ({ filePath, fileCloudRef }) => {
      if (!filePath) return { filePath, fileCloudRef }
      const located = locate(filePath, fileCloudRef)
      return { filePath: located?.path ?? '', fileCloudRef: located?.cloudRef }
    },
    imagePage: ({ cloudRef, ...page }) => {
      const located = locate(page.imageUrl, cloudRef, toAbsolutePath(page.imageUrl))
      if (located) return { ...page, ...asPageImage(located) }
      // Nothing was found, so the page keeps its own thumbnail; the image stands in where it has
      // none.
      return { ...page, thumbnailUrl: page.thumbnailUrl || page.imageUrl }
    },
  })
  return {
    program: program.map((item) => {
      if (item.type !== 'bible') return item
      // Screens are measured anew for the outputs that show them.
      const { framesByProfile: _frames, ...others } = item
      return others
    }),
    defaultStyle,
    profiles,
    displayAssignments,
    ...(globalWidgets && { globalWidgets }),
  }
}

/** Tells where the media of a programme went. */
function createLocator(resources: readonly PackageResource[]) {
  // Three ways lead to a medium: from its local path to an entry or to a cloud reference, and from
  // a cloud path to the entry that was made of the cached copy.
  const packagePaths = new Map<string, string>()
  const references = new Map<string, CloudResourceRef>()
  const embeddedFromCache = new Map<string, string>()
  for (const { absolutePath, packagePath, cloudRef, cachedFrom } of resources) {
    packagePaths.set(absolutePath, packagePath)
    if (cloudRef) references.set(absolutePath, cloudRef)
    if (cachedFrom) embeddedFromCache.set(cachedFrom, packagePath)
  }

  return (path: string, ownRef: CloudResourceRef | undefined, absolutePath = path): Located | undefined => {
    if (isCloudRefPath(path)) {
      // Only the record beside the path leads to the file.
      if (!ownRef) return undefined
      // Formed anew from the record, since this is the key to compare with cachedFrom. Both have
      // to be written in the same form, or the embedded copy isn't found and the medium stays a
      // reference.
      const cloudPath = formatCloudRefPath(ownRef)
      const packagePath = embeddedFromCache.get(cloudPath)
      return packagePath === undefined ? { path: cloudPath, cloudRef: ownRef } : { path: packagePath }
    }
    // A reference wins over an entry: a resource that has both is named by its cloud path.
    const cloudRef = references.get(absolutePath)
    if (cloudRef) return { path: formatCloudRefPath(cloudRef), cloudRef }
    const packagePath = packagePaths.get(absolutePath)
    return packagePath === undefined ? undefined : { path: packagePath }
  }
}

/**
 * One file serves as image and thumbnail. Without a reference the key is left out altogether, not
 * set to undefined.
 */
const asPageImage = ({ path, cloudRef }: Located) => ({
  imageUrl: path,
  thumbnailUrl: path,
  ...(cloudRef && { cloudRef }),
})

/**
 * Writes the programme file; an existing one is replaced when the new one is whole. Answers the bytes of the media
 * that travel as cloud references instead.
 */
export function savePackage(
  programme: ProgramDocument,
  savePath: string,
  options: PackageOptions = {},
  onProgress?: SendProgress,
): Promise<number> {
  // From the collecting on, so that of two saves at a time the newer programme stays.
  return inTurn(savePath, () => collectAndWrite(programme, savePath, options, onProgress))
}

/**
 * An error while collecting reaches the caller as it is. Only from the packing on is it explained
 * first and told through onProgress.
 */
async function collectAndWrite(
  programme: ProgramDocument,
  savePath: string,
  options: PackageOptions,
  onProgress: SendProgress | undefined,
): Promise<number> {
  const artifacts = await buildPackageArtifacts(programme, options, onProgress)
  const { manifestData: manifest, meta, totalFiles, strippedResourcesSize } = artifacts
  // Holds the programme before and after the rewrite, so the two can be compared even when packing
  // fails afterwards.
  if (isDevMode()) await writeDebugJsonSidecar(savePath, { manifest, meta, originalProgram: programme })

  onProgress?.({ stage: 'packing', percent: 20, ...say('packing'), totalFiles, processedFiles: 0 })
  // Filled by the last callback of writeBeside and told in the finally block, so that the notice
  // isn't lost when the save fails after it.
  let keptBeside: Required<Said> | undefined
  try {
    const packed = await writeBeside(
      savePath,
      (file) => writeArchive(file, artifacts, onProgress),
      async () => {
        keptBeside = await keepOldFile(savePath, options.mark)
      },
    )
    // A cloud file lies here only for a moment.
    if (!options.cloudRefs) await noteVersion(savePath, options.mark)
    const archive = resolve(savePath)
    // Comes after writeBeside, because only then do the entries lie in the archive at savePath.
    // Each source path is noted with the archive, its entry and its checksum.
    noteSavedMedia(
      packed.map(([path, file]) => [path, { packed: { archive, ...file } }]),
      options.mark,
    )
  } catch (cause) {
    // The same explained error goes to the progress and to the caller; the closing notices and the
    // done step are then not reached.
    const error = explainFileError(cause)
    onProgress?.({ stage: 'error', percent: 0, ...say('pack-failed', { reason: error }) })
    throw error
  } finally {
    // Once, also when the new one couldn't take its place yet.
    if (keptBeside) onProgress?.({ stage: 'error', percent: 90, ...keptBeside })
  }
  // Told before the done step, so that done stays the last record of a successful save.
  tellOfGaps(artifacts, onProgress)
  onProgress?.({ stage: 'done', percent: 100, ...say('saved'), totalFiles, processedFiles: totalFiles })
  return strippedResourcesSize
}

/** What was saved is not all that the operator sees. */
export function tellOfGaps({ leftOut, warning }: PackageArtifacts, onProgress?: SendProgress): void {
  const notices = [
    leftOut.size > 0 && say('files-left-out', { count: leftOut.size, names: nameSome([...leftOut]) }),
    warning,
  ]
  // The stage is called error, but nothing is thrown and a save goes on to its end. Notices that
  // don't apply are false or undefined and are passed over.
  for (const notice of notices) if (notice) onProgress?.({ stage: 'error', percent: 90, ...notice })
}

/** Answers which files went into it, each with its entry. */
async function writeArchive(
  target: FileHandle,
  { manifestData, meta, embeddedResources, totalFiles }: PackageArtifacts,
  onProgress: SendProgress | undefined,
): Promise<[path: string, Omit<PackedFile, 'archive'>][]> {
  // Filled as the copies finish, so its order needn't be that of the resources.
  const packed: [string, Omit<PackedFile, 'archive'>][] = []
  let processedFiles = 0
  const reportEntry = () => {
    processedFiles += 1
    // Packing covers 20 to 90 percent. With 8 embedded files totalFiles is 10, so the manifest
    // brings 27, the meta document 34 and the last file 90. A skipped file isn't counted, and the
    // figure then ends lower.
    const percent = Math.floor(20 + (70 * processedFiles) / totalFiles)
    const step = say('packing-file', { done: processedFiles, count: totalFiles })
    onProgress?.({ stage: 'packing', percent, ...step, totalFiles, processedFiles })
  }

  const archive = new ZipWriter(target)
  // The documents go in before the media, so one that is too large fails before any long copying
  // starts.
  for (const [name, content] of [
    [QZ_PACKAGE.MANIFEST_FILE, manifestData],
    [QZ_PACKAGE.META_FILE, meta],
  ] as const) {
    // Measured as bytes, not as characters: a Chinese character takes one place in the string but
    // usually three bytes in UTF-8.
    const data = Buffer.from(JSON.stringify(content, null, 2))
    // Nobody could open it again. Only pictures inside of texts take so much.
    if (data.length > MAX_JSON_BYTES) throw new DamagedProgram(say('program-texts-too-large'))
    await archive.addData(name, data)
    reportEntry()
  }

  const copies = new SideBySide(FILES_AT_ONCE)
  try {
    for (const { absolutePath, packagePath } of embeddedResources) {
      // After a failed copy no further file is opened; the way out still leads through
      // copies.end().
      if (copies.hasFailed) break
      // The bytes may come from another file than the one collected, but the entry and the note
      // about it stay with absolutePath.
      const source = await openExisting(await findWholeFile(absolutePath))
      if (!source) {
        console.warn(`资源文件不存在，跳过: ${basename(absolutePath)}`)
        continue
      }
      // Read once from the open handle and used both as the size of the entry and as the length to
      // copy, so the two agree even if the file grows meanwhile.
      const { size } = await source.stat()
      await copies.start(async () => {
        try {
          // The archive says where the bytes of this entry belong. Several copies write to one
          // target, so each needs its own position and can't rely on a shared one.
          await archive.addEntry(packagePath, size, async (toPosition) => {
            const span = { from: source.fd, fromPosition: 0, to: target.fd, toPosition, length: size }
            const checksum = await copyBytes(span)
            // Noted only once the bytes are copied, because the checksum comes out of the copying.
            packed.push([absolutePath, { entry: packagePath, checksum }])
            return checksum
          })
        } finally {
          // Closes the source after a failed copy too, while the step below counts only files that
          // went in.
          await source.close()
        }
        reportEntry()
      })
    }
  } finally {
    // Awaited before the archive is finished and before an error leaves, since copies that were
    // started still use the target handle.
    await copies.end()
  }

  onProgress?.({ stage: 'writing', percent: 90, ...say('writing'), totalFiles, processedFiles })
  // A ZIP file ends with the list of its entries, so this has to wait until all of them are in.
  await archive.finish()
  return packed
}

/**
 * Only a missing file gives undefined. Any other failure, such as lacking rights, is thrown and
 * ends the save.
 */
async function openExisting(path: string): Promise<FileHandle | undefined> {
  try {
    return await open(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

/** What was written, in plain sight beside the file, for whoever works on the program. */
export async function writeDebugJsonSidecar(savePath: string, data: unknown): Promise<void> {
  // The text is made inside the try as well, so data that can't become JSON is passed over just
  // like a failed write.
  try {
    await writeFile(`${savePath}.json`, JSON.stringify(data, null, 2))
  } catch {
    // Saving goes on without it.
  }
}

/** Only then: beside a church's own files the copies would be in the way. */
const isDevMode = () => !app.isPackaged && process.env.NODE_ENV === 'development'

/**
 * A version that can't be read doesn't stop a save; the meta document then carries the fallback.
 */
function readAppVersion(): string {
  try {
    return app.getVersion()
  } catch {
    return '0.0.0'
  }
}
