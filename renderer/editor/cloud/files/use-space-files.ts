import { useCallback, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { type CloudFile, files } from '../../../../bridge/platform/files'
import { askPlatform } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { useCloudFileStore } from '../../../cloud/cloud-file'
import { useAnswer } from '../../../cloud/use-answer'

const NO_FILES: readonly CloudFile[] = []

/** The files of a space in the platform's order. */
export function useSpaceFiles(spaceId: string) {
  const { t } = useTranslation('common')
  const ask = useCallback(() => askPlatform(files.list, { spaceId }), [spaceId])
  const { answer, failure, isLoading, load } = useAnswer(ask, t('fileList.loadFailed'))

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

  return { files: answer?.files ?? NO_FILES, failure, isLoading, loadFiles }
}
