import type { SermonMeta } from '../../../bridge/records/program'
import { readSermon } from '../../program/sermon-text/preparation'
import { getPreachingTypeInfo } from '../preaching/preaching-types'
import { getAIRole } from './roles'

const SHORTEST_MANUSCRIPT = 100
const LONGEST_EXCERPT = 800

/** How the model is told to behave, and what it has to know of the sermon's header. */
export function buildSystemPrompt(
  roleId: string,
  { scripture, preachingType }: Pick<SermonMeta, 'scripture' | 'preachingType'>,
  oldPassage?: string,
): string {
  const parts = [getAIRole(roleId).systemPrompt]
  const type = getPreachingTypeInfo(preachingType)
  if (type) {
    parts.push(
      `\n## 讲道类型\n\n讲员选择的讲道类型是 **${type.name}**，请按照这种讲道方式的特点来帮助他。`,
      '\n## 预备步骤参考\n\n这种讲道建议按以下步骤预备，可以用来判断讲员走到了哪里：',
      ...type.sections.map(({ title, guide }, index) => `${index + 1}. **${title}**：${guide}`),
    )
  }
  if (scripture) {
    parts.push(`\n## 当前经文\n\n讲员选定的经文是 **${scripture}**，请围绕这段经文来帮助他。`)
  }
  if (oldPassage) {
    parts.push(
      `\n## 上方的经文\n\n讲章上方写着 **${oldPassage}**，但正文后来换了，它可能还是上一篇的经文。先从草稿看这篇讲的是哪一段；看不出来就问讲员，不要当作已经选定。`,
    )
  }
  return parts.join('\n')
}

/** The beginning of the sermon, once there is enough of it to be worth a look. What stands before it is private. */
export function describeManuscript(body: string): string {
  const sermon = readSermon(body)
  if (sermon.trim().length <= SHORTEST_MANUSCRIPT) return ''
  const excerpt =
    sermon.length > LONGEST_EXCERPT ? `${sermon.slice(0, LONGEST_EXCERPT)}\n...(更多内容)` : sermon
  return `\n\n## 当前讲章草稿概要\n\n\`\`\`\n${excerpt}\n\`\`\`\n\n以上是讲员正在撰写的讲章，你可以参考它，给出更贴切的引导。`
}
