/*
 * Lets a person replace their picture through a hidden file input that the visible buttons click.
 * The chosen file goes to the upload hook; a new address goes on to the caller through onChange,
 * as nothing here stores it. Failures travel another way: the hook keeps them in its error state,
 * and an effect turns them into messages.
 */
import { CameraOutlined } from '@ant-design/icons'
import { App, Button } from 'antd'
import { type ChangeEvent, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { AvatarDisplay } from './AvatarDisplay'
import styles from './account.module.css'
import { ALLOWED_TYPES, useAvatarUpload } from './use-avatar-upload'

interface ChangeableAvatarProps {
  readonly displayName?: string | null
  readonly email?: string | null
  readonly avatarUrl?: string | null
  onChange(avatarUrl: string): void
}

/** The person's picture; a click on it chooses another. */
export function ChangeableAvatar({ onChange, ...person }: ChangeableAvatarProps) {
  const { t } = useTranslation('settings')
  const { message } = App.useApp()
  const { upload, uploading, error } = useAvatarUpload()
  const chooser = useRef<HTMLInputElement>(null)
  const chooseFile = () => chooser.current?.click()

  useEffect(() => {
    // Each failure is a new Error object, so the effect also runs when the same text comes twice.
    if (error) message.error(error.message)
  }, [error, message])

  const takeFile = async ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    // Taken before the input is emptied, because that also empties its file list.
    const file = currentTarget.files?.[0]
    if (!file) return
    // The same file can be chosen again.
    currentTarget.value = ''
    const avatarUrl = await upload(file)
    // A failed upload resolves to nothing instead of throwing; the effect above has the message.
    if (!avatarUrl) return
    onChange(avatarUrl)
    message.success(t('account.avatarUpdated'))
  }

  return (
    <div className={styles.avatar}>
      <button
        type="button"
        className={styles.circle}
        aria-label={t('account.changeAvatar')}
        onClick={chooseFile}
      >
        <AvatarDisplay {...person} size={96} />
        {person.avatarUrl && (
          <span className={styles.hint} data-busy={uploading}>
            {uploading ? '上传中' : t('account.changeAvatar')}
          </span>
        )}
      </button>
      {!person.avatarUrl && (
        <Button size="small" icon={<CameraOutlined aria-hidden />} loading={uploading} onClick={chooseFile}>
          {t('account.uploadAvatar')}
        </Button>
      )}
      <input ref={chooser} type="file" hidden accept={ALLOWED_TYPES.join(',')} onChange={takeFile} />
    </div>
  )
}
