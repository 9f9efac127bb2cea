/*
 * Parts a reply into thinking and answer, builds the text to copy from those parts, and splits a
 * passage field into single references. These are functions on strings without shared state:
 * parsing begins anew from the whole text, so it serves a half-written reply as well as a finished
 * one.
 */
import type { SermonChatMessage } from './conversation'

export interface ParsedAssistantContent {
  readonly thinking: string
  readonly answer: string
  readonly hasThinking: boolean
  readonly isThinking: boolean
}

/**
 * When several kinds occur, this order decides which one parts the text, not their place in it.
 */
const KNOWN_TAGS = ['think', 'thinking', 'reasoning', 'reasoning_content'] as const
const ANY_KNOWN_TAG = new RegExp(`</?(?:${KNOWN_TAGS.join('|')})>`, 'gi')

export const stripKnownThinkingTags = (text: string) => text.replace(ANY_KNOWN_TAG, '').trim()

/** Parts the model's reasoning from its answer, also while they are still being written. */
export function parseAssistantContent(content: string, reasoning?: string): ParsedAssistantContent {
  // Blank reasoning counts as none, and the marks in the content are searched instead.
  if (reasoning?.trim()) {
    // Marks leave the content but the words between them stay: "<think>旧</think>答" becomes "旧答".
    const [thinking, answer] = [reasoning, content].map(stripKnownThinkingTags)
    return { thinking, answer, hasThinking: true, isThinking: false }
  }
  const tag = KNOWN_TAGS.find((name) => content.includes(`<${name}>`))
  if (!tag) return { thinking: '', answer: content, hasThinking: false, isThinking: false }

  const [opening, closing] = [`<${tag}>`, `</${tag}>`]
  const start = content.indexOf(opening)
  const before = content.slice(0, start).trim()
  const rest = content.slice(start + opening.length)
  const end = rest.indexOf(closing)
  if (end < 0) {
    return { thinking: stripKnownThinkingTags(rest), answer: before, hasThinking: true, isThinking: true }
  }
  // For "前<think>想</think>后" rest is "想</think>后" and end is 1, which leaves "后"; a blank line
  // then joins it to "前".
  const after = rest.slice(end + closing.length).trim()
  return {
    thinking: stripKnownThinkingTags(rest.slice(0, end)),
    answer: stripKnownThinkingTags([before, after].filter(Boolean).join('\n\n')),
    hasThinking: true,
    isThinking: false,
  }
}

/** What the copy button of a message hands over. */
export function getCopyableMessageContent({ role, content, reasoning }: SermonChatMessage): string {
  if (role === 'user') return content
  const { thinking, answer, hasThinking } = parseAssistantContent(content, reasoning)
  if (!hasThinking) return answer
  return answer ? `【思考过程】\n${thinking}\n\n【正式回答】\n${answer}` : thinking
}

export const splitScriptureReferences = (scripture: string | undefined): string[] =>
  (scripture ?? '')
    .split(/[;；\r\n]+/)
    .map((reference) => reference.trim())
    .filter(Boolean)
