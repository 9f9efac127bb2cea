/*
 * Shows a dialog that edits a cloud file's name without its ending and sends the new name to the
 * platform. The ending is worked out from the file, cut off the text to be edited, shown as the
 * field's suffix and added again before the request. After a reply the name of the open file is
 * updated if it is the same one, then the caller is told, and then the dialog finishes.
 */
import { App, Input, Modal } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type CloudFile, files } from '../../../../bridge/platform/files'
import { askPlatform } from '../../../cloud/ask-platform'
import { findOpenCloudFile, useCloudFileStore } from '../../../cloud/cloud-file'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { useWhileShown } from '../../../ui/use-while-shown'

interface RenameDialogProps {
  readonly spaceId: string
  readonly file: CloudFile
  readonly onRenamed: () => unknown
  readonly onClose: () => void
}

/** Gives a cloud file another name. Its ending says what it is and stays. */
export function RenameDialog({ spaceId, file, onRenamed, onClose }: RenameDialogProps) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  // For other types this is the last dot and what follows, unless a space comes after that dot:
  // "Film.final.mp4" gives ".mp4", "Dr. Smith" gives nothing.
  const ending = file.type === 'qz' ? '.qz' : (/\.[^.\s]+$/.exec(file.name)?.[0] ?? '')
  const [typed, setTyped] = useState(() => withoutEnding(file.name, ending))
  const [isBusy, setBusy] = useState(false)
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.MODAL)

  const finish = useWhileShown(onClose)

  const rename = async () => {
    // Enter in the field calls this too, and the button's loading state doesn't stop that.
    if (isBusy) return
    // An ending that was typed as well comes off here, so "Easter" and "Easter.qz" both become
    // "Easter.qz", and ".qz" alone counts as empty.
    const name = withoutEnding(typed.trim(), ending)
    if (!name) return message.error(t('fileList.fileNameEmpty'))
    if (name + ending === file.name) return onClose()
    setBusy(true)
    try {
      const reply = await askPlatform(files.rename, { spaceId, fileId: file.id }, { name: name + ending })
      // Thrown so that the catch below shows it and the dialog stays open with what was typed.
      if (!reply) throw new Error(t('auth.pleaseLogin'))
      if (findOpenCloudFile(spaceId, file.id))
        useCloudFileStore.getState().updateCurrentCloudFile({ fileName: reply.file.name })
      onRenamed()
      message.success(t('fileList.fileRenamed'))
      finish()
    } catch (error) {
      message.error((error as Error).message)
    } finally {
      setBusy(false)
    }
  }

  return (
    <Modal
      open
      centered
      width={440}
      title={t('fileList.renameCloudFile')}
      okText={t('fileList.confirmRename')}
      cancelText={t('cancel')}
      okButtonProps={{ loading: isBusy }}
      onOk={rename}
      onCancel={onClose}
    >
      <p>{t('fileList.renameDescription')}</p>
      <Input
        autoFocus
        maxLength={120}
        aria-label={t('fileList.colFileName')}
        value={typed}
        suffix={ending}
        onChange={(event) => setTyped(event.target.value)}
        onPressEnter={rename}
      />
    </Modal>
  )
}

/**
 * An empty ending has to be caught first: every name ends with it, and slice(0, -0) would return
 * an empty string.
 */
const withoutEnding = (name: string, ending: string) =>
  ending && name.endsWith(ending) ? name.slice(0, -ending.length) : name
