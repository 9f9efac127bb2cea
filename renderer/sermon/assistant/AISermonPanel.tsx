import { RobotOutlined } from '@ant-design/icons'
import { App, Button } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import {
  type ConfiguredProvider,
  getAIProviderForFeature,
  getAIProviderReasoningCapability,
  getReasoningStatusLabel,
  normalizeReasoningLevel,
} from '../../settings/ai/providers'
import { SettingsModal } from '../../settings/SettingsModal'
import { useSettingsStore } from '../../settings/store/settings'
import { SETTINGS_LEVEL } from '../levels'
import { Announcement } from '../panels/Announcement'
import styles from './AISermonPanel.module.css'
import { ChatInput } from './ChatInput'
import { Conscience } from './Conscience'
import { type ChatSurroundings, type ConversationStore, createConversation } from './conversation'
import { MessageList } from './MessageList'
import { type AIRoleId, getAIRole } from './roles'
import { ContextTags, RoleChoice } from './Surroundings'

/** What the Bible panel asks the assistant. The same words asked again are a new prompt. */
export interface PendingPrompt {
  readonly serial: number
  readonly text: string
}

interface AISermonPanelProps extends Pick<ChatSurroundings, 'meta' | 'oldPassage'> {
  /** the manuscript without its header, as it stood at the last pause in typing */
  readonly body: string
  readonly pendingMessage: PendingPrompt | null
  /** The prompt has been sent. */
  onPendingMessageConsumed?(): void
}

/** The newest prompt that was handed over here. It has its chance once, also when this panel is made anew. */
let lastPrompt = 0

/** The assistant's tab: a talk about the sermon that is being written. */
export function AISermonPanel(props: AISermonPanelProps) {
  const { meta, oldPassage, body, pendingMessage } = props
  // Whatever changes there may change the provider, too.
  useSettingsStore((state) => state.preferences)
  const provider = getAIProviderForFeature('sermon')
  const surroundings = useRef<ChatSurroundings>(null!)
  surroundings.current = { meta, oldPassage, body, provider: provider && describeProvider(provider) }
  // Kept here, since whoever changes services may be without one for a moment.
  const [conversation] = useState(() =>
    createConversation(
      getAIRole(useSettingsStore.getState().preferences.lastAIRoleId).id,
      () => surroundings.current,
    ),
  )
  // After the chat has seen it, if there is one.
  useEffect(() => {
    lastPrompt = pendingMessage?.serial ?? lastPrompt
  }, [pendingMessage])
  return (
    <>
      {provider ? <Chat {...props} provider={provider} conversation={conversation} /> : <NoProvider />}
      <SettingsModal level={SETTINGS_LEVEL} />
    </>
  )
}

function NoProvider() {
  const openSettings = () => {
    const { setActiveTab, setSettingsOpen } = useSettingsStore.getState()
    setActiveTab('ai')
    setSettingsOpen(true)
  }
  return (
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
  )
}

interface ChatProps extends AISermonPanelProps {
  readonly provider: ConfiguredProvider
  readonly conversation: ConversationStore
}

function describeProvider({ id: providerId, config }: ConfiguredProvider): ChatSurroundings['provider'] {
  const capability = getAIProviderReasoningCapability(providerId, config)
  return {
    providerId,
    apiKey: config.apiKey,
    baseUrl: config.baseUrl,
    model: config.model,
    reasoningLevel: normalizeReasoningLevel(capability, config.reasoningLevel),
  }
}

function Chat(props: ChatProps) {
  const { meta, body, provider, conversation, pendingMessage, onPendingMessageConsumed } = props
  const { modal } = App.useApp()
  const { id: providerId, config } = provider
  const capability = getAIProviderReasoningCapability(providerId, config)
  const roleId = useStore(conversation, (state) => state.roleId)

  useEffect(() => {
    const { messages, restart } = conversation.getState()
    if (messages.length === 0) restart()
  }, [conversation])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the talk looks at them itself
  useEffect(() => conversation.getState().follow(), [conversation, body, meta.scripture])

  // One that comes while a reply is on its way is let go: nobody would know any more what it was about.
  useEffect(() => {
    if (!pendingMessage || pendingMessage.serial <= lastPrompt) return
    lastPrompt = pendingMessage.serial
    if (conversation.getState().send(pendingMessage.text)) onPendingMessageConsumed?.()
  }, [pendingMessage, onPendingMessageConsumed, conversation])

  const switchRole = (chosen: AIRoleId) => {
    const begin = () => {
      useSettingsStore.getState().updatePreferences({ lastAIRoleId: chosen })
      conversation.getState().restart(chosen)
    }
    if (conversation.getState().messages.length <= 1) return begin()
    modal.confirm({
      title: '切换角色',
      content: '切换角色将清空当前对话，确认切换？',
      okText: '切换并清空',
      cancelText: '取消',
      onOk: begin,
    })
  }

  const isLocal = config.baseUrl.includes('localhost')
  return (
    <div className={styles.panel}>
      <Conscience />
      <div className={styles.surroundings}>
        <RoleChoice roleId={roleId} onChoose={switchRole} />
        <ContextTags
          meta={meta}
          provider={`${isLocal ? 'Local' : providerId} / ${config.model}`}
          reasoning={getReasoningStatusLabel(capability, config.reasoningLevel)}
        />
      </div>
      <MessageList conversation={conversation} />
      <ChatInput conversation={conversation} scripture={meta.scripture} />
    </div>
  )
}
