/*
 * Loads the versions of one file into a drawer, where each can be downloaded and each but the
 * first can be rolled back to. The cards only report clicks; the drawer makes the requests and
 * shows their outcome as messages. A successful rollback loads the list again and then tells the
 * caller. If the file is open in the editor at that moment, a question offers to open the restored
 * version in place of the plain success message.
 */
import { DownloadOutlined, RollbackOutlined } from '@ant-design/icons'
import { App, Button, Drawer, Popconfirm, Spin, Tag } from 'antd'
import { useCallback, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type CloudFile, type FileVersion, files } from '../../../../bridge/platform/files'
import { askPlatform } from '../../../cloud/ask-platform'
import { findOpenCloudFile } from '../../../cloud/cloud-file'
import { NotLoaded } from '../../../cloud/NotLoaded'
import { platformAddress } from '../../../cloud/platform-address'
import { useAnswer } from '../../../cloud/use-answer'
import { AvatarDisplay } from '../../../settings/account/AvatarDisplay'
import { authAPI } from '../../../system/auth'
import { cloudAPI } from '../../../system/cloud'
import { systemAPI } from '../../../system/system'
import { EmptyNotice } from '../../../ui/EmptyNotice'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { formatBytes } from '../../../ui/format-bytes'
import { IconButton } from '../../../ui/IconButton'
import { usePopup } from '../../../ui/use-popup'
import { useQuestion } from '../../../ui/use-question'
import { type OpenInEditor, useOpenInEditor } from '../open/use-open-in-editor'
import { formatMoment, pickSingleProfile } from './records'
import { toPortableSource } from './use-file-actions'
import styles from './VersionHistory.module.css'

/** Whoever saves each week's service into one file has thousands, which would take seconds to draw. */
const SHOWN_AT_ONCE = 100

interface VersionHistoryProps {
  readonly spaceId: string
  /**
   * These three fields are enough, so a caller needn't have the whole record of the file.
   */
  readonly file: Pick<CloudFile, 'id' | 'name' | 'type'>
  /**
   * Used only after a rollback, when somebody chooses to open the restored version.
   */
  readonly onOpenInEditor: OpenInEditor
  readonly onClose: () => void
  /** a rollback has made a new version */
  readonly onRefresh: () => unknown
}

/** Every version of a file, to be fetched or gone back to. */
export function VersionHistory({ spaceId, file, onOpenInEditor, ...handlers }: VersionHistoryProps) {
  const { onClose, onRefresh } = handlers
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const question = useQuestion()
  const { openInEditor } = useOpenInEditor(spaceId, onOpenInEditor)
  const fileId = file.id
  // Keeps its identity from render to render until the space or the file changes, so useAnswer
  // isn't handed a new function each time.
  const ask = useCallback(() => askPlatform(files.versions, { spaceId, fileId }), [spaceId, fileId])
  const { answer, failure, isLoading, load } = useAnswer(ask, t('version.loadFailed'))
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.MODAL)
  // Grows by the same step with each click: of 250 versions 100 are drawn, then 200, then all of
  // them, and the button goes once the count reaches the length.
  const [shownCount, setShownCount] = useState(SHOWN_AT_ONCE)

  const download = async ({ version }: FileVersion) => {
    // The loading notice has no duration and would stay for good; this key is what takes it away
    // again.
    const key = 'version-download'
    try {
      const token = await authAPI.getToken()
      const reply = await askPlatform(files.download, { spaceId, fileId, version })
      // Ends without a word, and before a notice is opened, so there is none to take away.
      if (!token || !reply) return
      // A programme is saved through cloudAPI, which needs the token and the platform's address,
      // and the result is waited for. Any other file is just an address handed to the system, so
      // its progress isn't known here and no loading notice is shown.
      if (file.type === 'qz') {
        message.open({ type: 'loading', key, content: t('version.downloadingResources'), duration: 0 })
        const source = toPortableSource(reply)
        const saved = await cloudAPI.downloadPortableQZ(source, token, platformAddress(), spaceId, file.name)
        message.destroy(key)
        // Nothing saved is treated as a failure, and the catch below shows the message.
        if (!saved) throw new Error(t('version.saveFileFailed'))
      } else {
        if (!reply.url) throw new Error(t('version.downloadUrlMissing'))
        systemAPI.openExternal(reply.url)
      }
    } catch (error) {
      // Needed when the save itself throws, since the line that normally removes the notice is
      // then skipped. If no notice was opened, this does nothing.
      message.destroy(key)
      // What was thrown may carry no message, or an empty one; then the general text is shown.
      message.error((error as Partial<Error>).message || t('version.downloadFailed'))
    }
  }

  /** The editor has the words from before, and only its next save would say so. */
  const tellOlderOpen = (version: number) =>
    question({
      title: t('version.rolledBack', { version }),
      content: t('version.olderOpen'),
      okText: t('version.openRestored'),
      cancelText: t('version.keepOpen'),
      // With void the handler returns nothing, so the question gets no promise of the opening to
      // wait for.
      onOk: () => void openInEditor({ id: fileId, name: file.name }),
    })

  const rollBack = async ({ version }: FileVersion) => {
    try {
      // Only undefined means that no rollback took place. Then no message is shown and the list
      // stays as it is.
      if ((await askPlatform(files.rollback, { spaceId, fileId }, { version })) === undefined) return
      // The question isn't awaited, so the list below is loaded again while it still stands.
      if (findOpenCloudFile(spaceId, fileId)) tellOlderOpen(version)
      else message.success(t('version.rolledBack', { version }))
      // The drawer's own list comes first; the caller is told once that has finished.
      await load()
      onRefresh()
    } catch (error) {
      message.error((error as Partial<Error>).message || t('version.rollbackFailed'))
    }
  }

  return (
    <Drawer
      open
      size={400}
      // The window's own buttons stay free.
      rootStyle={{ top: 'var(--qz-title-bar-height)' }}
      closable={{ placement: 'end' }}
      title={t('version.title')}
      onClose={onClose}
    >
      {failure && <NotLoaded failure={failure} isLoading={isLoading} onRetry={load} />}
      {!answer && !failure && <Spin className={styles.loading} />}
      {answer?.versions.length === 0 && <EmptyNotice text={t('version.empty')} />}
      <ol className={styles.versions}>
        {answer?.versions.slice(0, shownCount).map((version, index) => (
          <VersionCard
            key={version.id}
            version={version}
            isCurrent={index === 0}
            onDownload={() => download(version)}
            onRollBack={() => rollBack(version)}
          />
        ))}
      </ol>
      {answer && answer.versions.length > shownCount && (
        <Button type="link" block onClick={() => setShownCount(shownCount + SHOWN_AT_ONCE)}>
          {t('version.showEarlier')}
        </Button>
      )}
    </Drawer>
  )
}

interface VersionCardProps {
  readonly version: FileVersion
  /**
   * True for the first version in the list. It adds a second tag and leaves out the rollback
   * button, as there is nothing to go back to.
   */
  readonly isCurrent: boolean
  readonly onDownload: () => void
  readonly onRollBack: () => void
}

/**
 * Draws one version with its author, size and comment. Rolling back has to be confirmed before
 * onRollBack is called, while a download starts at once. While the confirmation is open the
 * button's label is emptied, and aria-label goes on naming it for screen readers.
 */
function VersionCard({ version, isCurrent, onDownload, onRollBack }: VersionCardProps) {
  const { t } = useTranslation('common')
  // Before the drawer that it stands in.
  const question = usePopup(ESCAPE_PRIORITY.MODAL - 1)
  const profile = pickSingleProfile(version.profiles)
  const name = profile?.display_name || t('unknownUser')
  return (
    <li className={styles.version}>
      <div className={styles.heading}>
        <Tag color={isCurrent ? 'blue' : undefined}>v{version.version}</Tag>
        {isCurrent && <Tag color="green">{t('version.current')}</Tag>}
        <time>{formatMoment(version.created_at)}</time>
        {!isCurrent && (
          <Popconfirm
            {...question}
            placement="bottomRight"
            title={t('version.confirmRollback', { version: version.version })}
            okText={t('confirm')}
            cancelText={t('cancel')}
            onConfirm={onRollBack}
          >
            <span>
              <IconButton
                label={question.open ? '' : t('version.confirmRollback', { version: version.version })}
                aria-label={t('version.confirmRollback', { version: version.version })}
                icon={<RollbackOutlined aria-hidden />}
              />
            </span>
          </Popconfirm>
        )}
        <IconButton
          label={t('fileList.downloadFile')}
          icon={<DownloadOutlined aria-hidden />}
          onClick={onDownload}
        />
      </div>
      <div className={styles.author}>
        <AvatarDisplay displayName={name} avatarUrl={profile?.avatar_url} size={18} />
        {`${name} · ${formatBytes(version.size_bytes)}`}
      </div>
      {version.comment && <p className={styles.comment}>{version.comment}</p>}
    </li>
  )
}
