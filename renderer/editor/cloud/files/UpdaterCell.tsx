/*
 * Draws the person who changed a file last and, while the pointer is on them, a popover with the
 * recent editors. Entering the cell opens it and calls onOpen, which lets the parent load the
 * list; the result comes back through the recentEditors prop. The cell itself keeps nothing but
 * whether it is open.
 */
import { Popover } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { CloudFile } from '../../../../bridge/platform/files'
import { AvatarDisplay } from '../../../settings/account/AvatarDisplay'
import styles from './FileList.module.css'
import { formatMoment, pickSingleProfile } from './records'
import type { RecentEditor } from './use-recent-editors'

interface UpdaterCellProps {
  readonly file: CloudFile
  /** undefined while they load */
  readonly recentEditors: readonly RecentEditor[] | undefined
  /**
   * Called each time the pointer enters, so the caller has to cope with repeats.
   */
  readonly onOpen: () => void
}

/** Who changed the file last; pointing at them shows who did before. */
export function UpdaterCell({ file, recentEditors, onOpen }: UpdaterCellProps) {
  const { t } = useTranslation('common')
  const [isOpen, setOpen] = useState(false)
  const profile = pickSingleProfile(file.profiles)
  // An empty display name is replaced too, not just a missing one.
  const name = profile?.display_name || t('unknownUser')
  // Both branches below use this element, so the row looks the same with and without the popover.
  const person = (
    <span className={styles.person}>
      <AvatarDisplay displayName={name} avatarUrl={profile?.avatar_url} size={24} />
      <span>{name}</span>
    </span>
  )
  return (
    <div
      onPointerEnter={() => {
        setOpen(true)
        onOpen()
      }}
      onPointerLeave={() => setOpen(false)}
    >
      {/* Only where somebody looks: a page of them would hold up the list. */}
      {isOpen ? (
        <Popover
          open
          placement="right"
          title={t('fileList.recentEditors')}
          content={<Editors editors={recentEditors} />}
        >
          {person}
        </Popover>
      ) : (
        person
      )}
    </div>
  )
}

function Editors({ editors }: { readonly editors: readonly RecentEditor[] | undefined }) {
  const { t } = useTranslation('common')
  // Undefined and empty mean different things: no answer yet, or an answer without anybody in it.
  // A failed request reaches this as an empty list, so the loading text doesn't stay.
  if (!editors) return <span className={styles.dim}>{t('loading')}</span>
  if (editors.length === 0) return <span className={styles.dim}>{t('fileList.noMoreEditors')}</span>
  return (
    <ul className={styles.editors}>
      {editors.map(({ id, displayName, avatarUrl, updatedAt }) => (
        <li key={id}>
          <AvatarDisplay displayName={displayName} avatarUrl={avatarUrl} size={20} />
          <span>{displayName}</span>
          <time className={styles.dim}>{formatMoment(updatedAt)}</time>
        </li>
      ))}
    </ul>
  )
}
