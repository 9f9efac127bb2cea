import { App } from 'antd'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { askPlatform, pathOf } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { useCloudFileStore } from '../../../cloud/cloud-file'
import type { CloudFile } from './records'

/** The files of a space in the platform's order. A load that fails leaves what was on the screen. */
export function useSpaceFiles(spaceId: string) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const [files, setFiles] = useState<readonly CloudFile[]>([])
  const [isLoading, setLoading] = useState(false)
  const shown = useRef<string | null>(null)
  const requests = useRef(0)

  const load = useCallback(async () => {
    // The list may have turned to another space, or closed.
    if (shown.current !== spaceId) return
    requests.current += 1
    const request = requests.current
    // After several changes in a row, an older answer may come last.
    const isWanted = () => shown.current === spaceId && requests.current === request
    setLoading(true)
    try {
      const reply = await askPlatform<{ readonly files?: readonly CloudFile[] }>(
        pathOf('spaces', spaceId, 'files'),
      )
      if (reply && isWanted()) setFiles(reply.files ?? [])
    } catch (error) {
      if (isWanted()) message.error((error as Error).message || t('fileList.loadFailed'))
    } finally {
      if (isWanted()) setLoading(false)
    }
  }, [spaceId, message, t])

  useEffect(() => {
    shown.current = spaceId
    load()
    return () => {
      shown.current = null
    }
  }, [spaceId, load])

  /** After a change: the space is fuller or emptier then, too. */
  const loadFiles = useCallback(async () => {
    useAuthStore
      .getState()
      .loadSpaces()
      .catch(() => {})
    await load()
  }, [load])

  // The file menu saves into a space while its files are on the screen, too.
  const saveCount = useCloudFileStore((state) => state.saveCount)
  const seenSaves = useRef(saveCount)
  useEffect(() => {
    if (seenSaves.current === saveCount) return
    seenSaves.current = saveCount
    loadFiles()
  }, [saveCount, loadFiles])

  return { files, isLoading, loadFiles }
}
