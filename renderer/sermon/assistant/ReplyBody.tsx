/*
 * Turns the text of one reply into what is seen on the screen. The text is parted into thinking
 * and answer on each render, so a reply that grows needs no further state; both parts become HTML
 * by the same way, and the thinking is shown only when unfolded. While a reply streams there is
 * one cursor, inside the reasoning block or below everything.
 */
import { useState } from 'react'
import { renderChatMarkdown } from '../../manuscript/markdown-html'
import styles from './ReplyBody.module.css'
import { parseAssistantContent } from './reply'

interface ReplyBodyProps {
  readonly content: string
  readonly reasoning?: string
  readonly isStreaming?: boolean
}

/** A reply of the model: what it thought, folded, and what it answers. */
export function ReplyBody({ content, reasoning, isStreaming = false }: ReplyBodyProps) {
  // isThinking is true just for an opening mark without its closing one. Reasoning handed over
  // apart leaves it false, and the cursor then stands below.
  const { thinking, answer, hasThinking, isThinking } = parseAssistantContent(content, reasoning)
  const cursor = isStreaming && <span className={styles.cursor} />
  return (
    <>
      {hasThinking && <Reasoning text={thinking} isThinking={isThinking} cursor={isThinking && cursor} />}
      {answer && (
        <>
          {hasThinking && <p className={styles.label}>正式回答</p>}
          <MarkdownText text={answer} />
        </>
      )}
      {!isThinking && cursor}
    </>
  )
}

interface ReasoningProps {
  readonly text: string
  readonly isThinking: boolean
  readonly cursor: React.ReactNode
}

/**
 * Empty text, as right after an opening mark, disables the button and shows the dots in its place.
 */
function Reasoning({ text, isThinking, cursor }: ReasoningProps) {
  // Growing text doesn't fold it again, but a newly mounted reply begins folded.
  const [isOpen, setOpen] = useState(false)
  return (
    <section className={styles.reasoning} data-thinking={isThinking}>
      <button type="button" disabled={!text} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <b>{isThinking ? '思考中' : '思考过程'}</b>
        <span>{isThinking ? 'LLM 正在推理' : '默认收起，点击展开'}</span>
        {text && <em>{isOpen ? '收起' : '展开'}</em>}
      </button>
      {!text && <Dots />}
      {text && isOpen && <MarkdownText text={text} />}
      {text && !isOpen && <p>{isThinking ? '模型正在生成推理内容。' : '已捕获推理内容。'}</p>}
      {cursor}
    </section>
  )
}

/** Three dots that pulse: something is coming. */
export function Dots() {
  return (
    <span className={styles.dots} role="status" aria-label="正在等待回复">
      <i />
      <i />
      <i />
    </span>
  )
}

export function MarkdownText({ text }: { readonly text: string }) {
  // React inserts this string without escaping it, so the markup is exactly what
  // renderChatMarkdown returns.
  return <div className={styles.text} dangerouslySetInnerHTML={{ __html: renderChatMarkdown(text) }} />
}
