import type { SermonTemplate } from '../../manuscript/manuscript'
import { today } from './preaching-types'

/** What a new sermon can begin with, in the order of the chooser's cards. */
export const SERMON_TEMPLATES: readonly SermonTemplate[] = [
  {
    id: 'blank',
    name: '空白讲章',
    description: '从一张白纸开始，自由地书写',
    icon: '📝',
    meta: { author: '', date: today },
    body: '# 讲章正文\n\n从这里开始写下你的信息...\n\n输入 / 可以快速插入标题、经文和要点。\n',
  },
]
