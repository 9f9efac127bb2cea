import { App } from 'antd'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import type { ImportProgress } from '../../../bridge/records/import'
import { getPathForFile } from '../../system/given-file'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { expectAtForm } from './form-drafts'
import { useFormTask } from './form-tasks'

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
  readonly startedAt: number
  readonly progress: Progress | null
}

/** Brings one file at a time into a form, be it in sight or not. */
export function useFileImport<Progress extends ImportProgress, Result>(
  form: string,
  source: FileSource<Progress, Result>,
  { onDone, onFailed, failureText }: ImportOptions<Progress, Result>,
) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const { state: run, begin } = useFormTask<Run<Progress>>(form)
  const [failure, setFailure] = useState<string | null>(null)
  const isChoosing = useRef(false)
  const attempts = useRef(0)

  const importFile = async (filePath: string) => {
    const startedAt = performance.now()
    const task = begin({ startedAt, progress: null })
    if (!task) return
    const attempt = ++attempts.current
    setFailure(null)
    let last: Progress | null = null
    const stopListening = source.onProgress((progress) => {
      if (progress.filePath !== filePath) return
      last = progress
      task.tell({ startedAt, progress })
    })
    try {
      const result = await source.importFile(filePath)
      if (task.isAwaited()) {
        onDone({ filePath, result, progress: last, durationMs: performance.now() - startedAt })
      }
    } catch (error) {
      if (!task.isAwaited()) return
      const reason = messageOf(error, failureText)
      onFailed?.()
      // The reason outlives its toast: a long import may fail while nobody is looking.
      // A tool's own words may fill pages; below the button there is room for them.
      message.error(reason.split('\n', 1)[0], FAILURE_SECONDS, () => {
        if (attempt === attempts.current) setFailure(reason)
      })
    } finally {
      stopListening()
      task.end()
    }
  }

  const choose = async () => {
    if (isChoosing.current) return
    isChoosing.current = true
    const isAwaited = expectAtForm(form)
    try {
      const filePath = await source.selectFile()
      if (filePath && isAwaited()) await importFile(filePath)
    } finally {
      isChoosing.current = false
    }
  }

  const takeDropped = async ([file]: readonly File[]) => {
    if (!source.fileEnding.test(file.name)) return message.error(t('importer.unsupportedType'))
    const isAwaited = expectAtForm(form)
    const filePath = await getPathForFile(file)
    if (!isAwaited()) return
    if (filePath) await importFile(filePath)
    else message.error(failureText)
  }

  return { run, failure, choose, takeDropped }
}
