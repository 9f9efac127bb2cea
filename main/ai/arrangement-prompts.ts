/*
 * Writes the two questions that an arrangement puts to the model: what the request means, and
 * which candidates suit each place. Either has a system part with the role and the rules, and a
 * user part that carries the data and ends with the JSON form wanted. The answer to the first goes
 * whole into the second. The field names in both forms are read in arrangement.ts, so the two have
 * to change together.
 */
import type { ArrangementRequest, SongDetail, WorshipTemplate } from '../../bridge/records'

/** What one question to the model consists of. */
export interface Prompt {
  readonly system: string
  readonly user: string
}

/**
 * Replies go through unwrapJson all the same, since models may add a fence in spite of this.
 */
const ONLY_JSON = '请严格输出JSON格式，不要包含任何其他文本。不要使用 markdown 代码块包裹。'
const LONGEST_EXCERPT = 200

/**
 * The run cannot do without search_queries: parseIntent refuses an answer where it is no list.
 */
const INTENT_SKELETON = {
  scripture: "经文引用，如 '罗马书8:28-39'",
  scripture_summary: '用1-2句话概括该经文的核心信息',
  themes: ['主题关键词列表，3-5个'],
  mood_arc: '整场崇拜的情感走向',
  occasion: '崇拜类型',
  style_preference: '风格偏好',
  language_preference: '语言偏好',
  special_requirements: null,
  search_queries: ['为向量检索生成的query文本，2-4条', '每条query从不同角度描述所需诗歌的特征'],
}

/** Song ids are shown without quotes, since they have to come back as numbers. */
const PLAN_SKELETON = `{
  "worship_plan": [
    {
      "slot_id": "环节ID",
      "slot_name": "环节名称",
      "songs": [
        {
          "song_id": 歌曲ID数字,
          "title": "歌曲名称",
          "reason": "50字以内的推荐理由",
          "confidence": 0.9
        }
      ]
    }
  ],
  "overall_narrative": "100字以内，描述整场崇拜歌曲编排的整体叙事逻辑",
  "alternatives": [
    {
      "slot_id": "环节ID",
      "song_id": 歌曲ID数字,
      "title": "备选歌曲名称",
      "reason": "为何作为备选"
    }
  ]
}`

const toJson = (value: unknown) => JSON.stringify(value, null, 2)

/** Asks for what the operator's words mean for the songs, and for questions to the catalogue. */
export function writeIntentPrompt(request: ArrangementRequest, template: WorshipTemplate): Prompt {
  const slots = template.slots.map(
    ({ order, name, songCount, guidance }) => `${order}. ${name} (${songCount}首): ${guidance}`,
  )
  // A preference that was not given leaves its label with nothing behind it.
  return {
    system: [
      '你是Selvane敬拜选歌助手。你的任务是把用户的崇拜准备需求解析为结构化的意图，供后续检索诗歌和选歌使用。',
      ONLY_JSON,
    ].join('\n'),
    user: [
      `用户输入: ${request.inputText}`,
      '',
      `当前崇拜模板: ${template.name}`,
      '模板流程:',
      ...slots,
      '',
      `风格偏好: ${request.stylePreference ?? ''}`,
      `语言偏好: ${request.languagePreference ?? ''}`,
      `节期类型: ${request.occasion ?? ''}`,
      '',
      '请解析用户意图，输出以下JSON:',
      toJson(INTENT_SKELETON),
    ].join('\n'),
  }
}

/** Asks for a song in each place of the service, out of the candidates. */
export function writeChoicePrompt(
  intent: object,
  { slots }: WorshipTemplate,
  candidates: readonly SongDetail[],
  answerIn?: ArrangementRequest['answerIn'],
): Prompt {
  // The answer has to repeat slot_id, for assembleResult finds the songs of a place by it and not
  // by name or order.
  const places = slots.map(({ slotId, name, songCount, guidance }) => ({
    slot_id: slotId,
    name,
    song_count: songCount,
    guidance,
  }))
  return {
    system: [
      '你是Selvane敬拜选歌助手。你的任务是从候选歌曲中为崇拜的每个环节选出最合适的诗歌，并简要说明理由。',
      '',
      '选歌原则:',
      '1. 回应诗歌必须与讲道经文的主题直接相关',
      '2. 整场崇拜的诗歌应构成连贯的情感走向',
      '3. 避免在同一场崇拜中使用旋律或歌词过于相似的诗歌',
      '4. 尽量选择不同的诗歌，不要把同一首诗歌放在多个环节',
      '5. 尊重用户的风格偏好和语言偏好',
      ...(answerIn === 'en' ? ['', '请用英文书写 reason 和 overall_narrative。'] : []),
      '',
      ONLY_JSON,
    ].join('\n'),
    user: [
      `崇拜需求:\n${toJson(intent)}`,
      `崇拜流程模板:\n${toJson(places)}`,
      `候选歌曲列表 (共${candidates.length}首):\n${formatCandidatesExcerpt(candidates)}`,
      `请为每个崇拜环节选择歌曲，输出以下JSON:\n${PLAN_SKELETON}`,
    ].join('\n\n'),
  }
}

/** Numbered, each with the beginning of its words. */
export function formatCandidatesExcerpt(candidates: readonly SongDetail[]): string {
  return candidates
    .map(({ id, title, artistName, lyrics }, index) => {
      // The limit of 2 keeps the first two verses: three verses 一, 二 and 三 become '一 / 二'. The cut
      // comes after the joining, so the separator counts towards the 200.
      const excerpt = lyrics
        .split(/\n\s*\n/, 2)
        .join(' / ')
        .slice(0, LONGEST_EXCERPT)
      // The number in brackets only counts; the id behind it is what has to come back as song_id.
      return `[${index + 1}] ${id} | ${title} | ${artistName || '未知'}\n${excerpt}`
    })
    .join('\n---\n')
}
