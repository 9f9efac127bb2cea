import { App } from 'antd'
import { useTranslation } from 'react-i18next'
import type { PackageMeta, PortableSource, ProgramDocument } from '../../../../bridge/records'
import { askPlatform, pathOf } from '../../../cloud/ask-platform'
import { platformAddress } from '../../../cloud/platform-fetch'
import { authAPI } from '../../../system/auth'
import { cloudAPI } from '../../../system/cloud'
import { useQuestion } from '../../../ui/use-question'
import type { CloudFile } from './records'

/** Where a file's content is: behind an address, or for a programme in the reply itself. */
export interface DownloadReply {
  readonly url?: string
  readonly content?: ProgramDocument
  readonly meta?: PackageMeta | null
}

export const toPortableSource = ({ url, content, meta }: DownloadReply): PortableSource =>
  url ? { url } : ({ content, meta } as PortableSource)

/** Downloading and deleting files of a space. */
export function useFileActions(spaceId: string, loadFiles: () => Promise<unknown>) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const ask = useQuestion()
  const fileOf = (id: string) => pathOf('spaces', spaceId, 'files', id)

  const download = async ({ id, name, type }: CloudFile) => {
    const notice = 'portable-dl'
    try {
      const token = await authAPI.getToken()
      const reply = await askPlatform<DownloadReply>(`${fileOf(id)}/download`)
      if (!token || !reply) return
      let saved: string | false
      if (type === 'qz') {
        message.open({
          type: 'loading',
          key: notice,
          content: t('fileList.downloadingResources'),
          duration: 0,
        })
        const source = toPortableSource(reply)
        saved = await cloudAPI.downloadPortableQZ(source, token, platformAddress(), spaceId, name)
      } else {
        saved = await cloudAPI.downloadFileToDisk(reply.url ?? '', name)
      }
      message.destroy(notice)
      if (saved) message.success(t('fileList.fileSaved'))
    } catch (error) {
      message.destroy(notice)
      message.error((error as Partial<Error>).message || t('fileList.downloadFailed'))
    }
  }

  const askToDelete = ({ id, name }: CloudFile) =>
    ask({
      title: t('confirmDelete'),
      content: t('fileList.confirmDeleteFile', { fileName: name }),
      okText: t('delete'),
      okButtonProps: { danger: true },
      cancelText: t('cancel'),
      onOk: async () => {
        try {
          if ((await askPlatform(fileOf(id), 'DELETE')) === undefined) return
          message.success(t('deleted'))
          await loadFiles()
        } catch (error) {
          message.error((error as Partial<Error>).message || t('deleteFailed'))
        }
      },
    })

  /** `onDone` is called when every one of them has gone; else the selection stays for another try. */
  const askToDeleteAll = (ids: readonly string[], onDone: () => void) => {
    if (ids.length === 0) return
    ask({
      title: t('fileList.batchDeleteTitle'),
      content: t('fileList.confirmBatchDelete', { count: ids.length }),
      okText: t('delete'),
      okButtonProps: { danger: true },
      cancelText: t('cancel'),
      onOk: async () => {
        const answers = await Promise.allSettled(ids.map((id) => askPlatform(fileOf(id), 'DELETE')))
        const failed = answers.find((answer) => answer.status === 'rejected')
        if (failed) {
          message.error((failed.reason as Partial<Error>).message || t('fileList.batchDeleteFailed'))
        } else if (answers.every((answer) => answer.status === 'fulfilled' && answer.value !== undefined)) {
          message.success(t('fileList.batchDeleteSuccess', { count: ids.length }))
          onDone()
          await loadFiles()
        }
      },
    })
  }
  return { download, askToDelete, askToDeleteAll }
}
