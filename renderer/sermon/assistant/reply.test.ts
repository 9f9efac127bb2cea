/*
 * Checks on plain strings how a reply is parted, what is copied of it and how passages are split.
 * Each row of the table gives content and separate reasoning, then the thinking, answer and
 * isThinking expected of them.
 */
import { expect, test } from 'vitest'
import { getCopyableMessageContent, parseAssistantContent, splitScriptureReferences } from './reply'

// Case matters for finding a mark but not for removing it: "<THINK>" alone stays in the answer,
// yet goes once "<thinking>" was found.
test.each([
  ['no marks', '答', undefined, '', '答', false],
  ['marks still open', '先 <think>想', undefined, '想', '先', true],
  ['text on both sides', '前<think>想</think>后', undefined, '想', '前\n\n后', false],
  ['reasoning apart wins over marks', '<think>旧</think>答', '新', '新', '旧答', false],
  ['capitals are no marks', '<THINK>想</THINK>答', undefined, '', '<THINK>想</THINK>答', false],
  ['any mark goes once one is known', '<thinking>想<THINK></thinking>答', undefined, '想', '答', false],
])('%s', (_name, content, reasoning, thinking, answer, isThinking) => {
  expect(parseAssistantContent(content, reasoning)).toMatchObject({ thinking, answer, isThinking })
})

test('a copied reply tells thoughts and answer apart', () => {
  const message = { id: '1', role: 'assistant', timestamp: 0 } as const
  expect(getCopyableMessageContent({ ...message, content: '答', reasoning: '想' })).toBe(
    '【思考过程】\n想\n\n【正式回答】\n答',
  )
  expect(getCopyableMessageContent({ ...message, content: '答' })).toBe('答')
})

test('passages are parted at semicolons and line ends', () => {
  // "；;" and the line end with its semicolon each count as one separator.
  expect(splitScriptureReferences(' 诗 1；;约 3:16\n; 罗 8 ')).toEqual(['诗 1', '约 3:16', '罗 8'])
})
