/*
 * Gathers a cloud programme and all its media on this computer and saves them as one file. The
 * programme comes either from content at hand or from a web address, then each cloud reference is
 * swapped for a local file, and only then is the user asked where to save. A failure at any step
 * is logged and passed on to the caller.
 */
import { rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { listCloudReferences, replaceCloudReferences } from '../../bridge/cloud-references'
import type { CloudResourceRef, PortableSource, ProgramDocument } from '../../bridge/records'
import { formatCloudRefPath } from '../../bridge/resource-paths'
import { KnownFailure, say } from '../../bridge/say'
import { BrowserWindow, dialog } from '../../shell'
import { getKnownHosts } from '../files/chosen-files'
import { fetchToFile, isWebAddress, makeTemporaryPath } from '../files/temporary-files'
import { read } from '../reader/readers'
import { downloadCloudResource, resolveCloudResourceFromCache } from '../resources/cloud-cache'
import { loadPackage } from './package-reader'
import { savePackage } from './package-writer'

/**
 * Turns a cloud programme into a file that carries every medium inside. The place is asked for only when all media
 * are there. Answers the path, or false when the dialog was cancelled.
 */
export async function downloadPortableQZ(
  source: PortableSource,
  accessToken: string,
  platformUrl: string,
  suggestedName: string,
): Promise<string | false> {
  try {
    const programme = await bringMediaHere(await obtainProgramme(source), async (ref) => {
      // The cache is asked first; only a null or undefined answer leads to a download.
      return (
        (await resolveCloudResourceFromCache(ref)) ?? downloadCloudResource(ref, accessToken, platformUrl)
      )
    })

    const window = BrowserWindow.getFocusedWindow()
    if (!window) throw new KnownFailure(say('no-window'))
    const choice = await dialog.showSaveDialog(window, {
      title: '保存可移植 QZ 文件',
      defaultPath: suggestedName,
      filters: [{ name: 'Selvane 文件', extensions: ['qz'] }],
    })
    if (choice.canceled || !choice.filePath) return false

    // Originals are included only for content handed over directly whose meta says so, not for a
    // programme fetched by address.
    const includeOriginals = source.url === undefined && Boolean(source.meta?.includesOriginals)
    await savePackage(programme, choice.filePath, { includeOriginals })
    return choice.filePath
  } catch (error) {
    console.error('下载可移植 QZ 失败:', error)
    throw error
  }
}

async function obtainProgramme(source: PortableSource): Promise<ProgramDocument> {
  if (source.url === undefined) {
    if (!source.content) throw new KnownFailure(say('nothing-to-download'))
    return (await read('checkProgram', { data: source.content, reach: getKnownHosts() })).document
  }
  if (!isWebAddress(source.url)) throw new KnownFailure(say('download-address-invalid'))
  const slimFile = await makeTemporaryPath(`qz-slim-${Date.now()}.qz`)
  try {
    await fetchToFile(source.url, slimFile)
    // The await is needed: without it the folder would be removed while the package is still being
    // read.
    return await loadPackage(slimFile)
  } finally {
    // Removes the whole folder around the file, so makeTemporaryPath must give each file a folder
    // to itself. A failed removal does not hide the result or the earlier error.
    await rm(dirname(slimFile), { recursive: true, force: true }).catch(() => {})
  }
}

type FindFile = (ref: CloudResourceRef) => Promise<string>

/** Puts local files in the place of the cloud references, found one after another in the order of the programme. */
async function bringMediaHere(programme: ProgramDocument, findFile: FindFile): Promise<ProgramDocument> {
  // One entry for each formatted reference: a picture used on five slides is fetched once. The
  // lookup at the end must form its key in the same way.
  const files = new Map<string, string>()
  for (const { ref } of listCloudReferences(programme)) {
    const key = formatCloudRefPath(ref)
    if (!files.has(key)) files.set(key, await findFile(ref))
  }
  return replaceCloudReferences(programme, ({ ref }) => files.get(formatCloudRefPath(ref)))
}
