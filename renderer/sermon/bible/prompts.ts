import type { SelectedPassage } from './verse-selection'

interface PassageQuestion {
  readonly key: string
  readonly label: string
  /** what the assistant is asked to do; without it, it only gets the passage */
  readonly instruction?: string
}

/** What the assistant can be asked about a passage, in the order of the menu. */
export const CONTEXT_MENU_ITEMS: readonly PassageQuestion[] = [
  { key: 'exegesis', label: '解经分析', instruction: '请分析以下经文的关键词、结构和核心信息：' },
  {
    key: 'original',
    label: '原文研究',
    instruction: '请分析以下经文的原文关键词（希伯来文/希腊文），包括词义、时态和细微含义：',
  },
  {
    key: 'background',
    label: '历史背景',
    instruction: '请介绍以下经文的历史文化背景，以及这些背景如何帮助理解经文：',
  },
  {
    key: 'crossref',
    label: '交叉经文',
    instruction: '请列出与以下经文相关的交叉引用经文，并说明它们之间的联系：',
  },
  {
    key: 'application',
    label: '应用思考',
    instruction: '请帮助我思考以下经文的实际应用，对今天的信徒有什么意义：',
  },
  { key: 'send', label: '发送给 AI' },
]

export function buildPrompt(
  { instruction }: PassageQuestion,
  { reference, verseText }: SelectedPassage,
): string {
  if (!instruction) return `${reference}\n${verseText}`
  return `${instruction}\n\n> **${reference}**\n> ${verseText}`
}
