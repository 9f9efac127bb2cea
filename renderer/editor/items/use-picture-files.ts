import { App } from 'antd'
import { messageOf } from '../../../bridge/message-of'
import type { ImagePage, ImportedBackground } from '../../../bridge/records'
import { getPathForFile } from '../../system/given-file'
import { resourcesAPI } from '../../system/resources'
import { type RunningTask, useFormTask } from './form-tasks'

interface Progress {
  readonly done: number
  readonly total: number
}

interface Task<Result> {
  load(task: RunningTask<Progress>): Promise<Result>
  /** not called when the form was finished or given up in the meantime: what arrives then belongs to nobody */
  onDone(result: Result): void
  /** for a failure that doesn't explain itself */
  readonly failureText: string
}

/** Fetches pictures for a form, one task and one file at a time. */
export function usePictureFiles(form: string) {
  const { message } = App.useApp()
  const { state: progress, begin } = useFormTask<Progress>(form)

  const run = async <Result>({ load, onDone, failureText }: Task<Result>) => {
    const task = begin({ done: 0, total: 0 })
    if (!task) return
    try {
      const result = await load(task)
      if (task.isAwaited()) onDone(result)
    } catch (error) {
      if (task.isAwaited()) message.error(messageOf(error, failureText))
    } finally {
      task.end()
    }
  }

  return { isBusy: progress !== null, progress, run }
}

/** Copies pictures into the user's library, in their order. The first failure ends it. */
export async function importAll<Source, Copy>(
  task: RunningTask<Progress>,
  sources: readonly Source[],
  importOne: (source: Source) => Promise<Copy>,
): Promise<Copy[]> {
  const copies: Copy[] = []
  for (const source of sources) {
    if (!task.isAwaited()) break
    task.tell({ done: copies.length, total: sources.length })
    copies.push(await importOne(source))
  }
  return copies
}

/** Copies a picture, so that the show doesn't depend on the folder it came from. */
export const importShowPicture = (path: string) => resourcesAPI.importImage(path, true)

/** A picture that lies in no folder, such as one out of a web page, is handed over as it is. */
export async function importPastedFile(file: File, fileName = file.name): Promise<ImportedBackground> {
  const buffer = new Uint8Array(await file.arrayBuffer())
  return resourcesAPI.importClipboardImage({ buffer, fileName, storageMode: 'managed' })
}

export async function importDroppedFile(file: File): Promise<ImportedBackground> {
  const path = await getPathForFile(file)
  return path ? importShowPicture(path) : importPastedFile(file)
}

interface CopiedPicture {
  readonly picture: ImportedBackground
  readonly copiedFrom: string
}

/** Copies a page's picture from where it came from; on another computer only the programme's own copy is there. */
export async function importPagePicture({ sourcePath, imageUrl }: ImagePage): Promise<CopiedPicture> {
  if (sourcePath && sourcePath !== imageUrl) {
    try {
      return { picture: await importShowPicture(sourcePath), copiedFrom: sourcePath }
    } catch {
      // Moved or never on this disk.
    }
  }
  return { picture: await importShowPicture(imageUrl), copiedFrom: imageUrl }
}
