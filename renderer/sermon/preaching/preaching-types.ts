/*
 * Gathers the ways of preaching, each written in a module of its own, into one ordered list and
 * finds an entry by its key. The order matters beyond display, because the tests expect the sermon
 * templates in the same one. A new way of preaching can be looked up only once it stands in the
 * list. The ten steps are kept apart from the entries, and the guide adds them for the expository
 * type alone.
 */
import type { PreachingTypeInfo } from './preaching-type'
import { dialogical } from './types/dialogical'
import { doctrinal } from './types/doctrinal'
import { evangelistic } from './types/evangelistic'
import { expository } from './types/expository'
import { lectionary } from './types/lectionary'
import { lifeSituation } from './types/life-situation'
import { narrative } from './types/narrative'
import { textual } from './types/textual'
import { topical } from './types/topical'

/** In the order of the menu. */
export const PREACHING_TYPE_INFO: readonly PreachingTypeInfo[] = [
  expository,
  topical,
  textual,
  narrative,
  doctrinal,
  evangelistic,
  lifeSituation,
  lectionary,
  dialogical,
]

/**
 * Compares exactly, capitals included: "Expository" finds nothing where "expository" does. Null,
 * undefined and unknown keys give undefined, so callers have to check before they read.
 */
export const getPreachingTypeInfo = (type: string | undefined | null) =>
  PREACHING_TYPE_INFO.find((info) => info.type === type)

/** The road of an expository sermon, as it was written down for this program. */
export const TEN_STEP_EXPOSITION = {
  steps: [
    {
      name: '读经文',
      nameEn: 'Repeated Reading',
      desc: '反复出声地读，直到不看圣经也能把这段话讲给人听。',
    },
    {
      name: '确定段落界线',
      nameEn: 'Pericope',
      desc: '找出意思从哪里起、到哪里止，章节的编号不一定可靠。',
    },
    {
      name: '找出上下文',
      nameEn: 'Context',
      desc: '读前后各一章，写下这段话接着什么说，又引出什么。',
    },
    {
      name: '观察结构',
      nameEn: 'Structure',
      desc: '留意重复、对比和转折的地方，画出这段经文的骨架。',
    },
    {
      name: '找出关键词',
      nameEn: 'Key Words',
      desc: '圈出拿掉以后整段就站不住的词，逐个查明它的意思。',
    },
    {
      name: '解释难句',
      nameEn: 'Interpret Difficulties',
      desc: '先用清楚的经文照亮难懂的，再请教几位可靠的解经家。',
    },
    {
      name: '找出中心思想',
      nameEn: 'Big Idea',
      desc: '用一句完整的话说出作者在讲什么，他对这件事说了什么。',
    },
    {
      name: '连接福音',
      nameEn: 'Gospel Connection',
      desc: '看这段话怎样指向基督，免得应用只剩下「你要更努力」。',
    },
    {
      name: '思考应用',
      nameEn: 'Application',
      desc: '想着会众里几张真实的脸，写出他们这星期可以怎样回应。',
    },
    {
      name: '形成讲章结构',
      nameEn: 'Sermon Outline',
      desc: '照经文的次序排列要点，让每一点都为中心思想出力。',
    },
  ],
  summary: '观察 → 解释 → 中心思想 → 福音 → 应用 → 讲章',
} as const
