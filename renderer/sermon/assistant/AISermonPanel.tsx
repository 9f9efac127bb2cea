import { RobotOutlined } from '@ant-design/icons'
import { Button } from 'antd'
import type { SermonMeta } from '../../../bridge/records/program'
import { SettingsModal } from '../../settings/SettingsModal'
import { useSettingsStore } from '../../settings/store/settings'
import { SETTINGS_LEVEL } from '../levels'
import { Announcement } from '../panels/Announcement'

/** What the Bible panel asks the assistant. The same words asked again are a new prompt. */
export interface PendingPrompt {
  readonly serial: number
  readonly text: string
}

export interface AISermonPanelProps {
  readonly meta: SermonMeta
  /** the manuscript without its header, as it stood at the last pause in typing */
  readonly body: string
  readonly pendingMessage: PendingPrompt | null
  /** The prompt has been sent, or never will be. */
  onPendingMessageConsumed?(): void
}

/** The assistant's tab. */
export function AISermonPanel(_props: AISermonPanelProps) {
  const openSettings = () => {
    const { setActiveTab, setSettingsOpen } = useSettingsStore.getState()
    setActiveTab('ai')
    setSettingsOpen(true)
  }
  return (
    <>
      <Announcement
        icon={<RobotOutlined aria-hidden />}
        title="AI 讲章助手"
        description="请先在设置中配置并启用至少一个 AI 服务提供商。"
      >
        <p>
          设置路径：<b>设置 → AI 服务</b>
        </p>
        <Button type="primary" onClick={openSettings}>
          前往设置
        </Button>
      </Announcement>
      <SettingsModal level={SETTINGS_LEVEL} />
    </>
  )
}
