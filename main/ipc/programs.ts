/*
 * Saves and loads programmes for the pages, as files on this computer or as packages and payloads
 * for the cloud. The handlers choose the owner window, turn the page's options into package
 * options and send progress back to the page that asked. File handlers drop cloud references,
 * while the cloud handlers add the service that brings media into a space. Loads from an address
 * or from bytes share loadTemporary, which writes a short-lived file, reads it and clears it away.
 * Many failures come back as null or an error field, so callers must look at the answer.
 */
import { existsSync } from 'node:fs'
import { rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { cloudPrograms, programFiles } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { messageOf } from '../../bridge/message-of'
import { failureCodeOf } from '../../bridge/platform/ask'
import { push } from '../../bridge/push'
import type { PackageSaveOptions, ProgramDocument } from '../../bridge/records'
import { dialog, type WebContents } from '../../shell'
import { replaceSafely } from '../files/replace-safely'
import { fetchToFile, isWebAddress, makeTemporaryPath } from '../files/temporary-files'
import type { EnsureResourceInSpace } from '../programs/asset-collection'
import { prepareCloudProgramPayload } from '../programs/cloud-payload'
import {
  describeLoadFailure,
  loadProgram,
  saveProgram,
  saveProgramAs,
  saveProgramDirect,
} from '../programs/file-operations'
import { buildCleanManifestDebugReport } from '../programs/manifest-report'
import { loadPackage } from '../programs/package-reader'
import { type PackageOptions, type SendProgress, savePackage } from '../programs/package-writer'
import { downloadPortableQZ } from '../programs/portable-download'
import { getEditorWindow } from '../windows/current-editor'
import { findWritingWindow } from '../windows/sermon-window'

/**
 * Bound to one page, so that progress can't stray to another window. The void drops whatever push
 * returns, as the listener is expected to give nothing back.
 */
const saveProgressTo =
  (page: WebContents): SendProgress =>
  (progress) =>
    void push(page, 'onSaveProgress', progress)

const loadProgressTo =
  (page: WebContents): SendProgress =>
  (progress) =>
    void push(page, 'onLoadProgress', progress)

/** Files on this computer always carry their media, whatever the page says of the cloud. */
const forFile = (options: PackageSaveOptions | null | undefined): PackageOptions => ({
  includeOriginals: options?.includeOriginals ?? false,
  mark: options?.mark,
})

/**
 * Handlers that may ask for a path need the editor window: without it, saving answers false and
 * loading null. Those that are given a path work without any window.
 */
export const programFileHandlers: Handlers<typeof programFiles, WebContents> = {
  saveProgram: async ({ sender }, program, options) => {
    const editor = getEditorWindow()
    return editor ? saveProgram(program, editor, forFile(options), saveProgressTo(sender)) : false
  },
  saveProgramDirect: ({ sender }, program, filePath, options) =>
    saveProgramDirect(program, filePath, forFile(options), saveProgressTo(sender)),
  saveProgramAs: async ({ sender }, program, suggestedPath, options) => {
    const editor = getEditorWindow()
    if (!editor) return false
    // Behind the preacher's window nobody would see the question.
    const owner = findWritingWindow() ?? editor
    return saveProgramAs(program, owner, forFile(options), saveProgressTo(sender), suggestedPath)
  },
  loadProgram: async ({ sender }) => {
    const editor = getEditorWindow()
    return editor ? loadProgram(editor, loadProgressTo(sender)) : null
  },
  loadProgramByPath: async ({ sender }, filePath) => {
    try {
      return { program: await loadPackage(filePath, loadProgressTo(sender)), filePath }
    } catch (error) {
      // The answer is only null, so the reason goes to the page as a progress record, and only if
      // the file still exists.
      console.error('按路径加载流程单失败:', error)
      // Of a file that has gone the page speaks itself.
      if (existsSync(filePath)) push(sender, 'onLoadProgress', describeLoadFailure(error))
      return null
    }
  },
}

interface ProgramCloudServices {
  /** the folder whose files the upload queue owns */
  getUploadCacheDir(): string | Promise<string>
  readonly ensureResourceInSpace: EnsureResourceInSpace
}

/**
 * The services are passed in, so that these handlers can run with others in their place. Each call
 * makes its own set of handlers with its own upload stamp.
 */
export function createCloudProgramHandlers({
  getUploadCacheDir,
  ensureResourceInSpace,
}: ProgramCloudServices): Handlers<typeof cloudPrograms, WebContents> {
  // The page sends plain data, so the upload function is added here, after the spread, where no
  // field of the page can replace it. Without cloudRefs the value stays empty and no function is
  // added.
  const forCloud = (options: PackageSaveOptions | null | undefined): PackageOptions => ({
    includeOriginals: options?.includeOriginals ?? false,
    mark: options?.mark,
    cloudRefs: options?.cloudRefs && { ...options.cloudRefs, ensureResourceInSpace },
  })
  // The stamp only ever grows. If the last one was 1000 and the clock still says 1000, the next is
  // 1001; if the clock has moved on to 1005, it is 1005.
  let lastUploadStamp = 0

  return {
    saveToBuffer: async (_page, program, options) => {
      try {
        // Two in one millisecond must not meet in one file.
        lastUploadStamp = Math.max(Date.now(), lastUploadStamp + 1)
        // The name is fixed before the await that follows, so a request arriving in between can
        // raise the stamp without changing it.
        const name = `qz-upload-${lastUploadStamp}.qz`
        const tempPath = join(await getUploadCacheDir(), name)
        const strippedResourcesSize = await savePackage(program, tempPath, forCloud(options))
        // The size is read once the package is written. The file stays where it is, since the
        // upload still needs it.
        return { tempPath, size: (await stat(tempPath)).size, strippedResourcesSize }
      } catch (error) {
        console.error('打包为临时文件失败:', error)
        // The request doesn't reject: an empty path and an error text mark the failure, so the
        // caller has to check error first.
        return { tempPath: '', size: 0, strippedResourcesSize: 0, error: messageOf(error) }
      }
    },

    prepareCloudProgram: async ({ sender }, program, options) => {
      try {
        return await prepareCloudProgramPayload(program, forCloud(options), saveProgressTo(sender))
      } catch (error) {
        console.error('准备云端 JSON 载荷失败:', error)
        // The code goes along with the text, so the page can tell kinds of failure apart without
        // reading the words.
        return { error: messageOf(error), code: failureCodeOf(error) }
      }
    },

    loadProgramFromUrl: async (_page, address) => {
      // Anything that isn't a web address ends here with null, before a temporary file is made.
      if (!isWebAddress(address)) return null
      return loadTemporary(
        `qz-download-${Date.now()}.qz`,
        (path) => fetchToFile(address, path),
        '从 URL 加载流程单失败:',
      )
    },

    loadProgramFromBuffer: (_page, bytes, fileName) => {
      // Each run of other characters becomes one dash: 'Plan (1).qz' turns into 'Plan-1-.qz'.
      // Slashes go the same way, so the name holds no folder. A missing name becomes 'upload'.
      const safeName = (fileName || 'upload').replace(/[^A-Za-z0-9._-]+/g, '-')
      const ending = safeName.endsWith('.qz') ? '' : '.qz'
      // The cut keeps the last 150 characters, so a '.qz' at the end survives it: a name of 200
      // characters loses its first 50. The ending worked out before the cut therefore still fits.
      return loadTemporary(
        `qz-buffer-${Date.now()}-${safeName.slice(-150)}${ending}`,
        (path) => writeFile(path, bytes),
        '从二进制内容加载流程单失败:',
      )
    },

    exportCleanManifestDebug: async (_page, program, suggestedName) => {
      // The suggested name trades its ending, in either case: 'sunday.qz' becomes
      // 'sunday.clean-manifest.json'. One without '.qz' is offered unchanged, and a blank one
      // gives way to a name with the time.
      const { canceled, filePath } = await dialog.showSaveDialog(getEditorWindow(), {
        title: '导出干净 Manifest 调试文件',
        defaultPath: suggestedName?.trim()
          ? suggestedName.replace(/\.qz$/i, '.clean-manifest.json')
          : `qz-clean-manifest-${Date.now()}.json`,
        filters: [{ name: 'JSON', extensions: ['json'] }],
      })
      if (canceled || !filePath) return false
      // The report is complete before the chosen file is touched, so a failure in building it
      // leaves an existing file as it was. Such a failure rejects the request; false means only
      // that nothing was chosen.
      const report = JSON.stringify(await buildCleanManifestDebugReport(program), null, 2)
      await replaceSafely(filePath, (file) => file.writeFile(report))
      return filePath
    },

    downloadPortableQZ: (_page, source, accessToken, platformUrl, _spaceId, suggestedName) =>
      downloadPortableQZ(source, accessToken, platformUrl, suggestedName),
  }
}

/** Opens a programme that is a file only for a moment; null when it can't be had or read. */
async function loadTemporary(
  name: string,
  fill: (path: string) => Promise<void>,
  failure: string,
): Promise<ProgramDocument | null> {
  // Stays undefined until the path has been made, so that the clean-up below doesn't run when
  // there is nothing to remove.
  let path: string | undefined
  try {
    path = await makeTemporaryPath(name)
    await fill(path)
    // The await keeps the file in place until it has been read; without it, the finally block
    // would delete the file during the load and the catch would miss a failure.
    return await loadPackage(path)
  } catch (error) {
    console.error(failure, error)
    return null
  } finally {
    // Removes the whole folder around the file, which relies on makeTemporaryPath giving each file
    // a folder of its own. A failed removal is ignored, so it can't spoil a programme already
    // loaded.
    if (path) await rm(dirname(path), { recursive: true, force: true }).catch(() => {})
  }
}
