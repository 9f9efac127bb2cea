import { constants } from 'node:fs'
import { access, realpath, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { isMediaBackground, sharedBackgrounds } from '../../bridge/program-media'
import type {
  BackgroundConfig,
  CloudRefsOptions,
  CloudResourceRef,
  DocumentSlide,
  ImageSlide,
  ProgramDocument,
} from '../../bridge/records'
import { formatCloudRefPath, isBuiltinBackgroundPath, isCloudRefPath } from '../../bridge/resource-paths'
import { mayTravel } from '../files/chosen-files'
import { resolveCloudResourceFromCache } from '../resources/cloud-cache'
import { toAbsolutePath } from '../resources/resource-paths'
import { EntryNames, toPortableName } from './entry-names'
import { findWholeFile } from './huge-pictures'
import { pruneOrphanProfileSlideOverrides, QZ_PACKAGE } from './package-format'

/** One reference of a programme to a media file. */
export interface PackageResource {
  /** the file's entry in the package */
  readonly packagePath: string
  /** the file; the cloud path where the manifest keeps a reference */
  readonly absolutePath: string
  readonly type:
    | 'background-image'
    | 'background-video'
    | 'slide-image'
    | 'image-slide'
    | 'original-ppt'
    | 'original-pdf'
  readonly slideId?: string
  readonly cloudRef?: CloudResourceRef
  /** Not embedded: with `cloudRef` it stays in the cloud, without it another record embeds the same file. */
  readonly skipEmbed?: boolean
  /** the cloud path that the manifest will no longer need, since the cached file is embedded */
  readonly cachedFrom?: string
}

type SpaceResourceType = 'image' | 'video' | 'other'

/** Puts a local file into a cloud space by its content and answers the reference to it. */
export type EnsureResourceInSpace = (
  absolutePath: string,
  spaceId: string,
  resourceType: SpaceResourceType,
  token: string,
  platformUrl: string,
) => Promise<CloudResourceRef>

export interface CloudRefsConfig extends CloudRefsOptions {
  readonly ensureResourceInSpace: EnsureResourceInSpace
}

export interface CollectedResources {
  readonly resources: readonly PackageResource[]
  /** the files that the programme names and that can't go with it: they have gone, or nobody has chosen them */
  readonly leftOut: ReadonlySet<string>
  /** uploads that failed, so that their files are embedded instead */
  readonly cloudUploadFailures: number
  /** what held up the first of them */
  readonly cloudUploadError?: unknown
  /** bytes of the files that are referred to instead of being embedded */
  readonly strippedResourcesSize: number
}

/** Finds every media file that a package has to carry, and in cloud mode puts them into the space. */
export async function collectAllResourcePaths(
  programme: ProgramDocument,
  includeOriginals = false,
  cloudRefsConfig?: CloudRefsConfig,
): Promise<CollectedResources> {
  const collection = new AssetCollection(includeOriginals, cloudRefsConfig)
  const { program, ...shared } = pruneOrphanProfileSlideOverrides(programme)
  for (const item of program) {
    await collection.addBackground(item.style?.background)
    if (item.type === 'ppt' || item.type === 'pdf') await collection.addDocument(item)
    if (item.type === 'image') await collection.addImages(item)
  }
  for (const { background } of sharedBackgrounds({ program, ...shared })) {
    await collection.addBackground(background)
  }
  await collection.upload()
  return collection
}

/** What a record needs to know beside the file itself. */
type ResourceInfo = Omit<PackageResource, 'absolutePath' | 'skipEmbed' | 'cloudRef' | 'cachedFrom'>

interface PendingCloudUpload {
  readonly resource: PackageResource
  readonly resourceType: SpaceResourceType
}

class AssetCollection implements CollectedResources {
  readonly resources: PackageResource[] = []
  readonly leftOut = new Set<string>()
  cloudUploadFailures = 0
  cloudUploadError?: unknown
  strippedResourcesSize = 0

  private readonly seenPaths = new Set<string>()
  private readonly canonicalToPackagePath = new Map<string, string>()
  private readonly entryNames = new EntryNames()
  private readonly canonicalPaths = new Map<string, Promise<string | undefined>>()
  private readonly pendingCloudUploads: PendingCloudUpload[] = []

  constructor(
    private readonly includeOriginals: boolean,
    private readonly cloudRefs: CloudRefsConfig | undefined,
  ) {}

  async addBackground(background: BackgroundConfig | null | undefined): Promise<void> {
    if (!isMediaBackground(background)) return
    const { path, type, cloudRef } = background
    if (isBuiltinBackgroundPath(path) && !this.cloudRefs) return
    const folder = type === 'image' ? QZ_PACKAGE.BACKGROUNDS_IMAGES_DIR : QZ_PACKAGE.BACKGROUNDS_VIDEOS_DIR
    const info = (name: string): ResourceInfo => ({
      packagePath: `${folder}/${toPortableName(name)}`,
      type: `background-${type}`,
    })

    if (isCloudRefPath(path) && cloudRef) {
      await this.addExistingCloudResource(cloudRef, info(nameOf(cloudRef)))
      return
    }
    const absolutePath = toAbsolutePath(path)
    if (!(await this.findFile(absolutePath))) {
      console.warn(`[QZ Save] 背景资源文件不存在，跳过: ${basename(absolutePath)}`)
      this.leftOut.add(absolutePath)
      return
    }
    await this.queueOrEmbedResource({ ...info(basename(absolutePath)), absolutePath }, type)
  }

  async addDocument(item: DocumentSlide): Promise<void> {
    const slideId = item.id
    for (const { index, imageUrl, cloudRef } of item.pages ?? []) {
      const info: ResourceInfo = {
        packagePath: `${QZ_PACKAGE.SLIDES_DIR}/${toPortableName(slideId)}/${toPortableName(`page-${index}.png`)}`,
        type: 'slide-image',
        slideId,
      }
      if (isCloudRefPath(imageUrl) && cloudRef) await this.addExistingCloudResource(cloudRef, info)
      else await this.queueOrEmbedResource({ ...info, absolutePath: imageUrl }, 'image')
    }

    const { filePath, fileCloudRef } = item
    if (!this.includeOriginals || !filePath) return
    const folder = item.type === 'ppt' ? QZ_PACKAGE.ORIGINALS_PPT_DIR : QZ_PACKAGE.ORIGINALS_PDF_DIR
    const info: ResourceInfo = {
      packagePath: `${folder}/${toPortableName(basename(filePath))}`,
      type: `original-${item.type}`,
      slideId,
    }
    if (isCloudRefPath(filePath) && fileCloudRef) await this.addExistingCloudResource(fileCloudRef, info)
    else await this.queueOrEmbedResource({ ...info, absolutePath: filePath }, 'other')
  }

  async addImages(item: ImageSlide): Promise<void> {
    const folder = `${QZ_PACKAGE.IMAGE_SLIDES_DIR}/${toPortableName(item.id)}`
    for (const { index, imageUrl, cloudRef } of item.pages ?? []) {
      const info = (name: string): ResourceInfo => ({
        packagePath: `${folder}/${toPortableName(name)}`,
        type: 'image-slide',
        slideId: item.id,
      })
      if (isCloudRefPath(imageUrl) && cloudRef) {
        await this.addExistingCloudResource(cloudRef, info(nameOf(cloudRef)))
      } else {
        const absolutePath = toAbsolutePath(imageUrl)
        const name = `image-${index}${extname(absolutePath) || '.png'}`
        await this.queueOrEmbedResource({ ...info(name), absolutePath }, 'image')
      }
    }
  }

  /** One after another. A file that can't be placed is embedded, so that the programme stays complete. */
  async upload(): Promise<void> {
    if (!this.cloudRefs) return
    const { spaceId, authToken, platformUrl, ensureResourceInSpace } = this.cloudRefs
    for (const { resource, resourceType } of this.pendingCloudUploads) {
      const { absolutePath } = resource
      try {
        const cloudRef = await ensureResourceInSpace(
          await findWholeFile(absolutePath),
          spaceId,
          resourceType,
          authToken,
          platformUrl,
        )
        const size = await stat(absolutePath).then(
          (file) => file.size,
          () => cloudRef.size ?? 0,
        )
        this.strippedResourcesSize += size
        await this.addResource({ ...resource, cloudRef, skipEmbed: true })
      } catch (error) {
        this.cloudUploadFailures += 1
        this.cloudUploadError ??= error
        console.error(`[CAS] 云端资源处理失败 (${basename(absolutePath)}), 回退嵌入:`, error)
        this.canonicalPaths.delete(absolutePath) // the file may have gone meanwhile
        await this.addResource(resource)
      }
    }
    if (this.cloudUploadFailures > 0) {
      console.error(
        `[CAS] ${this.cloudUploadFailures}/${this.pendingCloudUploads.length} 个资源上传失败，已回退到嵌入模式。` +
          '这会导致 .qz 文件体积增大且无法跨 Space 去重。请检查云端存储服务状态。',
      )
    }
  }

  private async addExistingCloudResource(cloudRef: CloudResourceRef, info: ResourceInfo): Promise<void> {
    const cloudPath = formatCloudRefPath(cloudRef)
    if (this.cloudRefs) {
      await this.addResource({ ...info, absolutePath: cloudPath, cloudRef, skipEmbed: true })
      return
    }
    const cached = await resolveCloudResourceFromCache(cloudRef)
    if (cached) await this.addResource({ ...info, absolutePath: cached, cachedFrom: cloudPath })
    else console.warn(`云端资源未缓存，无法嵌入: ${cloudPath}`)
  }

  private async queueOrEmbedResource(
    resource: PackageResource,
    resourceType: SpaceResourceType,
  ): Promise<void> {
    if (!(await this.findFile(resource.absolutePath))) this.leaveOut(resource.absolutePath)
    else if (this.cloudRefs) this.pendingCloudUploads.push({ resource, resourceType })
    else await this.addResource(resource)
  }

  private leaveOut(path: string): void {
    console.warn(`资源文件不存在，跳过收集: ${basename(path)}`)
    if (path) this.leftOut.add(path)
  }

  /** The one spelling of a file's path, or nothing when there is none that can be read and may be packed. */
  private findFile(path: string): Promise<string | undefined> {
    let canonical = this.canonicalPaths.get(path)
    if (!canonical) {
      canonical = getCanonicalPath(path)
      this.canonicalPaths.set(path, canonical)
    }
    return canonical
  }

  private async addResource(resource: PackageResource): Promise<void> {
    const { absolutePath } = resource
    if (resource.skipEmbed) {
      if (this.seenPaths.has(absolutePath)) return
      this.seenPaths.add(absolutePath)
      this.resources.push(resource)
      return
    }
    const canonical = await this.findFile(absolutePath)
    if (!canonical) {
      this.leaveOut(absolutePath)
      return
    }
    // One file may be spelled in several ways; it is embedded once, and every further use points there.
    const embedded = this.canonicalToPackagePath.get(canonical)
    if (embedded !== undefined) {
      this.resources.push({ ...resource, packagePath: embedded, skipEmbed: true })
      return
    }
    // A file that was placed in the space for one use needs no copy, though it failed for another.
    if (this.seenPaths.has(absolutePath)) return
    const packagePath = this.entryNames.claim(resource.packagePath)
    this.seenPaths.add(absolutePath)
    this.canonicalToPackagePath.set(canonical, packagePath)
    this.resources.push({ ...resource, packagePath })
  }
}

const nameOf = ({ filename, fileName, checksum, ext }: CloudResourceRef) =>
  filename || fileName || checksum + ext

async function getCanonicalPath(path: string): Promise<string | undefined> {
  try {
    const [real, found] = await Promise.all([realpath(path), stat(path), access(path, constants.R_OK)])
    if (!found.isFile() || !(await mayTravel(path, real))) return undefined
    return process.platform === 'win32' ? real.toLowerCase() : real
  } catch {
    return undefined
  }
}
