/*
 * Collects the cloud references of a programme, fetches each distinct resource and writes the
 * local paths back in one go. A map from key to local file links the two halves: the downloads
 * fill it, and the replacement reads it only after all of them have settled. When there is nothing
 * to replace, the caller gets its own object back.
 */
import { listCloudReferences, replaceCloudReferences } from '../../../../bridge/cloud-references'
import type { CloudResourceRef, ProgramDocument } from '../../../../bridge/records'
import { platformAddress } from '../../../cloud/platform-address'
import { cloudAPI } from '../../../system/cloud'

/**
 * Two references share a download only if all five fields agree; the same checksum in two files is
 * fetched twice.
 */
const keyOf = ({ bucket, spaceId, fileId, checksum, ext }: CloudResourceRef) =>
  [bucket, spaceId, fileId, checksum, ext].join('|')

/**
 * Brings the media of a programme from a space to this computer, each once, all at the same time. What can't be had
 * keeps its reference and shows as nothing.
 */
export async function resolveCloudRefsInProgram(
  program: ProgramDocument,
  authToken: string,
): Promise<ProgramDocument> {
  const started = performance.now()
  const references = listCloudReferences(program)
  if (references.length === 0) return program
  const resources = new Map(references.map(({ ref }) => [keyOf(ref), ref]))
  console.log(`[cloud-open] 资源解析开始: 引用总数=${references.length}, 去重后资源数=${resources.size}`)

  const files = new Map<string, string>()
  await Promise.all(
    [...resources].map(async ([key, ref]) => {
      // Caught for each resource, because one rejection would otherwise fail the whole Promise.all
      // and with it the opening.
      try {
        const file = await cloudAPI.resolveCloudResource(ref, authToken, platformAddress())
        if (file) files.set(key, file)
      } catch (error) {
        console.warn(`解析云端资源失败: ${ref.checksum}${ref.ext}`, error)
      }
    }),
  )

  const resolved = references.filter(({ ref }) => files.has(keyOf(ref))).length
  const elapsed = Math.round(performance.now() - started)
  console.log(`[cloud-open] 资源解析完成: 成功映射=${resolved}/${references.length}, 耗时=${elapsed}ms`)
  return resolved === 0 ? program : replaceCloudReferences(program, ({ ref }) => files.get(keyOf(ref)))
}
