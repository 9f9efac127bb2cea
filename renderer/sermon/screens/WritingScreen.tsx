/*
 * Lays out the writing window: toolbar, three panes and footer. What is typed goes from the block
 * editor through `changeBody` into the sermon store, and the headings the editor finds go back
 * through that store to the outline. Each part subscribes to just the state it shows, so that
 * typing doesn't render the whole screen again. The pane widths are held here, and focus mode
 * overrides them without forgetting them.
 */
import { Splitter } from 'antd'
import { useMemo, useState } from 'react'
import { BlockEditor } from '../blocks/BlockEditor'
import { beginWriting } from '../first-words'
import { followCursor, goToHeading, goToText } from '../navigation'
import { setEditor } from '../page-making'
import { ManuscriptOutline } from '../panels/ManuscriptOutline'
import { ManuscriptStats } from '../panels/ManuscriptStats'
import { MetaForm } from '../panels/MetaForm'
import { RightPanelTabs } from '../panels/RightPanelTabs'
import { useSermon } from '../sermon-document'
import { isPinned } from '../sermon-pages'
import { usePageCommands } from '../use-page-commands'
import { useSaveKey } from '../use-save'
import { showPanel, useWindowView } from '../window-view'
import { changeBody, changeMeta } from '../writing'
import styles from './WritingScreen.module.css'
import { WritingToolbar } from './WritingToolbar'

/**
 * Numbers are pixels, a percentage is a share of the whole splitter.
 */
const OUTLINE = { width: 180, least: 120, most: '30%' }
const PANEL = { width: 300, least: 200, most: '40%' }
/**
 * Fixed, as the panes can't be dragged in focus mode.
 */
const FOCUSED_PANEL_WIDTH = 380
/** The arrows come up with the pointer. */
const COLLAPSIBLE = { start: true, end: true, showCollapsibleIcon: 'auto' } as const

/**
 * The manuscript between its outline and the aids. Focus mode only takes things away and gives the text more room: it
 * is the same text in the same editor, with its cursor and its history.
 */
export function WritingScreen() {
  useSaveKey()
  const focusMode = useWindowView((state) => state.focusMode)
  const showAuxPanel = useWindowView((state) => state.showAuxPanel)
  // Outline and panel as they were last dragged. The manuscript between them gets what is left.
  const [widths, setWidths] = useState<readonly number[]>([OUTLINE.width, PANEL.width])
  // A pane is narrowed to 0 and not taken out, so the tree stays the same and the editor keeps its
  // state. From 180 and 300, focus mode shows 0 and 380, or 0 and 0 without the aids, and leaving
  // it brings 180 and 300 back.
  const [outlineWidth, panelWidth] = focusMode ? [0, showAuxPanel ? FOCUSED_PANEL_WIDTH : 0] : widths

  return (
    <div className={styles.screen} data-focus={focusMode}>
      <WritingToolbar />
      <Splitter
        className={styles.panes}
        onResize={([outline, , panel]) => {
          // Sizes come for all three panes, and the middle one is skipped. Those of focus mode
          // mustn't replace the remembered widths.
          if (!focusMode) setWidths([outline, panel])
        }}
      >
        <Splitter.Panel
          className={styles.outline}
          size={outlineWidth}
          min={focusMode ? 0 : OUTLINE.least}
          max={OUTLINE.most}
          collapsible={focusMode ? false : COLLAPSIBLE}
          resizable={!focusMode}
        >
          <Outline />
        </Splitter.Panel>
        <Splitter.Panel>
          <div className={styles.scroller} data-scroller>
            <div className={styles.column}>
              <Header />
              <Manuscript />
            </div>
          </div>
        </Splitter.Panel>
        <Splitter.Panel
          className={styles.panel}
          size={panelWidth}
          min={focusMode ? 0 : PANEL.least}
          max={PANEL.most}
          collapsible={focusMode ? false : COLLAPSIBLE}
          resizable={!focusMode}
        >
          <RightPanelTabs />
        </Splitter.Panel>
      </Splitter>
      <Footer />
    </div>
  )
}

function Outline() {
  // Each letter moves the headings behind it, and changes nothing to be seen here.
  useSermon(({ outline }) => outline.map(({ level, text }) => `${level} ${text}`).join('\n'))
  // Read without a subscription. The one above compares a string of levels and texts, so headings
  // that merely move give an equal string and no new render.
  const { outline } = useSermon.getState()
  const activeIndex = useWindowView((state) => state.activeOutlineIdx)
  return <ManuscriptOutline outline={outline} activeIndex={activeIndex} onJumpTo={goToHeading} />
}

/**
 * On its own, so that a change in the title or date renders the form and not the editor beside it.
 */
function Header() {
  const meta = useSermon((state) => state.meta)
  return <MetaForm meta={meta} onChange={changeMeta} onTitleDone={goToText} />
}

/** Each sermon has an editor of its own, so that nothing of the last one can be brought back into it. */
function Manuscript() {
  // Serves as the editor's key: another count mounts a new editor, which starts with the body the
  // store has then. That body is read without subscribing, as the editor itself is the source of
  // later changes.
  const loadCount = useSermon((state) => state.loadCount)
  const pages = useSermon((state) => state.projectionSlides)
  const { togglePin } = usePageCommands()
  // The editor gets the same set until the pages change. A pinned page without content adds
  // nothing to it.
  const pinnedTexts = useMemo(
    () => new Set(pages.filter(isPinned).flatMap(({ content }) => content ?? [])),
    [pages],
  )
  return (
    <BlockEditor
      key={loadCount}
      content={useSermon.getState().body}
      customSlideContents={pinnedTexts}
      onChange={changeBody}
      onOutlineUpdate={(outline) => useSermon.setState({ outline })}
      onInsertVerse={() => showPanel('bible')}
      onEditorReady={(editor) => {
        // Also called without an editor, and page-making has to hear of that too. Only one that is
        // there can be given its first words.
        setEditor(editor)
        if (editor) beginWriting(editor)
      }}
      onBlockTypeChange={(currentBlockType) => useWindowView.setState({ currentBlockType })}
      onCursorPosChange={followCursor}
      onForceSlide={togglePin}
    />
  )
}

function Footer() {
  const stats = useSermon((state) => state.stats)
  // Empty for a sermon without a file, and nothing is shown then. Both kinds of slash part the
  // path, so `C:\texts\a.md` and `/texts/a.md` both give `a.md`.
  const path = useSermon((state) => state.manuscriptFilePath)
  const focusMode = useWindowView((state) => state.focusMode)
  const blockType = useWindowView((state) => state.currentBlockType)
  return (
    <footer className={styles.footer}>
      <ManuscriptStats stats={stats} compact={focusMode} blockType={blockType} />
      {path && !focusMode && (
        <span className={styles.file} title={path}>
          {path.split(/[\\/]/).at(-1)}
        </span>
      )}
    </footer>
  )
}
