import type { CloudFileSession, CloudProgramPayload } from '../../../bridge/records'
import { pathOf } from '../../cloud/ask-platform'
import { findOpenCloudFile, useCloudFileStore } from '../../cloud/cloud-file'
import { platformFetch } from '../../cloud/platform-fetch'

export type SaveTargetMode = 'update-current' | 'rename-current' | 'save-as-new'

interface Saving {
  readonly token: string
  readonly payload: CloudProgramPayload
  readonly comment: string
}

const send = <Reply>(token: string, method: 'POST' | 'PATCH', path: string, body: object) =>
  platformFetch<Reply>(path, { token, method, body: JSON.stringify(body) })

function versionBody({ payload, comment }: Saving): object {
  const { content, meta, refs, size, portableSize } = payload
  return { content, meta, refs, size, portableSize, ...(comment && { comment }) }
}

/** Writes the next version of the open cloud file, which may get another name first. */
export async function saveNextVersion(
  file: CloudFileSession,
  saving: Saving,
  newName?: string,
): Promise<void> {
  const path = pathOf('spaces', file.spaceId, 'files', file.fileId)
  let { fileName } = file
  if (newName !== undefined) {
    const renamed = await send<{ readonly file?: { readonly name?: string } }>(saving.token, 'PATCH', path, {
      name: newName,
    })
    fileName = renamed.file?.name || newName
  }
  const reply = await send<{ readonly version?: number }>(
    saving.token,
    'POST',
    `${path}/versions`,
    versionBody(saving),
  )
  // The lock may have been renewed meanwhile.
  const opened = findOpenCloudFile(file.spaceId, file.fileId)
  if (opened) {
    const version = reply.version ?? file.version + 1
    useCloudFileStore.getState().setCurrentCloudFile({ ...opened, fileName, version })
  }
}

/** The editor goes on with what it has open; the new file is a copy for others. */
export async function saveAsNewFile(spaceId: string, name: string, saving: Saving): Promise<void> {
  const { size, portableSize } = saving.payload
  const place = await send<{ readonly fileId: string; readonly version: number }>(
    saving.token,
    'POST',
    pathOf('spaces', spaceId, 'files', 'upload-url'),
    { name, type: 'qz', size, portableSize },
  )
  console.log('[space-save] init-file', name, place.fileId, place.version)
  await send(saving.token, 'POST', pathOf('spaces', spaceId, 'files', place.fileId, 'versions'), {
    version: place.version,
    ...versionBody(saving),
  })
}
