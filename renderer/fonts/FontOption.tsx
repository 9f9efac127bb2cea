/*
 * Draws one row of the font list: the name set in the font itself, followed by the buttons that
 * fit the font. The row stores nothing about the font and passes each action up to its owner,
 * which also tells it whether a download is under way. Deleting goes through DeleteButton, which
 * asks before it calls onDelete.
 */
import { DeleteOutlined, DownloadOutlined, StarFilled, StarOutlined } from '@ant-design/icons'
import { Popconfirm } from 'antd'
import type { SyntheticEvent } from 'react'
import { useTranslation } from 'react-i18next'
import type { FontInfo } from '../../bridge/records'
import { fontFamilyList } from '../slides'
import { ESCAPE_PRIORITY } from '../ui/escape-chain'
import { IconButton } from '../ui/IconButton'
import { usePopup } from '../ui/use-popup'
import styles from './FontSelect.module.css'

interface FontOptionProps {
  readonly font: FontInfo
  readonly isDownloading: boolean
  /**
   * isFavorite is the state wanted, not the present one: the star passes the opposite of what the
   * font has now.
   */
  onFavorite(family: string, isFavorite: boolean): void
  onDownload(family: string): void
  onDelete(font: FontInfo): void
}

/**
 * The row lies inside an option of the select, where a click means choosing that font. Stopping it
 * at the buttons keeps the choice as it is. React passes events up through its own tree, so clicks
 * inside the delete question are stopped here as well.
 */
const stop = (event: SyntheticEvent) => event.stopPropagation()

/** A font in the list, drawn in its own face, with what can be done with it at its end. */
export function FontOption({ font, isDownloading, ...actions }: FontOptionProps) {
  const { t } = useTranslation(['editor', 'common'])
  // A Google font can be downloaded until it is available, and a custom one can be deleted. The
  // star is there for each font.
  const { family, label, isFavorite, available } = font
  const { onFavorite, onDownload, onDelete } = actions
  return (
    <div className={styles.option} data-available={available}>
      <span className={styles.name} style={{ fontFamily: fontFamilyList(family) }}>
        {label}
      </span>
      <span className={styles.actions} onClick={stop}>
        {font.source === 'google' && !available && (
          <IconButton
            hintDelay={0.5}
            label={t('font.downloadToLocal')}
            icon={<DownloadOutlined aria-hidden />}
            loading={isDownloading}
            disabled={isDownloading}
            onClick={() => onDownload(family)}
          />
        )}
        {font.source === 'custom' && <DeleteButton font={font} onDelete={onDelete} />}
        <IconButton
          hintDelay={0.5}
          label={t(isFavorite ? 'common:unfavorite' : 'common:favorite')}
          icon={isFavorite ? <StarFilled className={styles.favorite} /> : <StarOutlined />}
          aria-pressed={isFavorite}
          onClick={() => onFavorite(family, !isFavorite)}
        />
      </span>
    </div>
  )
}

/**
 * The question is placed inside the dropdown that holds the button, found by its class; the page
 * body serves if there is none.
 */
function DeleteButton({ font, onDelete }: Pick<FontOptionProps, 'font' | 'onDelete'>) {
  const { t } = useTranslation(['editor', 'common'])
  // The question stands inside the list: Escape answers it before it closes the list.
  const question = usePopup(ESCAPE_PRIORITY.DROPDOWN - 1)
  return (
    <Popconfirm
      {...question}
      title={t('font.deleteFont')}
      description={t('font.deleteFontConfirm', { fontLabel: font.label })}
      okText={t('common:delete')}
      okButtonProps={{ danger: true }}
      cancelText={t('common:cancel')}
      placement="left"
      onConfirm={() => onDelete(font)}
      // A click outside the list would close it, and the question with it.
      getPopupContainer={(button) => button.closest<HTMLElement>('.ant-select-dropdown') ?? document.body}
    >
      <IconButton hintDelay={0.5} label={t('common:delete')} icon={<DeleteOutlined aria-hidden />} />
    </Popconfirm>
  )
}
