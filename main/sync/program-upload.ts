import { type FileHandle, mkdir, open, rm } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import type { Request, Response } from 'express'
import { messageOf } from '../../bridge/message-of'
import type { FileProgress } from '../../bridge/records'
import { isQZFile } from '../opened-files'
import { loadPackage } from '../programs/package-reader'
import { getUserDataPath } from '../resources/resource-paths'
import { getEditorWindow, pushToEditor } from '../windows/current-editor'
import { getPassword, isRightPassword } from './password'

const MAX_UPLOAD_SIZE = 500 * 1024 * 1024

/** What a phone is told when its file isn't taken. */
class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** Takes a programme file from a phone and opens it in the editor. */
export async function receiveProgram(request: Request, response: Response): Promise<void> {
  try {
    const fileName = await checkRequest(request)
    const slideCount = await withUploadFile(fileName, async (path, file) => {
      await writeBody(request, file)
      return openInEditor(path)
    })
    response.json({ success: true, message: '流程单已加载', slideCount })
  } catch (error) {
    if (request.destroyed && !request.complete) return
    if (!(error instanceof Refusal)) throw error
    response.status(error.status).json({ error: error.message })
  }
}

async function checkRequest({ query, headers, socket }: Request): Promise<string> {
  const { filename = '', password = '' } = query
  if (getPassword() && !(await isRightPassword(password, socket.remoteAddress))) {
    throw new Refusal(401, '密码错误')
  }
  if (typeof filename !== 'string' || !isQZFile(filename)) throw new Refusal(400, '只支持 .qz 文件')
  checkSize(Number(headers['content-length'] ?? 0))
  return filename
}

function checkSize(size: number): void {
  if (size > MAX_UPLOAD_SIZE) throw new Refusal(413, '文件过大，最大支持 500 MB')
}

/** The file lives as long as it is worked on, whatever happens. */
async function withUploadFile<Result>(
  fileName: string,
  use: (path: string, file: FileHandle) => Promise<Result>,
): Promise<Result> {
  const { path, file } = await createUploadFile(fileName).catch(refuseWriting)
  try {
    return await use(path, file)
  } finally {
    await file.close().catch(() => {})
    await rm(path, { force: true })
  }
}

async function createUploadFile(fileName: string): Promise<{ path: string; file: FileHandle }> {
  const folder = join(getUserDataPath(), 'qz-uploads')
  await mkdir(folder, { recursive: true })
  const name = fileName.replace(/[^\w.-]/g, '_').slice(-100)
  for (let time = Date.now(); ; time++) {
    const path = join(folder, `${time}-${name}`)
    try {
      return { path, file: await open(path, 'wx') }
    } catch (error) {
      // Two phones may send files of one name in the same millisecond.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}

async function writeBody(request: IncomingMessage, file: FileHandle): Promise<void> {
  let size = 0
  // The request outlives a refusal, or its answer would be lost with it.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length
    checkSize(size)
    await file.appendFile(chunk).catch(refuseWriting)
  }
}

function refuseWriting(error: unknown): never {
  console.error('[Sync] Upload write error:', error)
  throw new Refusal(500, '上传写入失败')
}

async function openInEditor(path: string): Promise<number> {
  // Of its progress the editor only hears what went wrong: a damaged picture doesn't keep the rest from opening.
  const tellDamage = (progress: FileProgress) => {
    if (progress.stage === 'error') pushToEditor('onLoadProgress', progress)
  }
  const program = await loadPackage(path, tellDamage).catch((error) => {
    console.error('[Sync] Upload processing failed:', error)
    throw new Refusal(500, `加载失败: ${messageOf(error, '未知错误')}`)
  })
  // Without a path: the file goes now, and the first save has to ask for a place.
  pushToEditor('onFileOpened', { program, filePath: null })
  const editor = getEditorWindow()
  if (editor?.isMinimized()) editor.restore()
  editor?.focus()
  return program.program.length
}
