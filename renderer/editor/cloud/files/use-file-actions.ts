/*
 * Gives a component three actions on the files of a space: download one, delete one, and delete
 * several, with a question before either deletion. The requests go through askPlatform, and an
 * undefined reply is taken to mean that nothing was done. Outcomes are shown as messages. After a
 * deletion loadFiles brings the list up to date, while a download leaves it alone.
 */
import { App } from 'antd'
import { useTranslation } from 'react-i18next'
import { type CloudFile, type DownloadReply, files } from '../../../../bridge/platform/files'
import type { PortableSource } from '../../../../bridge/records'
import { askPlatform } from '../../../cloud/ask-platform'
import { platformAddress } from '../../../cloud/platform-address'
import { authAPI } from '../../../system/auth'
import { cloudAPI } from '../../../system/cloud'
import { useQuestion } from '../../../ui/use-question'

/**
 * An address is enough as a source and wins over the rest. Without one, content and meta are
 * passed on as they came; the cast means that the compiler doesn't check their shape.
 */
export const toPortableSource = ({ url, content, meta }: DownloadReply): PortableSource =>
  url ? { url } : ({ content, meta } as unknown as PortableSource)

/** Downloading and deleting files of a space. */
export function useFileActions(spaceId: string, loadFiles: () => unknown) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const ask = useQuestion()
  const deleteFile = (fileId: string) => askPlatform(files.delete, { spaceId, fileId })

  const download = async ({ id, name, type }: CloudFile) => {
    // Programmes share one key, so a second download takes over the first one's notice. Other
    // files have a key each, and their notices can stand side by side.
    const notice = type === 'qz' ? 'portable-dl' : `download-${id}`
    try {
      const token = await authAPI.getToken()
      const reply = await askPlatform(files.download, { spaceId, fileId: id })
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
        // A film takes minutes, in which nothing else would tell that it comes.
        message.open({
          type: 'loading',
          key: notice,
          content: t('fileList.downloadingFile', { fileName: name }),
          duration: 0,
        })
        saved = await cloudAPI.downloadFileToDisk(reply.url ?? '', name)
      }
      message.destroy(notice)
      // A false result ends without a message; only what is thrown gets one.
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
          // Nothing was deleted, so there is neither a message nor a reload.
          if ((await deleteFile(id)) === undefined) return
          message.success(t('deleted'))
          loadFiles()
        } catch (error) {
          message.error((error as Partial<Error>).message || t('deleteFailed'))
        }
      },
    })

  /** Tells which of them are still there, for another try. */
  const askToDeleteAll = (ids: readonly string[], onLeft: (ids: readonly string[]) => void) => {
    if (ids.length === 0) return
    ask({
      title: t('fileList.batchDeleteTitle'),
      content: t('fileList.confirmBatchDelete', { count: ids.length }),
      okText: t('delete'),
      okButtonProps: { danger: true },
      cancelText: t('cancel'),
      onOk: async () => {
        // Waits for every request even if one is refused, and keeps the answers in the order of
        // the ids, which the lookup by index below relies on.
        const answers = await Promise.allSettled(ids.map(deleteFile))
        // A refusal and an undefined reply both count as not deleted: of a, b and c with b
        // refused, ["b"] is left.
        const left = ids.filter((_id, index) => {
          const answer = answers[index]
          return answer.status === 'rejected' || answer.value === undefined
        })
        // One message stands for all refusals, the first in the order of the ids. If files are
        // left without any refusal, neither message appears.
        const failed = answers.find((answer) => answer.status === 'rejected')
        if (failed)
          message.error((failed.reason as Partial<Error>).message || t('fileList.batchDeleteFailed'))
        else if (left.length === 0) message.success(t('fileList.batchDeleteSuccess', { count: ids.length }))
        // Also called with an empty list when all are gone, so the caller can clear its selection.
        onLeft(left)
        loadFiles()
      },
    })
  }
  return { download, askToDelete, askToDeleteAll }
}
