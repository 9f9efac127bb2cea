import { useCallback, useEffect, useRef, useState } from 'react'
import { cloudAPI } from '../../../system/cloud'
import { type LocalUploadRecord, progressToLocalUploadRecord, taskToLocalUploadRecord } from './local-upload'

type Rows = ReadonlyMap<string, LocalUploadRecord>

/** This device's unfinished uploads into a space, by file id, as the queue tells of them. */
export function useUploadRows(spaceId: string, loadFiles: () => Promise<unknown>) {
  const [rows, setRows] = useState<Rows>(new Map())
  /** files that nobody has read yet; removing their rows is enough to cancel them */
  const unread = useRef(new Set<string>())

  const putRow = useCallback((row: LocalUploadRecord) => {
    setRows((shown) => new Map(shown).set(row.id, row))
  }, [])
  const dropRows = useCallback((...fileIds: readonly string[]) => {
    for (const id of fileIds) unread.current.delete(id)
    setRows((shown) => new Map([...shown].filter(([id]) => !fileIds.includes(id))))
  }, [])
  /** A row that the user has removed meanwhile stays away. */
  const changeRow = useCallback((id: string, change: Partial<LocalUploadRecord>) => {
    setRows((shown) => {
      const row = shown.get(id)
      return row ? new Map(shown).set(id, { ...row, ...change }) : shown
    })
  }, [])

  useEffect(() => {
    let isShown = true
    cloudAPI.getUploadTasks().then(
      (tasks) => {
        if (!isShown) return
        const own = tasks.filter((task) => task.spaceId === spaceId).map(taskToLocalUploadRecord)
        setRows(new Map(own.map((row) => [row.id, row])))
      },
      () => {},
    )
    const unsubscribe = cloudAPI.onUploadProgress((progress) => {
      if (progress.spaceId !== spaceId) return
      if (progress.status === 'done') {
        dropRows(progress.fileId)
        loadFiles()
      } else {
        putRow(progressToLocalUploadRecord(progress))
      }
    })
    return () => {
      isShown = false
      unsubscribe()
    }
  }, [spaceId, loadFiles, putRow, dropRows])

  return { rows, unread: unread.current, putRow, dropRows, changeRow }
}
