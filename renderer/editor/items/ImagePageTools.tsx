import { DownOutlined } from '@ant-design/icons'
import { App, Button, type ButtonProps, Dropdown, Popconfirm } from 'antd'
import { useTranslation } from 'react-i18next'
import { usePopup } from '../../ui/use-popup'
import type { ImagePagesProps } from './ImagePages'
import styles from './ImagePages.module.css'
import {
  type BlockTarget,
  clearReferences,
  clearSelection,
  deleteCurrent,
  deleteSelected,
  duplicateCurrent,
  isCurrentSelected,
  isExternal,
  makeTitle,
  moveCurrent,
  moveSelected,
  NO_PAGES,
  selectAll,
  selectedPages,
  type TitleRule,
} from './image-pages'

const Tool = (props: ButtonProps) => <Button size="small" {...props} />
const RemoveTool = (props: ButtonProps) => (
  <Tool color="danger" variant="filled" className={styles.remove} {...props} />
)

const blockTools = [
  { target: 'start', text: 'image.moveToStart' },
  { target: 'end', text: 'image.moveToEnd' },
  { target: 'beforeCurrent', text: 'image.moveBeforeCurrent' },
  { target: 'afterCurrent', text: 'image.moveAfterCurrent' },
] as const satisfies readonly { target: BlockTarget; text: string }[]

/** What is done to several pictures at once. */
export function SelectionTools({ list, isBusy, onChange, onTitle, onImportSelected }: ImagePagesProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const { pages, selection } = list
  const count = selection.length
  const externalCount = selectedPages(list).filter(isExternal).length
  const isPossible = (target: BlockTarget) =>
    count > 0 && (target === 'start' || target === 'end' || !isCurrentSelected(list))

  return (
    <div className={styles.tools}>
      <Tool disabled={count === pages.length} onClick={() => onChange(selectAll)}>
        {t('image.selectAll')}
      </Tool>
      <Tool disabled={count === 0} onClick={() => onChange(clearSelection)}>
        {t('image.clearSelection')}
      </Tool>
      {blockTools.map(({ target, text }) => (
        <Tool
          key={target}
          disabled={!isPossible(target)}
          onClick={() => onChange((before) => moveSelected(before, target))}
        >
          {t(text)}
        </Tool>
      ))}
      <Tool disabled={externalCount === 0 || isBusy} onClick={onImportSelected}>
        {`${t('image.importSelectedExternal')} ${externalCount > 0 ? `(${externalCount})` : ''}`}
      </Tool>
      <Tool
        disabled={count === 0}
        onClick={() => {
          onChange(clearReferences)
          message.success(t('image.metadataCleaned', { count }))
        }}
      >
        {t('image.clearRefMetadata')}
      </Tool>
      <TitleMenu
        onChoose={(rule) => {
          onTitle(makeTitle(list, rule, (pageCount) => t('image.countTitle', { count: pageCount })))
          message.success(t('image.resetTitle'))
        }}
      />
      <AskedTool
        question={t('image.deleteSelectedConfirm', { count })}
        confirmText={t('common:delete')}
        disabled={count === 0}
        onConfirm={() => {
          onChange(deleteSelected)
          message.success(t('image.deleteSelectedSuccess', { count }))
        }}
      >
        {`${t('image.deleteSelected')} ${count || ''}`}
      </AskedTool>
    </div>
  )
}

const titleRules = [
  { key: 'first-file', text: 'image.renameFirstFile' },
  { key: 'first-last', text: 'image.renameFirstLast' },
  { key: 'count', text: 'image.renameByCount' },
] as const satisfies readonly { key: TitleRule; text: string }[]

function TitleMenu({ onChoose }: { onChoose(rule: TitleRule): void }) {
  const { t } = useTranslation('editor')
  const menu = usePopup()
  return (
    <Dropdown
      {...menu}
      autoFocus
      trigger={['click']}
      menu={{
        items: titleRules.map(({ key, text }) => ({ key, label: t(text), onClick: () => onChoose(key) })),
      }}
    >
      <Tool icon={<DownOutlined aria-hidden />} iconPlacement="end" aria-expanded={menu.open}>
        {t('image.resetTitle')}
      </Tool>
    </Dropdown>
  )
}

interface AskedToolProps extends Pick<ButtonProps, 'disabled' | 'children'> {
  readonly question: string
  readonly confirmText: string
  onConfirm(): void
}

/** Takes pictures away, after asking. */
function AskedTool({ question, confirmText, onConfirm, ...button }: AskedToolProps) {
  const { t } = useTranslation('common')
  const popup = usePopup()
  return (
    <Popconfirm
      {...popup}
      placement="topLeft"
      title={question}
      okText={confirmText}
      okButtonProps={{ danger: true }}
      cancelText={t('cancel')}
      cancelButtonProps={{ autoFocus: true }}
      destroyOnHidden
      onConfirm={onConfirm}
    >
      <RemoveTool {...button} />
    </Popconfirm>
  )
}

/** What is done to the picture at hand. */
export function CurrentPageTools({ list, isBusy, onChange, onReplaceCurrent }: ImagePagesProps) {
  const { t } = useTranslation('editor')
  const { pages, currentPage } = list
  return (
    <div className={styles.tools}>
      <Tool disabled={isBusy} onClick={onReplaceCurrent}>
        {t('image.replaceCurrent')}
      </Tool>
      <DuplicateTool isBusy={isBusy} onChange={onChange} />
      <Tool
        disabled={isBusy || currentPage === 0}
        onClick={() => onChange((before) => moveCurrent(before, -1))}
      >
        {t('image.moveLeft')}
      </Tool>
      <Tool
        disabled={isBusy || currentPage === pages.length - 1}
        onClick={() => onChange((before) => moveCurrent(before, 1))}
      >
        {t('image.moveRight')}
      </Tool>
    </div>
  )
}

function DuplicateTool({ isBusy, onChange }: Pick<ImagePagesProps, 'isBusy' | 'onChange'>) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  return (
    <Tool
      disabled={isBusy}
      onClick={() => {
        onChange(duplicateCurrent)
        message.success(t('image.duplicateSuccess'))
      }}
    >
      {t('image.duplicateCurrent')}
    </Tool>
  )
}

export function RemoveTools({ onChange }: Pick<ImagePagesProps, 'onChange'>) {
  const { t } = useTranslation(['editor', 'common'])
  return (
    <div className={styles.tools}>
      <RemoveTool onClick={() => onChange(deleteCurrent)}>{t('image.deleteCurrent')}</RemoveTool>
      <AskedTool
        question={t('image.clearAllConfirm')}
        confirmText={t('common:clear')}
        onConfirm={() => onChange(() => NO_PAGES)}
      >
        {t('image.clearAllImages')}
      </AskedTool>
    </div>
  )
}
