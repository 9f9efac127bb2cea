/*
 * Builds three orders of service once, when the module loads, and hands them out as a list or
 * singly by id. The rows are positional tuples, which `makeTemplate` turns into full records. Both
 * getters give out the same shared objects, so a change made by one caller would show up for the
 * others.
 */
import type { WorshipTemplate } from '../../bridge/records'

/**
 * Neighbouring strings are told apart by position alone: two of them swapped still compile.
 */
type Slot = readonly [
  slotId: string,
  name: string,
  englishName: string,
  songCount: number,
  guidance: string,
  moods: string,
]

/**
 * `order` is the row's position counted from 1, so moving a row renumbers its neighbours. '敬畏 庄严'
 * becomes two mood hints; the filter drops empty pieces, such as a doubled space would leave.
 */
const makeTemplate = (
  id: string,
  name: string,
  englishName: string,
  description: string,
  slots: readonly Slot[],
): WorshipTemplate => ({
  id,
  name,
  englishName,
  description,
  slots: slots.map(([slotId, slotName, englishSlotName, songCount, guidance, moods], index) => ({
    slotId,
    name: slotName,
    englishName: englishSlotName,
    songCount,
    order: index + 1,
    guidance,
    moodHint: moods.split(' ').filter(Boolean),
  })),
})

/**
 * The total in each description is typed by hand and has to match the slots: 1 + 2 + 1 + 1 + 1 = 6
 * in the first. Ids such as `response` recur, so a slot is identified only together with its
 * template.
 */
const BUILTIN_WORSHIP_TEMPLATES: readonly WorshipTemplate[] = [
  makeTemplate(
    'traditional_worship',
    '传统礼拜',
    'Traditional service',
    '宣召 → 赞美 → 认罪 → 回应 → 差遣，共6首诗歌',
    [
      [
        'call_to_worship',
        '宣召/序乐',
        'Call to worship / prelude',
        1,
        '庄严、以神的属性为中心的诗歌，帮助会众从世俗进入敬拜',
        '敬畏 庄严',
      ],
      ['praise', '赞美', 'Praise', 2, '积极向上、歌颂神作为的诗歌，带动会众进入敬拜氛围', '喜乐 赞美 感恩'],
      [
        'confession',
        '认罪/静默',
        'Confession / silence',
        1,
        '安静反思、认罪悔改的诗歌，配合祷告时段',
        '悔改 谦卑',
      ],
      ['response', '回应诗歌', 'Song of response', 1, '与讲道经文主题直接呼应，帮助会众回应信息', ''],
      [
        'sending',
        '差遣/祝福',
        'Sending / blessing',
        1,
        '充满盼望和使命感，带动会众带着信心走入生活',
        '盼望 刚强 使命',
      ],
    ],
  ),
  makeTemplate(
    'contemporary_worship',
    '现代敬拜',
    'Contemporary worship',
    '开场 → 深度敬拜 → 回应 → 差遣，共6首诗歌',
    [
      ['opening', '开场敬拜', 'Opening worship', 2, '活泼、带动气氛的敬拜歌曲', '喜乐 赞美'],
      ['deep_worship', '深度敬拜', 'Deep worship', 2, '进入内室、亲近神的诗歌', '敬畏 平安 仰望'],
      ['response', '回应', 'Response', 1, '与信息呼应的诗歌', ''],
      ['sending', '差遣', 'Sending', 1, '带着使命走出去', '盼望 使命'],
    ],
  ),
  makeTemplate(
    'blended_worship',
    '混合崇拜',
    'Blended service',
    '融合传统与现代，宣召 → 赞美 → 回应 → 圣餐 → 差遣，共6首诗歌',
    [
      ['call_to_worship', '宣召', 'Call to worship', 1, '传统诗歌开场', '敬畏 庄严'],
      ['praise', '赞美', 'Praise', 2, '可混合传统与现代风格', '喜乐 赞美'],
      ['response', '回应诗歌', 'Song of response', 1, '与讲道经文呼应', ''],
      ['communion', '圣餐/领诗', 'Communion / led song', 1, '安静默想或圣餐诗歌', '安慰 平安'],
      ['sending', '差遣/祝福', 'Sending / blessing', 1, '盼望与使命', '盼望 使命'],
    ],
  ),
]

export const getWorshipTemplates = () => BUILTIN_WORSHIP_TEMPLATES

/**
 * Undefined for an id that no template has.
 */
export const getWorshipTemplate = (id: string) =>
  BUILTIN_WORSHIP_TEMPLATES.find((template) => template.id === id)
