import { toPlainWords } from '../../../bridge/plain-words'
import type { SermonTemplate } from '../../program/sermon-text/manuscript'
import { outlines } from '../../program/sermon-text/template-outlines'
import type { PreachingTypeInfo } from './preaching-type'
import { getPreachingTypeInfo } from './preaching-types'

const descriptions: Readonly<Record<string, string>> = {
  expository: '从反复诵读到逐节讲解，一步一步把经文讲得透彻',
  topical: '一个问题，三处经文，带着会众一步步走到回答里',
  textual: '一两节经文，几个关键词，让人人都能背着回家',
  narrative: '跟着人物走进当时的场景，在转折的地方遇见神',
  doctrinal: '从旧约讲到新约，把一项要道说得又清楚又亲切',
  evangelistic: '为第一次来的朋友，把好消息从头到尾说个明白',
  'life-situation': '先听见人的难处，再听见神的话，然后迈出一步',
  lectionary: '把几段经课和今天的节期，连成一次完整的敬拜',
  dialogical: '预备好经文和问题，带着大家围坐一圈一起查考',
}

const NUMERALS = '一二三四五六七'

const blank: SermonTemplate = {
  id: 'blank',
  name: '空白讲章',
  description: '一张白纸，按自己的思路来写',
  icon: '📝',
  meta: { author: '' },
  body: outlines.blank,
}

/** In the order of the chooser's cards. */
export const SERMON_TEMPLATES: readonly SermonTemplate[] = [
  ...Object.entries(descriptions).map(([type, description]) =>
    templateFor(getPreachingTypeInfo(type)!, description),
  ),
  blank,
]

/** Whether nobody has written a word yet, though the text may have begun with a template. */
export function isUnwritten(body: string, preachingType: string | undefined): boolean {
  const template = SERMON_TEMPLATES.find((candidate) => candidate.preachingType === preachingType)?.body ?? ''
  // The editor writes it with other blanks and marks. What is much longer needs no close look.
  const isSame = () => body.length < 2 * template.length && toPlainWords(body) === toPlainWords(template)
  return !/\S/.test(body) || isSame()
}

function templateFor(info: PreachingTypeInfo, description: string): SermonTemplate {
  const { type, name, icon, tags, recommended } = info
  return {
    id: type,
    name,
    description,
    icon,
    preachingType: type,
    tags,
    ...(recommended && { recommended }),
    meta: { author: '', scripture: '', preachingType: type },
    body: `${preparation(info)}\n---\n\n${outlines[type]}`,
  }
}

/** The steps of the type with their lines to fill in, as the first part of the manuscript. */
function preparation({ type, sections }: PreachingTypeInfo): string {
  const steps = sections.map(({ title, guide, content, placeholder }, index) => {
    const linesToFillIn = placeholder
      .split('\n')
      .filter(Boolean)
      .map((line) => `> ${line.replace(/^ {2}/, '\u3000')}`)
    return [
      `## 步骤${NUMERALS[index]}：${title.replace('：', '——')}`,
      `*${guide}*`,
      content,
      linesToFillIn.join('\n'),
    ].join('\n\n')
  })
  return `# ${type === 'dialogical' ? '谈道预备' : '讲章预备'}\n\n${steps.join('\n\n')}\n`
}
