import { App } from 'antd'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import type { ImportProgress } from '../../../bridge/records/import'
import { getPathForFile } from '../../system/given-file'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'

/** The main process's import of one kind of file. */
export interface FileSource<Progress, Result> {
  /** no other files are taken when they are dropped */
  readonly fileEnding: RegExp
  /** answers null when the operator chose nothing */
  selectFile(): Promise<string | null>
  importFile(filePath: string): Promise<Result>
  onProgress(listener: (progress: Progress) => void): () => void
}

export interface FinishedImport<Progress, Result> {
  readonly filePath: string
  readonly result: Result
  /** the last that was heard of it */
  readonly progress: Progress | null
  readonly durationMs: number
}

interface ImportOptions<Progress, Result> {
  onDone(finished: FinishedImport<Progress, Result>): void
  onFailed?(): void
  /** for a failure that doesn't explain itself */
  readonly failureText: string
}

interface Run<Progress> {
  readonly filePath: string
  readonly startedAt: number
  readonly progress: Progress | null
}

/** Brings one file at a time into a form. What arrives after the form has gone belongs to nobody and is dropped. */
export function useFileImport<Progress extends ImportProgress, Result>(
  source: FileSource<Progress, Result>,
  { onDone, onFailed, failureText }: ImportOptions<Progress, Result>,
) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const [run, setRun] = useState<Run<Progress> | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const newest = useRef<Run<Progress>>(null)
  const isShown = useRef(false)
  const isChoosing = useRef(false)
  const attempts = useRef(0)

  const follow = useCallback((current: Run<Progress> | null) => {
    newest.current = current
    setRun(current)
  }, [])

  useEffect(() => {
    isShown.current = true
    const unsubscribe = source.onProgress((progress) => {
      const { current } = newest
      if (current?.filePath === progress.filePath) follow({ ...current, progress })
    })
    return () => {
      isShown.current = false
      unsubscribe()
    }
  }, [source, follow])

  const importFile = async (filePath: string) => {
    const attempt = ++attempts.current
    const startedAt = performance.now()
    setFailure(null)
    follow({ filePath, startedAt, progress: null })
    try {
      const result = await source.importFile(filePath)
      if (!isShown.current) return
      const progress = newest.current?.progress ?? null
      onDone({ filePath, result, progress, durationMs: performance.now() - startedAt })
    } catch (error) {
      if (!isShown.current) return
      const reason = messageOf(error, failureText)
      onFailed?.()
      // The reason outlives its toast: a long import may fail while nobody is looking.
      // A tool's own words may fill pages; below the button there is room for them.
      message.error(reason.split('\n', 1)[0], FAILURE_SECONDS, () => {
        if (attempt === attempts.current) setFailure(reason)
      })
    } finally {
      follow(null)
    }
  }

  const choose = async () => {
    if (isChoosing.current) return
    isChoosing.current = true
    try {
      const filePath = await source.selectFile()
      if (filePath && isShown.current) await importFile(filePath)
    } finally {
      isChoosing.current = false
    }
  }

  const takeDropped = async ([file]: readonly File[]) => {
    if (!source.fileEnding.test(file.name)) return message.error(t('importer.unsupportedType'))
    const filePath = await getPathForFile(file)
    if (!isShown.current) return
    if (filePath) await importFile(filePath)
    else message.error(failureText)
  }

  return { run, failure, choose, takeDropped }
}
