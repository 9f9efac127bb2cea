/*
 * Lets the user pick a target space and copies or moves the given files there in one request. The
 * answer has a result for each file, so a transfer can succeed in part: the failed files are then
 * listed in a question, and the rest counts as done. With at least one success the caller is told
 * and the dialog closes; with none it stays open for another try. A single message, updated by its
 * key, follows the transfer from loading to its end.
 */
import { App, Modal, Progress, Radio } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type CloudFile, files as platformFiles } from '../../../../bridge/platform/files'
import { readSentence } from '../../../../bridge/say'
import { askPlatform } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { putIntoWords } from '../../../texts/from-main'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { Field } from '../../../ui/Field'
import { formatBytes, percentOf } from '../../../ui/format-bytes'
import { Notice } from '../../../ui/Notice'
import { Select } from '../../../ui/popups'
import { useQuestion } from '../../../ui/use-question'
import { useWhileShown } from '../../../ui/use-while-shown'
import { renewLock } from '../reclaim-lock'
import { spaceLabel } from '../space-label'
import styles from './MoveToSpaceModal.module.css'

interface MoveToSpaceModalProps {
  readonly spaceId: string
  /**
   * Only the id and the name are needed: the id for the request, the name for the list and for the
   * report of failures.
   */
  readonly files: readonly Pick<CloudFile, 'id' | 'name'>[]
  readonly onClose: () => void
  /** at least one of them is in the other space now */
  readonly onSuccess: () => void
}

/** Copies files into another space of the user, or moves them there. */
export function MoveToSpaceModal({ spaceId, files, onClose, onSuccess }: MoveToSpaceModalProps) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const ask = useQuestion()
  const { personal, team } = useAuthStore((state) => state.spaces)
  // The space the files are in can't be the target. A user with no other space gets an empty list,
  // and a notice takes the place of the choice.
  const spaces = [...personal, ...team].filter(({ id }) => id !== spaceId)
  const [mode, setMode] = useState<'copy' | 'move'>('copy')
  const [targetId, setTargetId] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  // Looked up on each render and not kept, so its storage figures are those of the store. If the
  // space leaves the lists, this is undefined and the button is disabled.
  const target = spaces.find(({ id }) => id === targetId)
  const action = t(mode === 'move' ? 'moveToSpace.move' : 'moveToSpace.copy')
  const count = files.length
  // For closing after the request, since Escape or the cancel button may have closed the dialog in
  // the meantime.
  const finish = useWhileShown(onClose)
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.MODAL)

  const transfer = async () => {
    // Repeats the check of the button for the type's sake, and keeps an empty choice of files from
    // being sent.
    if (!target || count === 0) return
    // All messages of a transfer share this key, so each one replaces the one before instead of
    // standing beside it.
    const key = 'move-to-space'
    setBusy(true)
    // A duration of 0 keeps the message until another takes its place. So every way out below has
    // to open a message with the same key, or this one would stay on the screen.
    message.open({
      type: 'loading',
      key,
      content: t('moveToSpace.transferring', { action, count }),
      duration: 0,
    })
    try {
      // The mode is also the name of the platform's call, so "copy" and "move" need no branch of
      // their own. Both take the same arguments.
      const reply = await askPlatform(
        platformFiles[mode],
        { spaceId },
        { fileIds: files.map(({ id }) => id), targetSpaceId: target.id },
      )
      // No reply is treated as not being signed in. Thrown inside the try, it takes the same way
      // as a failed request: the message is replaced and the busy state ends.
      if (!reply) throw new Error(t('auth.pleaseLogin'))
      const { results } = reply
      // Counted from the results and not from the files asked for. With 5 results of which 2
      // failed, success is 3: the question lists the 2, and the message below speaks of 3.
      const failed = results.filter(({ success }) => !success)
      const success = results.length - failed.length
      if (failed.length > 0) {
        // Results carry only ids. An id that isn't among the given files is shown as it is.
        const nameOf = (id: string) => files.find((file) => file.id === id)?.name ?? id
        // Not awaited: the report stays up by itself while the code below goes on to the message
        // and the closing. With okCancel off it has just the one button.
        ask({
          width: 520,
          title: t('moveToSpace.partialComplete', { action }),
          content: (
            <>
              <p>{t('moveToSpace.partialResult', { success, failed: failed.length })}</p>
              <ul className={styles.failed}>
                {failed.map(({ fileId, error = '', said }) => (
                  <li key={fileId}>
                    {`${nameOf(fileId)}: ${putIntoWords({ message: error, said: readSentence(said) })}`}
                  </li>
                ))}
              </ul>
            </>
          ),
          okText: t('gotIt'),
          okCancel: false,
        })
      }
      // When nothing went over, the return skips the reload and the callbacks and leaves the
      // dialog open with its choices. The finally block still runs and makes the button usable
      // again.
      if (success === 0) {
        message.error({ key, content: t('moveToSpace.transferFailed', { action }) })
        return
      }
      // What follows doesn't wait for the lock or for the spaces. A failed reload of the spaces is
      // passed over, because the files are already in their new place and only the storage figures
      // would be behind.
      message.success({ key, content: t('moveToSpace.transferred', { action, count: success }) })
      // The one that is open goes on there.
      if (mode === 'move') void renewLock()
      // They take room somewhere else now.
      useAuthStore
        .getState()
        .loadSpaces()
        .catch(() => {})
      // The caller hears of the success before the dialog closes, so it can drop its ticks and
      // reload even if the user has closed the dialog already.
      onSuccess()
      finish()
    } catch (error) {
      // Anything can be thrown, so the message is read as optional. If it is missing or empty, a
      // general sentence stands in for it.
      message.error({ key, content: (error as Partial<Error>).message || t('operationFailed') })
    } finally {
      setBusy(false)
    }
  }

  // Mode and target are locked during the request, so the labels keep matching what was sent.
  // Cancel stays usable, but it only closes the dialog and doesn't call the request back. As the
  // bar's status is fixed to "normal", a full target space isn't painted as a success.
  return (
    <Modal
      open
      centered
      width={480}
      title={t('moveToSpace.title', { action })}
      okText={t('moveToSpace.okText', { action, count })}
      okButtonProps={{ disabled: !target, loading: isBusy }}
      cancelText={t('cancel')}
      onOk={transfer}
      onCancel={onClose}
    >
      <div className={styles.form}>
        <Field label={t('moveToSpace.actionMode')}>
          <Radio.Group
            value={mode}
            disabled={isBusy}
            options={[
              { value: 'copy', label: t('moveToSpace.copy') },
              { value: 'move', label: t('moveToSpace.move') },
            ]}
            onChange={(event) => setMode(event.target.value)}
          />
        </Field>
        {mode === 'move' && <p className={styles.warning}>{t('moveToSpace.moveWarning')}</p>}
        {spaces.length === 0 ? (
          <Notice tone="warning" title={t('moveToSpace.noTargetSpace')}>
            {t('moveToSpace.noTargetSpaceDesc')}
          </Notice>
        ) : (
          <Field label={t('moveToSpace.targetSpace')}>
            {(id) => (
              <Select
                id={id}
                showSearch={{ optionFilterProp: 'label' }}
                placeholder={t('moveToSpace.selectTargetSpace')}
                value={targetId}
                disabled={isBusy}
                options={spaces.map((space) => ({ value: space.id, label: spaceLabel(space) }))}
                onChange={setTargetId}
              />
            )}
          </Field>
        )}
        {target && (
          <div className={styles.storage}>
            <span>{t('moveToSpace.storageUsage')}</span>
            <Progress
              size="small"
              status="normal"
              percent={percentOf(target.storageUsedBytes, target.storageQuotaBytes)}
              format={() =>
                `${formatBytes(target.storageUsedBytes)} / ${formatBytes(target.storageQuotaBytes)}`
              }
            />
          </div>
        )}
        <Field label={t('moveToSpace.selectedFiles', { count })}>
          <ul className={styles.files}>
            {files.map(({ id, name }) => (
              <li key={id} title={name}>
                {name}
              </li>
            ))}
          </ul>
        </Field>
      </div>
    </Modal>
  )
}
