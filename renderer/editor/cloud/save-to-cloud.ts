import { failureCodeOf } from '../../../bridge/platform/ask'
import { files } from '../../../bridge/platform/files'
import type { CloudFileSession, CloudProgramPayload, ProgramDocument } from '../../../bridge/records'
import { askWithToken } from '../../cloud/ask-platform'
import { findOpenCloudFile, useCloudFileStore } from '../../cloud/cloud-file'
import { sameJson } from '../../program/plain-data'
import { noteSave } from '../files/running-saves'
import { noteStored } from './stored-content'

export type SaveTargetMode = 'update-current' | 'rename-current' | 'save-as-new'

interface Saving {
  readonly token: string
  readonly programme: ProgramDocument
  readonly payload: CloudProgramPayload
  readonly comment: string
}

let lastSave: Promise<unknown> = Promise.resolve()

/**
 * Whoever closes the dialog over a slow save may begin the next one: they follow each other. The window's end waits a
 * moment for them.
 */
export function afterLastSave<Result>(save: () => Promise<Result>): Promise<Result> {
  const next = noteSave(lastSave.then(save))
  lastSave = next.catch(() => {})
  return next
}

function versionBody({ payload, comment }: Saving) {
  const { content, meta, refs, size, portableSize } = payload
  return { content, meta, refs, size, portableSize, ...(comment && { comment }) }
}

/** By file and version: what this window has saved over it. A dialog that was opened before goes on from there. */
const ownVersions = new Map<string, number>()

function findBase(fileId: string, version: number): number {
  const next = ownVersions.get(`${fileId}:${version}`)
  return next === undefined ? version : findBase(fileId, next)
}

/** By file: contents whose save has failed here. One may have arrived all the same, and only its answer got lost. */
const doubtful = new Map<string, unknown[]>()

/** Whoever tries again after a lost answer goes on from their own version, and isn't told that it is a newer one. */
async function addVersion(
  token: string,
  place: { readonly spaceId: string; readonly fileId: string },
  written: ReturnType<typeof versionBody> & { readonly baseVersion: number },
): Promise<number> {
  const earlier = doubtful.get(place.fileId) ?? []
  const write = async (baseVersion: number) => {
    const { version } = await askWithToken(token, files.addVersion, place, { ...written, baseVersion })
    doubtful.delete(place.fileId)
    return version
  }
  try {
    return await write(written.baseVersion)
  } catch (error) {
    doubtful.set(place.fileId, [...earlier, written.content])
    if (earlier.length === 0 || failureCodeOf(error) !== 'outdated') throw error
    const newest = await askWithToken(token, files.download, place)
    if (!earlier.some((content) => sameJson(content, newest.content))) throw error
    return write(newest.version)
  }
}

/** Writes the next version of the open cloud file, which may get another name first. */
export async function saveNextVersion(
  { spaceId, fileId, ...file }: CloudFileSession,
  saving: Saving,
  newName?: string,
): Promise<void> {
  let { fileName } = file
  if (newName !== undefined) {
    const renamed = await askWithToken(saving.token, files.rename, { spaceId, fileId }, { name: newName })
    fileName = renamed.file.name
  }
  const place = { spaceId, fileId }
  const baseVersion = findBase(fileId, file.version)
  const written = { baseVersion, ...versionBody(saving) }
  const version = await addVersion(saving.token, place, written)
  ownVersions.set(`${fileId}:${baseVersion}`, version)
  noteStored(saving.programme)
  // The lock may have been renewed meanwhile.
  const current = findOpenCloudFile(spaceId, fileId)
  if (current) useCloudFileStore.getState().setCurrentCloudFile({ ...current, fileName, version })
}

/** The editor goes on with what it has open; the new file is a copy for others. */
export async function saveAsNewFile(spaceId: string, name: string, saving: Saving): Promise<void> {
  const { size, portableSize } = saving.payload
  const wanted = { name, type: 'qz', size, portableSize } as const
  const { fileId, version } = await askWithToken(saving.token, files.reserve, { spaceId }, wanted)
  console.log('[space-save] init-file', name, fileId, version)
  const written = { version, ...versionBody(saving) }
  await askWithToken(saving.token, files.addVersion, { spaceId, fileId }, written)
  noteStored(saving.programme)
}
