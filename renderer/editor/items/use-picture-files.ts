import { App } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { messageOf } from '../../../bridge/message-of'
import type { ImagePage, ImportedBackground } from '../../../bridge/records'
import { getPathForFile } from '../../system/given-file'
import { resourcesAPI } from '../../system/resources'

interface Progress {
  readonly done: number
  readonly total: number
}

interface Task<Result> {
  load(): Promise<Result>
  /** not called when the card has gone in the meantime: what arrives then belongs to nobody */
  onDone(result: Result): void
  /** for a failure that doesn't explain itself */
  readonly failureText: string
}

/** Fetches pictures for a card, one task and one file at a time. */
export function usePictureFiles() {
  const { message } = App.useApp()
  const [isBusy, setBusy] = useState(false)
  const [progress, setProgress] = useState<Progress | null>(null)
  const isRunning = useRef(false)
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const run = async <Result>({ load, onDone, failureText }: Task<Result>) => {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    try {
      const result = await load()
      if (isShown.current) onDone(result)
    } catch (error) {
      if (isShown.current) message.error(messageOf(error, failureText))
    } finally {
      isRunning.current = false
      setBusy(false)
      setProgress(null)
    }
  }

  /** Copies pictures into the user's library, in their order. The first failure ends it. */
  const importAll = async <Source, Copy>(
    sources: readonly Source[],
    importOne: (source: Source) => Promise<Copy>,
  ): Promise<Copy[]> => {
    const copies: Copy[] = []
    for (const source of sources) {
      if (!isShown.current) break
      setProgress({ done: copies.length, total: sources.length })
      copies.push(await importOne(source))
    }
    return copies
  }

  return { isBusy, progress, run, importAll }
}

/** A picture that lies in no folder, such as one out of a web page, is handed over as it is. */
export async function importPastedFile(file: File, fileName = file.name): Promise<ImportedBackground> {
  const buffer = new Uint8Array(await file.arrayBuffer())
  return resourcesAPI.importClipboardImage({ buffer, fileName, storageMode: 'managed' })
}

export async function importDroppedFile(file: File): Promise<ImportedBackground> {
  const path = await getPathForFile(file)
  return path ? resourcesAPI.importImage(path) : importPastedFile(file)
}

export interface CopiedPicture {
  readonly picture: ImportedBackground
  readonly copiedFrom: string
}

/** Copies a page's picture from where it came from; on another computer only the programme's own copy is there. */
export async function importPagePicture({ sourcePath, imageUrl }: ImagePage): Promise<CopiedPicture> {
  if (sourcePath && sourcePath !== imageUrl) {
    try {
      return { picture: await resourcesAPI.importImage(sourcePath), copiedFrom: sourcePath }
    } catch {
      // Moved or never on this disk.
    }
  }
  return { picture: await resourcesAPI.importImage(imageUrl), copiedFrom: imageUrl }
}
