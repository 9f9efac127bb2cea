/*
 * Builds the title bar of the writing screen, with the tools, the preaching type and the state of
 * saving. The same bar is used in both modes: it stands in place while writing normally and floats
 * in focus mode, where the pointer brings it up and sends it away. Its parts read the sermon
 * store, the window's view state and what the editor has told of the programme's file. Commands go
 * out through the save and file hooks and `switchTemplate`.
 */
import {
  CompressOutlined,
  DownOutlined,
  ExpandOutlined,
  ExportOutlined,
  FolderOpenOutlined,
  LayoutOutlined,
  PlusOutlined,
  SaveOutlined,
} from '@ant-design/icons'
import { App, Button, Dropdown } from 'antd'
import type { MouseEvent } from 'react'
import { modKey } from '../../system/modifier-key'
import { IconButton } from '../../ui/IconButton'
import { hasOwnText } from '../first-words'
import { getPreachingTypeInfo, PREACHING_TYPE_INFO } from '../preaching/preaching-types'
import { SERMON_TEMPLATES } from '../preaching/sermon-templates'
import { useProgrammeFile } from '../programme-file'
import { hasContent, isChanged, useSermon } from '../sermon-document'
import { useFileCommands } from '../use-file-commands'
import { useSave } from '../use-save'
import { toggleAuxPanel, toggleFocusMode, useWindowView } from '../window-view'
import { switchTemplate } from '../writing'
import { TitleBar } from './TitleBar'
import styles from './WritingToolbar.module.css'

/** The title bar while writing. In focus mode it waits above the upper edge. */
export function WritingToolbar() {
  const focusMode = useWindowView((state) => state.focusMode)
  // Matters in focus mode alone. Otherwise the bar is returned before this is looked at.
  const isVisible = useWindowView((state) => state.toolbarVisible)
  const isInProgram = useSermon((state) => state.isInProgram)
  const show = (toolbarVisible: boolean) => useWindowView.setState({ toolbarVisible })

  const bar = (
    <TitleBar tools={focusMode ? <FocusTools /> : <WritingTools />}>
      <h1>{isInProgram ? '编辑讲章' : '写讲章'}</h1>
      <PreachingTypeTag />
      <SaveMark />
    </TitleBar>
  )
  // In focus mode a strip at the edge catches the pointer, since the hidden bar can't: `inert`
  // keeps clicks and the keyboard from its buttons. Leaving the bar hides it again.
  if (!focusMode) return bar
  return (
    <>
      <div className={styles.strip} onPointerEnter={() => show(true)} />
      <div
        className={styles.floating}
        data-hidden={!isVisible}
        inert={!isVisible}
        onPointerLeave={() => show(false)}
      >
        {bar}
      </div>
    </>
  )
}

/** The cursor stays in the text: whoever changes the view wants to go on writing. */
const keepCursor = (event: MouseEvent) => event.preventDefault()

function WritingTools() {
  const { openFile, exportFile } = useFileCommands()
  const save = useSave()
  // Decides what the main button is: adding the sermon for the first time, or saving changes to
  // the item it already has.
  const isInProgram = useSermon((state) => state.isInProgram)
  // Subscribes to a yes or no and not to the text, so the tools render again when the first
  // content comes or the last goes, not at each letter.
  const isEmpty = useSermon((state) => !hasContent(state))
  return (
    <>
      <IconButton label="打开讲章 (.md)" icon={<FolderOpenOutlined aria-hidden />} onClick={openFile} />
      <IconButton
        label="导出 Markdown"
        icon={<ExportOutlined aria-hidden />}
        disabled={isEmpty}
        onClick={exportFile}
      />
      <IconButton
        label="专注模式"
        icon={<ExpandOutlined aria-hidden />}
        onMouseDown={keepCursor}
        onClick={() => toggleFocusMode(true)}
      />
      <Button
        type="primary"
        size="small"
        icon={isInProgram ? <SaveOutlined aria-hidden /> : <PlusOutlined aria-hidden />}
        disabled={isEmpty}
        // Whoever adds a sermon hasn't asked for the programme's file.
        onClick={() => save(isInProgram ? 'as decided' : undefined)}
      >
        {isInProgram ? '保存修改' : '添加到流程单'}
      </Button>
    </>
  )
}

function FocusTools() {
  // Shown here as the pressed state of the button. The width of the panel itself is set by the
  // writing screen.
  const showAuxPanel = useWindowView((state) => state.showAuxPanel)
  return (
    <>
      <IconButton
        label={`辅助面板 (${modKey}+L)`}
        icon={<LayoutOutlined aria-hidden />}
        aria-pressed={showAuxPanel}
        className={styles.toggle}
        onClick={toggleAuxPanel}
      />
      <IconButton
        label="退出专注模式 (Esc)"
        icon={<CompressOutlined aria-hidden />}
        onMouseDown={keepCursor}
        onClick={() => toggleFocusMode(false)}
      />
    </>
  )
}

/** What the text is so far: changed, deleted by the operator, in the running order alone, saved, or nothing yet. */
function SaveMark() {
  const isDirty = useSermon(isChanged)
  const isInProgram = useSermon((state) => state.isInProgram)
  const hasText = useSermon(hasContent)
  // The file is taken to hold the sermon until the editor says otherwise, so there is no warning
  // at the start. A null name means there is no file yet.
  const { name, holdsSermon } = useProgrammeFile()
  // The order of these cases counts. Unsaved changes come first, because what follows speaks of
  // text that has been saved.
  if (isDirty) {
    return (
      <span className={styles.mark} title="有未保存的修改（将自动保存）">
        *
      </span>
    )
  }
  // A successful save marks the sermon as being in the running order. Text without changes that
  // isn't there has therefore been taken out.
  if (hasText && !isInProgram) {
    return (
      <span className={styles.gone} title="继续写，或点「添加到流程单」，讲章就会回到流程单">
        已从流程单删除
      </span>
    )
  }
  if (hasText && !holdsSermon) {
    // With a name, the hint says which file lacks the text. Without one, it says that the
    // programme hasn't been stored as a file.
    const where = name ? `“${name}”里还没有这些内容` : '流程单还没有存成文件'
    return (
      <span className={styles.gone} title={`已自动保存到流程单。${where}`}>
        {name ? '文件里还没有' : '还没有存成文件'}
      </span>
    )
  }
  // An empty sermon gets no mark, as there is nothing that could be called saved.
  return hasText ? (
    <span className={styles.mark} title="已自动保存到流程单">
      ✓
    </span>
  ) : null
}

function PreachingTypeTag() {
  // Taken from antd's `App` context, so the tag has to be rendered inside an `App`.
  const { modal } = App.useApp()
  const preachingType = useSermon((state) => state.meta.preachingType)
  const info = getPreachingTypeInfo(preachingType)
  // A sermon begun from the blank template has no type, so it gets no tag and no menu to switch
  // with.
  if (!info) return null

  const switchTo = async (type: string) => {
    const template = SERMON_TEMPLATES.find((candidate) => candidate.preachingType === type)
    // Choosing the present type again mustn't put the bare template in place of the text.
    if (!template || type === preachingType) return
    // Asks only when there are words of the user's own to lose. An untouched template is replaced
    // without a question.
    if (hasOwnText()) {
      const isSure = await modal.confirm({
        title: '切换讲道类型',
        content: '切换讲道类型将替换当前编辑内容为新模板，是否继续？',
        okText: '确认切换',
        cancelText: '取消',
      })
      // Cancelling leaves both the text and its type as they were.
      if (!isSure) return
    }
    switchTemplate(template)
  }
  return (
    <Dropdown
      trigger={['click']}
      menu={{
        items: PREACHING_TYPE_INFO.map(({ type, icon, name, recommended }) => ({
          key: type,
          label: `${icon} ${name}${recommended ? ' ★' : ''}`,
          disabled: type === preachingType,
        })),
        // The key of a menu item is its preaching type, as set above.
        onClick: ({ key }) => switchTo(key),
      }}
    >
      <Button size="small" title="点击切换讲道类型" className={styles.type}>
        {`${info.icon} ${info.name}`} <DownOutlined aria-hidden />
      </Button>
    </Dropdown>
  )
}
