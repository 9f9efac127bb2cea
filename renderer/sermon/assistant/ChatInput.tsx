/*
 * Takes the operator's questions for the assistant, typed or from the quick actions of the current
 * role. The draft lives here, while the role, the loading state and the sending belong to the
 * conversation store. Every way of sending ends in the store's send, and the draft is cleared only
 * if that accepts the text. While a reply is loading, the field and the actions are disabled and
 * the send button gives way to one that stops.
 */
import { SendOutlined } from '@ant-design/icons'
import { Button, type GetRef, Input, Tooltip } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import styles from './ChatInput.module.css'
import type { ConversationStore } from './conversation'
import { getAIRole } from './roles'

interface ChatInputProps {
  readonly conversation: ConversationStore
  readonly scripture: string | undefined
}

export function ChatInput({ conversation, scripture }: ChatInputProps) {
  const [text, setText] = useState('')
  // Without a selector, this is drawn again at each change of the conversation's state.
  const { roleId, loading, send, stop, restart } = useStore(conversation)
  const isBlank = text.trim() === ''
  const field = useRef<GetRef<typeof Input.TextArea>>(null)
  // Remembers loading from the last run of the effect, so that only the change from true to false
  // returns the cursor. It starts as false, so mounting alone takes no focus.
  const wasLoading = useRef(false)
  // Waiting took the cursor away; whoever hasn't gone on elsewhere asks again.
  useEffect(() => {
    if (wasLoading.current && !loading && document.activeElement === document.body) field.current?.focus()
    wasLoading.current = loading
  }, [loading])
  const sendText = () => {
    // A refused text stays in the field and can be sent again.
    if (send(text)) setText('')
  }
  return (
    <div className={styles.input}>
      <div className={styles.actions}>
        {getAIRole(roleId).quickActions.map(({ key, label, tooltip, promptTemplate }) => (
          <Tooltip key={key} title={tooltip}>
            <Button
              size="small"
              disabled={loading}
              onClick={() => {
                // A function, since "$&" in a passage would otherwise mean something.
                if (send(promptTemplate.replace('{scripture}', () => scripture || '当前经文'))) setText('')
              }}
            >
              {label}
            </Button>
          </Tooltip>
        ))}
        <Tooltip title="清空对话重新开始">
          <Button size="small" type="text" disabled={loading} onClick={() => restart()}>
            重新开始
          </Button>
        </Tooltip>
      </div>
      <div className={styles.field}>
        <Input.TextArea
          ref={field}
          aria-label="你的问题"
          placeholder="输入你的问题或想法... (Enter 发送, Shift+Enter 换行)"
          autoSize={{ minRows: 1, maxRows: 4 }}
          disabled={loading}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onPressEnter={(event) => {
            // The Enter that chooses a word of an input method isn't meant for the assistant.
            if (event.shiftKey || event.nativeEvent.isComposing) return
            // Otherwise the Enter that sends would also put a line break into the field.
            event.preventDefault()
            // The button is disabled for blank text, but Enter isn't, so here the decision is left
            // to send.
            sendText()
          }}
        />
        {loading ? (
          <Button
            danger
            type="primary"
            aria-label="停止"
            icon={<span className={styles.stop} />}
            onClick={stop}
          />
        ) : (
          <Button
            type="primary"
            aria-label="发送"
            disabled={isBlank}
            icon={<SendOutlined aria-hidden />}
            onClick={sendText}
          />
        )}
      </div>
    </div>
  )
}
