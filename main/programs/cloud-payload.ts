import type { CloudProgramPayload, CloudProgramRef, ProgramDocument } from '../../bridge/records'
import { describe, KnownFailure, say } from '../../bridge/say'
import type { PackageResource } from './asset-collection'
import { buildPackageArtifacts, type PackageOptions, type SendProgress, tellOfGaps } from './package-writer'

/**
 * The programme as a cloud space stores it: its media are put into the space and referred to by content. Fails when
 * any of them couldn't be placed, since the others in the space would then see gaps.
 */
export async function prepareCloudProgramPayload(
  programme: ProgramDocument,
  options: PackageOptions,
  onProgress?: SendProgress,
): Promise<CloudProgramPayload> {
  const artifacts = await buildPackageArtifacts(programme, options)
  const {
    manifestData: content,
    meta,
    cloudUploadFailures,
    cloudUploadError,
    strippedResourcesSize,
  } = artifacts
  if (cloudUploadFailures > 0) {
    // The reason decides what helps: more room, signing in again, or a better line.
    const reason = describe(cloudUploadError)
    const notice = say('media-not-in-cloud', { count: cloudUploadFailures, reason })
    throw new KnownFailure(notice, { cause: cloudUploadError })
  }

  tellOfGaps(artifacts, onProgress)

  const size = Buffer.byteLength(JSON.stringify(content))
  return {
    content,
    meta,
    refs: listReferences(artifacts.resources),
    size,
    portableSize: size + strippedResourcesSize,
    cloudUploadFailures,
  }
}

/** Each distinct content once, in the order of first use. */
function listReferences(resources: readonly PackageResource[]): CloudProgramRef[] {
  const byChecksum = new Map<string, CloudProgramRef>()
  for (const { cloudRef, type } of resources) {
    if (!cloudRef) continue
    const { checksum, ext, size = 0, filename, fileName } = cloudRef
    const known = byChecksum.get(checksum)
    byChecksum.set(
      checksum,
      known
        ? { ...known, refCount: known.refCount + 1 }
        : {
            checksum,
            ext,
            refType: mapResourceTypeToRefType(type),
            refCount: 1,
            size,
            filename: filename ?? fileName ?? checksum + ext,
          },
    )
  }
  return [...byChecksum.values()]
}

function mapResourceTypeToRefType(type: PackageResource['type']): CloudProgramRef['refType'] {
  switch (type) {
    case 'background-image':
    case 'background-video':
      return 'background'
    case 'slide-image':
      return 'slide-page'
    case 'image-slide':
      return 'image-slide'
    case 'original-ppt':
    case 'original-pdf':
      return 'original'
  }
}
