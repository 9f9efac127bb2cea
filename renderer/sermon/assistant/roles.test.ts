/*
 * Holds the role texts and the prompts built from them to a fixed shape, mostly by counting and
 * matching instead of comparing whole texts. Each role in AI_ROLES passes through the same checks,
 * so an added one is covered too. The other tests vary the sermon's data, where a missing or
 * unknown value changes what is said.
 */
import { expect, test } from 'vitest'
import { AI_ROLES, getAIRole, getRoleGreeting } from './roles'
import { buildSystemPrompt, describeManuscript } from './system-prompt'

test.each(AI_ROLES.map((role) => [role.name, role] as const))('%s has a whole prompt', (_name, role) => {
  const { systemPrompt, quickActions } = role
  const principles = systemPrompt.match(/^\d\. \*\*.{4,6}\*\*：/gm)
  // Searches only below the heading, so list lines above it aren't counted.
  const rules = systemPrompt.split('## 回应规范')[1].match(/^- /gm)
  expect(principles).toHaveLength(5)
  expect(rules!.length === 5 || rules!.length === 6).toBe(true)
  // Allows lengths from 390 to 449.
  expect(`${systemPrompt.length}`).toMatch(/^(39\d|4[0-4]\d)$/)
  // Splitting gives one piece more than there are placeholders, so each of the three templates
  // must hold "{scripture}" exactly once.
  expect(quickActions.map(({ promptTemplate }) => promptTemplate.split('{scripture}').length)).toEqual([
    2, 2, 2,
  ])
})

test('a greeting speaks of what is known', () => {
  expect(getAIRole('nobody').id).toBe('companion')
  expect(getRoleGreeting('companion', {})).toContain('**主题经文**')
  const typeOnly = getRoleGreeting('companion', { scripture: '', preachingType: 'expository' })
  expect(typeOnly).toMatch(/^你好！我是你的研经同伴。让我们一起来预备讲章。\n\n讲道类型是 \*\*释经讲道（/)
  expect(getRoleGreeting('advisor', { scripture: '诗篇 23', preachingType: 'unknown' })).not.toContain(
    '讲道类型',
  )
  expect(getRoleGreeting('assistant', { scripture: '诗篇 23' })).toContain(
    '你正在预备 **诗篇 23** 的讲章。\n我可以',
  )
  // This role's greeting doesn't mention the preaching type, even a known one.
  expect(getRoleGreeting('devotional', { scripture: '诗篇 23', preachingType: 'textual' })).toBe(
    getRoleGreeting('devotional', { scripture: '诗篇 23' }),
  )
})

test('the model learns type, steps and passage, each under its heading', () => {
  const prompt = buildSystemPrompt('advisor', { scripture: '约翰福音 3:16', preachingType: 'textual' })
  expect(prompt.match(/\n\n## .*/g)).toEqual(
    ['核心原则', '回应规范', '讲道类型', '预备步骤参考', '当前经文'].map((heading) => `\n\n## ${heading}`),
  )
  // The dot doesn't cross a line end, so step 4 must be the last before the passage.
  expect(prompt).toMatch(/\n4\. \*\*撰写讲章内容\*\*：.*\n\n## 当前经文/)
  // The capital makes the type unknown, and without a passage nothing is added.
  expect(buildSystemPrompt('advisor', { preachingType: 'Textual' })).toBe(getAIRole('advisor').systemPrompt)
})

test.each([
  [100, false, false],
  [101, true, false],
  [800, true, false],
  [801, true, true],
])('of a manuscript of %i characters an excerpt is sent: %s, cut: %s', (length, isSent, isCut) => {
  const text = describeManuscript('道'.repeat(length))
  expect(text !== '').toBe(isSent)
  expect(text.includes('\n...(更多内容)\n')).toBe(isCut)
})

test('what the preacher noted before the sermon is sent to nobody', () => {
  // The heading stays with the sermon and lifts its hundred characters over the limit.
  const text = describeManuscript(`# 讲章预备\n\n> 张弟兄\n\n---\n\n# 讲章正文\n\n${'道'.repeat(100)}`)
  expect(text).toContain('# 讲章正文\n\n道')
  expect(text).not.toMatch(/预备|张弟兄/)
})
