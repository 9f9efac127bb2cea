import { CheckOutlined, CopyOutlined, RobotOutlined } from '@ant-design/icons'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '../../ui/IconButton'
import type { ConversationStore, SermonChatMessage } from './conversation'
import styles from './MessageList.module.css'
import { Dots, MarkdownText, ReplyBody } from './ReplyBody'
import { getCopyableMessageContent } from './reply'
import { useCopied } from './use-copied'

/** Whoever reads further up isn't pulled down while the reply grows. */
const AUTO_SCROLL_THRESHOLD = 80

export function MessageList({ conversation }: { readonly conversation: ConversationStore }) {
  const { messages, loading, liveAnswer, liveReasoning } = useStore(conversation)
  const list = useRef<HTMLDivElement>(null)
  const followsEnd = useRef(true)
  const isLive = liveAnswer !== '' || liveReasoning !== ''
  const last = messages.at(-1)

  // A new talk and a question of one's own are always shown from their end.
  const beginsAnew = messages.length === 1 || last?.role === 'user'
  // biome-ignore lint/correctness/useExhaustiveDependencies: each growing of the text moves the end
  useLayoutEffect(() => {
    if (beginsAnew && !isLive) followsEnd.current = true
    // In a low window what stands above the talk makes room for a question.
    const panel = list.current?.parentElement
    if (panel && last?.role === 'user' && !isLive) panel.scrollTop = panel.scrollHeight
    if (!followsEnd.current) return
    list.current?.scrollTo({ top: list.current.scrollHeight, behavior: isLive ? 'instant' : 'smooth' })
  }, [messages, loading, liveAnswer, liveReasoning])

  // The field below grows and shrinks with its text, and takes the room from here.
  useEffect(() => {
    const element = list.current!
    const observer = new ResizeObserver(() => {
      if (followsEnd.current) element.scrollTop = element.scrollHeight
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  const lastPlace = useRef(0)
  const noticePlace = () => {
    const { scrollHeight, scrollTop, clientHeight } = list.current!
    const isNearEnd = scrollHeight - scrollTop - clientHeight <= AUTO_SCROLL_THRESHOLD
    // On its own way down the list passes places far from the end; only a person goes up.
    if (isNearEnd || scrollTop < lastPlace.current) followsEnd.current = isNearEnd
    lastPlace.current = scrollTop
  }
  return (
    <div ref={list} className={styles.list} role="log" aria-label="对话" onScroll={noticePlace}>
      {messages.map((message) => (
        <Message key={message.id} message={message} />
      ))}
      {loading && (
        <article className={styles.reply}>
          <RobotOutlined aria-hidden />
          <div>
            {isLive ? <ReplyBody content={liveAnswer} reasoning={liveReasoning} isStreaming /> : <Dots />}
          </div>
        </article>
      )}
    </div>
  )
}

function Message({ message }: { readonly message: SermonChatMessage }) {
  const { isCopied, copy } = useCopied()
  if (message.role === 'user') {
    return (
      <article className={styles.question}>
        <MarkdownText text={message.content} />
      </article>
    )
  }
  return (
    <article className={styles.reply}>
      <RobotOutlined aria-hidden />
      <div>
        <ReplyBody content={message.content} reasoning={message.reasoning} />
        <IconButton
          className={styles.copy}
          label={isCopied ? '已复制' : '复制'}
          icon={isCopied ? <CheckOutlined aria-hidden /> : <CopyOutlined aria-hidden />}
          onClick={() => copy(getCopyableMessageContent(message))}
        />
      </div>
    </article>
  )
}
