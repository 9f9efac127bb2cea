/*
 * Offers the actions on the whole running order: return to the start, overview, batch selection,
 * and a menu with import, templates and clearing. The buttons take their state from the program
 * store and call its actions. Returning to the start and clearing ask for confirmation first. The
 * dialogs that the menu starts belong to the component around it, so they stay when the menu
 * closes.
 */
import {
  AppstoreOutlined,
  ClearOutlined,
  FormatPainterOutlined,
  ImportOutlined,
  MoreOutlined,
  ProfileOutlined,
  StepBackwardOutlined,
} from '@ant-design/icons'
import { App, Dropdown, type MenuProps, Popconfirm } from 'antd'
import { type ReactNode, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { ESCAPE_PRIORITY, useEscapeHandler } from '../../ui/escape-chain'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { startNewProgram } from '../files/new-program'
import { Later } from '../startup/Later'
import styles from './ProgramToolbar.module.css'
import { useProgramImport } from './use-program-import'

/** What can be done with the running order as a whole, after the help for everything. */
export function ProgramToolbar({ help }: { readonly help?: ReactNode }) {
  const { t } = useTranslation('program')
  const isEmpty = useProgramStore((state) => state.program.length === 0)
  const overviewMode = useProgramStore((state) => state.overviewMode)
  const batchSelectMode = useProgramStore((state) => state.batchSelectMode)
  // The same condition as the isBusy function of the rows, but as a subscription: the button has
  // to be drawn anew when editing starts or ends, while a handler only needs the answer at the
  // moment of the click.
  const isBusy = useProgramStore((state) => state.editingSlideId !== null || state.creationDraft !== null)
  const { toggleOverviewMode, setBatchSelectMode } = useProgramStore.getState()
  return (
    <div className={styles.toolbar}>
      {help}
      <PlayFromStart disabled={isEmpty} />
      <IconButton
        label={t(overviewMode ? 'toolbar.exitOverview' : 'toolbar.overview')}
        icon={<AppstoreOutlined aria-hidden />}
        disabled={isEmpty}
        aria-pressed={overviewMode}
        onClick={toggleOverviewMode}
      />
      <IconButton
        label={t(batchSelectMode ? 'toolbar.exitBatchEdit' : 'toolbar.batchEdit')}
        icon={<FormatPainterOutlined aria-hidden />}
        disabled={isEmpty || isBusy}
        aria-pressed={batchSelectMode}
        onClick={() => setBatchSelectMode(!batchSelectMode)}
      />
      <MoreMenu isEmpty={isEmpty} />
    </div>
  )
}

function PlayFromStart({ disabled }: { readonly disabled: boolean }) {
  const { t } = useTranslation(['program', 'common'])
  // The open state is shared with the button: its visible hint is emptied while the question is
  // open, so that the two don't lie over each other. The aria-label keeps the button's name
  // meanwhile.
  const question = usePopup()
  return (
    <Popconfirm
      {...question}
      placement="bottomRight"
      title={t('toolbar.playFromStart')}
      description={<div className={styles.question}>{t('toolbar.playFromStartDesc')}</div>}
      okText={t('common:confirm')}
      cancelText={t('common:cancel')}
      disabled={disabled}
      onConfirm={() => useProgramStore.getState().resetToStart()}
    >
      {/* The popover needs an element of its own: the tooltip would answer to the same pointer. */}
      <span>
        <IconButton
          label={question.open ? '' : t('toolbar.playFromStart')}
          aria-label={t('toolbar.playFromStart')}
          icon={<StepBackwardOutlined aria-hidden />}
          disabled={disabled}
        />
      </span>
    </Popconfirm>
  )
}

function MoreMenu({ isEmpty }: { readonly isEmpty: boolean }) {
  const { t } = useTranslation(['program', 'common'])
  const menu = usePopup()
  const [isBrowsing, setBrowsing] = useState(false)
  const { startImport, importDialog } = useProgramImport()
  // Only prepares the question. The dialog is made when the menu entry calls the function.
  const askToClear = useClearQuestion()

  const items: MenuProps['items'] = [
    { key: 'import', icon: <ImportOutlined aria-hidden />, label: t('toolbar.import'), onClick: startImport },
    {
      key: 'template',
      icon: <ProfileOutlined aria-hidden />,
      label: t('list.useTemplate'),
      onClick: () => setBrowsing(true),
    },
    { type: 'divider' },
    {
      key: 'clear',
      icon: <ClearOutlined aria-hidden />,
      label: t('toolbar.clearProgram'),
      danger: true,
      disabled: isEmpty,
      onClick: askToClear,
    },
  ]
  return (
    <>
      <Dropdown {...menu} autoFocus trigger={['click']} placement="bottomRight" menu={{ items }}>
        <IconButton
          label={t('common:action')}
          icon={<MoreOutlined aria-hidden />}
          aria-haspopup="menu"
          aria-expanded={menu.open}
        />
      </Dropdown>
      <Later part="TemplateBrowserModal" open={isBrowsing} onClose={() => setBrowsing(false)} />
      {importDialog}
    </>
  )
}

/**
 * Returns a function that opens the question, and ties the open dialog to the Escape key. The
 * dialog is made by a call and not drawn as an element, so there is no open flag to go by; the ref
 * takes that part.
 */
function useClearQuestion(): () => void {
  const { t } = useTranslation(['program', 'common'])
  const { modal } = App.useApp()
  // Holds the dialog while it is open and null otherwise. A ref is enough, since nothing drawn
  // depends on it.
  const question = useRef<{ destroy(): void } | null>(null)
  useEscapeHandler(
    'clear-program',
    () => {
      // false says that there was nothing to close here, true that the key was used up by closing
      // the question.
      if (!question.current) return false
      question.current.destroy()
      // Emptied at once, because afterClose only comes when the dialog has finished closing. A
      // second Escape in between would otherwise be taken for a dialog that is already on its way
      // out.
      question.current = null
      return true
    },
    ESCAPE_PRIORITY.MODAL,
  )
  return () => {
    question.current = modal.confirm({
      title: t('toolbar.clearProgram'),
      content: t('toolbar.clearProgramConfirm'),
      okText: t('common:confirm'),
      okButtonProps: { danger: true },
      cancelText: t('common:cancel'),
      onOk: startNewProgram,
      // Confirming or cancelling doesn't pass through the Escape handler, so the ref is emptied
      // here for those cases.
      afterClose: () => {
        question.current = null
      },
    })
  }
}
