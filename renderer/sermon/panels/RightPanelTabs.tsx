/*
 * Joins the sermon and window stores to the panels beside the editor. The content of each tab is a
 * small component that picks out its own state, so a change in the sermon redraws the panels that
 * read it and not the tab bar. The tabs also work on each other: the verse search hands text to
 * the assistant or the editor, and closing it opens the projection pages.
 */
import { BookOutlined, DesktopOutlined, ReadOutlined, RobotOutlined } from '@ant-design/icons'
import { Tabs } from 'antd'
import { AISermonPanel } from '../assistant/AISermonPanel'
import { BibleSearchPanel } from '../bible/BibleSearchPanel'
import { insertVerseToEditor } from '../blocks/insert-verse'
import { goToPage } from '../navigation'
import { isLeftBehind, useSermon } from '../sermon-document'
import { getEditor } from '../text-editor'
import { usePageCommands } from '../use-page-commands'
import { askAssistant, type RightPanelTab, useWindowView } from '../window-view'
import { toggleHidden } from '../writing'
import { Announcement } from './Announcement'
import { ProjectionPreview } from './ProjectionPreview'
import styles from './RightPanelTabs.module.css'

/** The writer's aids. A tab keeps what it has once it has been shown. */
export function RightPanelTabs() {
  const activeTab = useWindowView((state) => state.rightPanelTab)
  return (
    <Tabs
      className={styles.tabs}
      activeKey={activeTab}
      onChange={(key) => useWindowView.setState({ rightPanelTab: key as RightPanelTab })}
      items={[
        { key: 'bible', icon: <BookOutlined aria-hidden />, label: '圣经', children: <Bible /> },
        { key: 'ai', icon: <RobotOutlined aria-hidden />, label: 'AI', children: <Assistant /> },
        {
          key: 'commentary',
          icon: <ReadOutlined aria-hidden />,
          label: '注释',
          children: (
            <Announcement
              icon={<ReadOutlined aria-hidden />}
              title="注释书与灵修资源"
              description="查阅参考资料"
            />
          ),
        },
        { key: 'projection', icon: <DesktopOutlined aria-hidden />, label: '投影', children: <Pages /> },
      ]}
    />
  )
}

function Bible() {
  // The editor is asked for at the moment of insertion, not when the tab is drawn, so the verse
  // goes to whichever one getEditor gives then. A tab can't be closed, so closing switches to the
  // projection.
  return (
    <BibleSearchPanel
      onInsertVerse={(reference, verseText) => insertVerseToEditor(getEditor(), reference, verseText)}
      onSendToAI={askAssistant}
      onClose={() => useWindowView.setState({ rightPanelTab: 'projection' })}
    />
  )
}

function Assistant() {
  const meta = useSermon((state) => state.meta)
  // A passage that is left behind is taken out of meta and handed over apart as oldPassage, so the
  // panel doesn't get it as the current one. An empty scripture never counts as old.
  const isPassageOld = useSermon((state) => Boolean(state.meta.scripture) && isLeftBehind(state, 'scripture'))
  const body = useSermon((state) => state.settledBody)
  // The message waits in the window store until the panel reports that it has taken it; null then
  // keeps it from being handed over again.
  const pendingMessage = useWindowView((state) => state.pendingAIMessage)
  return (
    <AISermonPanel
      meta={isPassageOld ? { ...meta, scripture: undefined } : meta}
      oldPassage={isPassageOld ? meta.scripture : undefined}
      body={body}
      pendingMessage={pendingMessage}
      onPendingMessageConsumed={() => useWindowView.setState({ pendingAIMessage: null })}
    />
  )
}

function Pages() {
  const slides = useSermon((state) => state.projectionSlides)
  const activeIndex = useWindowView((state) => state.activeSlideIdx)
  const { deletePage } = usePageCommands()
  return (
    <ProjectionPreview
      slides={slides}
      activeIndex={activeIndex}
      onSlideClick={goToPage}
      onToggleHidden={toggleHidden}
      onDeleteSlide={deletePage}
    />
  )
}
