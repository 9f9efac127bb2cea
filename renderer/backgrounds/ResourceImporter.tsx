/*
 * Imports a picture or a video through a dialog, by one of three ways: a dropped file, the page's
 * file chooser or the system's dialog. The first two hand over a File, whose kind and path are
 * worked out first; the third yields a path directly. All of them end in the same import, which
 * reports progress, checks that the result can be shown and passes it to the caller. While
 * progress is set, the controls are disabled and further files are ignored.
 */
import { InboxOutlined } from '@ant-design/icons'
import { App, Button, Modal, Progress, Segmented } from 'antd'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../bridge/message-of'
import type { BackgroundImportProgress, ImportedBackground, ResourceType } from '../../bridge/records'
import { getPathForFile } from '../system/given-file'
import { useFileUrl } from '../system/resource-folders'
import { resourcesAPI } from '../system/resources'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../ui/escape-chain'
import { useFileDrop } from '../ui/use-file-drop'
import { useNewest } from '../ui/use-newest'
import { canBeShown } from './can-be-shown'
import styles from './ResourceImporter.module.css'

/**
 * Narrows only what the page's file chooser offers; a dropped file is judged by its own type in
 * takeFile.
 */
const ACCEPTED = {
  image: 'image/jpeg,image/png,image/gif,image/webp',
  video: 'video/mp4,video/webm,video/quicktime',
}

type ShownProgress = Pick<BackgroundImportProgress, 'message' | 'percent'>

interface ResourceImporterProps {
  readonly open: boolean
  onClose(): void
  onImported(resource: ImportedBackground): void
  /** Leaves the dialog open after an import: the caller closes it when it opens the metadata editor. */
  readonly openMetadataEditor?: boolean
}

/** Brings a picture or a video of the user's own into the library. */
export function ResourceImporter({
  open,
  onClose,
  onImported,
  openMetadataEditor = true,
}: ResourceImporterProps) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const toUrl = useFileUrl()
  const [type, setType] = useState<ResourceType>('image')
  // Null means that no import is running.
  const [progress, setProgress] = useState<ShownProgress | null>(null)
  // A ref, because it changes at once; state would let a second click through before the next
  // render.
  const isChoosing = useRef(false)
  /** A long import may end when the library is shown in another way. */
  const caller = useNewest({ onImported, onClose })

  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)

  // Errors end here as a message, so those who call this needn't catch them.
  const importPath = async (path: string, kind: ResourceType) => {
    // Set before the first report arrives, so that the controls are disabled from the start.
    setProgress({ message: t('importer.startImporting'), percent: 0 })
    const unsubscribe = resourcesAPI.onImportProgress(setProgress)
    try {
      // The function is called apart from resourcesAPI, so neither import may rely on "this".
      const importFile = kind === 'image' ? resourcesAPI.importImage : resourcesAPI.importVideo
      const resource = await importFile(path)
      // By now the import has succeeded. A file that can't be shown only brings a warning and is
      // still handed to the caller. The check can take up to its time limit, and the dialog stays
      // busy until then.
      if (await canBeShown(kind, toUrl(resource.localPath))) message.success(t('importer.importSuccess'))
      else message.warning(t('importer.cannotShow'), 6)
      caller.current.onImported(resource)
      if (!openMetadataEditor) caller.current.onClose()
    } catch (error) {
      const reason = messageOf(error, t('importer.unknownError'))
      message.error(`${t('importer.importFailed')}: ${reason}`)
    } finally {
      // Runs after success and failure alike; otherwise old listeners would go on setting progress
      // and the dialog would stay disabled.
      unsubscribe()
      setProgress(null)
    }
  }

  const takeFile = async (file: File | undefined) => {
    if (!file || progress) return
    // The part before the slash decides: "video/mp4" is a video. A file without a type matches
    // neither and is refused.
    const kind = (['image', 'video'] as const).find((known) => file.type.startsWith(`${known}/`))
    if (!kind) {
      message.error(t('importer.unsupportedType'))
      return
    }
    // Makes the switch follow the file. The new state comes only with the next render, so kind is
    // passed on below instead of type.
    setType(kind)
    const path = await getPathForFile(file)
    if (path) await importPath(path, kind)
  }

  const choose = async () => {
    // The system's dialog doesn't keep a second click away from the button.
    if (isChoosing.current) return
    isChoosing.current = true
    // The flag is cleared even if the dialog fails; otherwise the button would do nothing from
    // then on.
    const path = await resourcesAPI.selectFile(type).finally(() => {
      isChoosing.current = false
    })
    // Without a path nothing happens. The type is still the one the dialog was opened with, even
    // if the switch has been moved meanwhile.
    if (path) await importPath(path, type)
  }

  return (
    <Modal
      open={open}
      width={520}
      centered
      footer={null}
      destroyOnHidden
      title={t('importer.title')}
      onCancel={onClose}
    >
      <div className={styles.content}>
        <Segmented
          block
          value={type}
          onChange={setType}
          disabled={progress !== null}
          options={[
            { value: 'image', label: t('importer.typeImage') },
            { value: 'video', label: t('importer.typeVideo') },
          ]}
        />
        <DropArea type={type} isDisabled={progress !== null} onFile={takeFile} />
        <Button type="primary" size="large" block disabled={progress !== null} onClick={choose}>
          {t('importer.selectFile')}
        </Button>
        {progress && (
          <div className={styles.progress} role="status">
            {progress.message}
            <Progress percent={progress.percent} size={{ height: 4 }} showInfo={false} status="normal" />
          </div>
        )}
        <p className={styles.hint}>{t('importer.aiHint')}</p>
      </div>
    </Modal>
  )
}

interface DropAreaProps {
  readonly type: ResourceType
  readonly isDisabled: boolean
  onFile(file: File | undefined): void
}

/** Takes a file that is dropped on it; pressed, it opens the page's own file chooser. */
function DropArea({ type, isDisabled, onFile }: DropAreaProps) {
  const { t } = useTranslation('editor')
  const chooser = useRef<HTMLInputElement>(null)
  // Of several files dropped together only the first is taken.
  const drop = useFileDrop(isDisabled, ([file]) => onFile(file))
  const kind = t(type === 'image' ? 'importer.typeImage' : 'importer.typeVideo')
  return (
    <>
      <button
        type="button"
        className={styles.dropArea}
        data-over={drop.isOver}
        disabled={isDisabled}
        onClick={() => chooser.current?.click()}
        {...drop.handlers}
      >
        <InboxOutlined aria-hidden />
        <strong>{t('importer.dropHere', { type: kind })}</strong>
        <small>{t(type === 'image' ? 'importer.imageFormats' : 'importer.videoFormats')}</small>
      </button>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={ACCEPTED[type]}
        onChange={({ currentTarget }) => {
          // The file has to be read before the value is emptied, as that clears the list too.
          onFile(currentTarget.files?.[0])
          // The same file can be chosen again.
          currentTarget.value = ''
        }}
      />
    </>
  )
}
