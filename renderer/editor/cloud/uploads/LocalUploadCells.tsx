/*
 * Draws the table cells for an upload of this device: one with name, progress and status, one with
 * the buttons that fit its state. Both read a LocalUploadRecord and leave the work to callbacks. A
 * failed upload can also unfold its details, where the friendly text, the original error and the
 * queue's diagnostic lines stand together.
 */
import { RightOutlined } from '@ant-design/icons'
import { Button, Progress, Tag } from 'antd'
import { useTranslation } from 'react-i18next'
import { formatBytes } from '../../../ui/format-bytes'
import { FileTitle } from '../files/NameCell'
import { getFriendlyUploadErrorMessage } from './error-texts'
import styles from './LocalUploadCells.module.css'
import { buildUploadDebugSections, type LocalUploadRecord } from './local-upload'
import { getUploadCancelActionLabel, getUploadStatusDescription, getUploadStatusLabel } from './status-texts'

/**
 * States without an entry get the colour 'processing' where the tag is drawn.
 */
const tagColors: Readonly<Record<string, string>> = { failed: 'error', retrying: 'gold' }

interface UploadNameCellProps {
  readonly upload: LocalUploadRecord
  /**
   * The callbacks take no argument, so the caller has to bind them to the upload of this row.
   */
  readonly onCopyDetails: () => void
}

/** How far an upload is, and what held it up. */
export function UploadNameCell({ upload, onCopyDetails }: UploadNameCellProps) {
  const { t } = useTranslation('common')
  const { uploadState, uploadProgress, uploadedBytes, targetBytes, retryCount } = upload
  const { errorMessage, errorCode, debug } = upload
  // Decides the look of the bar, the colour of the text and whether details are offered at all.
  const isFailed = uploadState === 'failed'
  const sizes = `${formatBytes(uploadedBytes)} / ${formatBytes(targetBytes)}`
  // While the upload runs, a message takes precedence over the sizes, because
  // progressToLocalUploadRecord also puts news from the queue into errorMessage.
  const description = getUploadStatusDescription({
    status: uploadState,
    retryCount,
    errorMessage,
    errorCode,
    queuedText: t('fileList.queuedText'),
    uploadingText: errorMessage || sizes,
  })
  return (
    <>
      <FileTitle file={upload}>
        <Tag color={tagColors[uploadState] ?? 'processing'}>{getUploadStatusLabel(uploadState)}</Tag>
      </FileTitle>
      <Progress
        size="small"
        className={styles.progress}
        percent={uploadProgress}
        format={(percent) => `${percent ?? 0}%`}
        status={isFailed ? 'exception' : 'active'}
      />
      <div className={styles.status}>
        <span className={isFailed ? styles.failed : undefined}>{description}</span>
        {isFailed && (errorMessage || debug?.length) && (
          <UploadErrorDetails upload={upload} onCopy={onCopyDetails} />
        )}
      </div>
    </>
  )
}

function UploadErrorDetails({
  upload,
  onCopy,
}: {
  readonly upload: LocalUploadRecord
  readonly onCopy: () => void
}) {
  const { t } = useTranslation('common')
  const { errorMessage, errorCode } = upload
  // The code chooses the text. For 'no-room' there is a friendly one, so the original follows it
  // as a second paragraph. For 'locked' the original itself comes back, and the comparison below
  // keeps it from being shown twice.
  const friendly = getFriendlyUploadErrorMessage({ text: errorMessage, code: errorCode })
  return (
    <details className={styles.details}>
      <summary>
        <RightOutlined aria-hidden />
        {t('fileList.viewErrorDetails')}
      </summary>
      {friendly && <p>{friendly}</p>}
      {friendly !== errorMessage && <p>{t('fileList.originalError', { error: errorMessage })}</p>}
      <Button size="small" onClick={onCopy}>
        {t('fileList.copyErrorDetails')}
      </Button>
      {buildUploadDebugSections(upload, t).map(({ title, lines }) => (
        <section key={title}>
          <h4>{title}</h4>
          <pre>{lines.join('\n')}</pre>
        </section>
      ))}
    </details>
  )
}

interface UploadActionsCellProps {
  readonly upload: LocalUploadRecord
  readonly onRetry: () => void
  readonly onRemove: () => void
}

export function UploadActionsCell({ upload: { uploadState }, onRetry, onRemove }: UploadActionsCellProps) {
  const { t } = useTranslation('common')
  // Names the button that removes an upload which has not failed, and the disabled one during
  // confirmation.
  const label = getUploadCancelActionLabel(uploadState)
  // During confirmation neither callback can be reached. The button stays in place, disabled, and
  // its title tells the state.
  if (uploadState === 'confirming') {
    return (
      <div className={styles.actions}>
        <Button size="small" disabled title={getUploadStatusDescription({ status: uploadState })}>
          {label}
        </Button>
      </div>
    )
  }
  // A failed upload offers a retry and a deletion; in other states the single button carries the
  // label for cancelling. Both kinds of removal call onRemove, so the caller has to tell them
  // apart by the state if it matters.
  return (
    <div className={styles.actions}>
      {uploadState === 'failed' && (
        <Button size="small" onClick={onRetry}>
          {t('retry')}
        </Button>
      )}
      <Button danger size="small" onClick={onRemove}>
        {uploadState === 'failed' ? t('delete') : label}
      </Button>
    </div>
  )
}
