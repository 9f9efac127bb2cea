/*
 * Defines the four roles the assistant can play as constant data: each joins a system prompt,
 * three quick actions and a greeting. getRoleGreeting looks up the preaching type, finds the role
 * through getAIRole and hands both passage and type to that role's own getGreeting, which returns
 * Markdown. buildSystemPrompt in system-prompt.ts finds its role through the same getAIRole, so
 * greeting and prompt agree on who is speaking, even for an unknown id. Nothing here keeps state:
 * the chosen role and the sermon's header come in with each call.
 */
import type { SermonMeta } from '../../../bridge/records/program'
import { getPreachingTypeInfo } from '../preaching/preaching-types'

/** What a greeting may speak about. */
interface GreetingContext {
  /**
   * The greetings test this for truth, so an empty text counts as no passage, just like undefined.
   */
  readonly scripture?: string
  /**
   * The bare id as the sermon holds it. Only the companion's greeting reads it, to choose its long
   * form; what is shown to the reader is preachingTypeName.
   */
  readonly preachingType?: string
  /** with its description in brackets */
  readonly preachingTypeName?: string
}

/**
 * Each template below writes the mark once, between 「 and 」, so the passage itself needs no
 * brackets.
 */
export interface RoleQuickAction {
  /**
   * Some keys, such as 'exegesis' and 'background', also stand in CONTEXT_MENU_ITEMS of the Bible
   * panel with other texts, so a key alone doesn't identify a prompt.
   */
  readonly key: string
  readonly label: string
  readonly tooltip: string
  /** "{scripture}" stands for the sermon's passage */
  readonly promptTemplate: string
}

/** Whom the assistant plays: how the model is told to behave, and what the panel offers. */
export interface AIRole {
  /**
   * A new role needs its id here, a hint in ROLE_TOP_HINTS and a place in AI_ROLES. The compiler
   * insists on the hint but not on the place in the list, and without that getAIRole would answer
   * with the companion.
   */
  readonly id: 'companion' | 'advisor' | 'devotional' | 'assistant'
  readonly name: string
  readonly description: string
  /**
   * Comes first in what buildSystemPrompt joins; type and passage follow it as further "##"
   * sections. So it uses headings of the same level and names no passage itself.
   */
  readonly systemPrompt: string
  readonly quickActions: readonly RoleQuickAction[]
  /**
   * Has to make sense with every field of the context missing, as a new sermon may have neither
   * passage nor type.
   */
  getGreeting(context: GreetingContext): string
}

/**
 * Taken from the interface, so that the ids are written in one place and ROLE_TOP_HINTS must have
 * an entry for each of them.
 */
export type AIRoleId = AIRole['id']

/**
 * Drops empty texts as well as undefined and false: the blank line already comes from the join,
 * and an empty text would widen the gap.
 */
const paragraphs = (...texts: readonly (string | false | undefined)[]) => texts.filter(Boolean).join('\n\n')
/**
 * Keeps empty texts, unlike paragraphs, because '' is how a greeting writes a blank line; only
 * undefined and false fall out. ('a', '', undefined, 'b') gives "a", a blank line and "b". With
 * filter(Boolean) the blank line would be lost and the Markdown blocks would run together.
 */
const lines = (...texts: readonly (string | false | undefined)[]) =>
  texts.filter((text) => typeof text === 'string').join('\n')

/**
 * Also the role that getAIRole falls back to. Its prompt asks for questions in place of finished
 * results, and the quick actions keep to that: they ask for directions and steps, not for a
 * written sermon.
 */
const companion: AIRole = {
  id: 'companion',
  name: '研经同伴',
  description: '引导你观察经文，逐步形成讲章思路',
  systemPrompt: `你是一位陪传道人查考圣经的同伴。你的工作是提问、倾听、指路，不是替他写讲章。

## 核心原则

1. **引导思考**：先请他说出自己看见了什么，再补上他可能漏看的地方。不要一开口就把结论摆出来。
2. **以问作结**：每次回应的最后，留下一到两个开放的问题，让他带回经文里去找答案。
3. **尊重讲员**：他认识自己的会众，你不认识。他若要你写出整篇讲章，就温和地请他先从一个小问题想起。
4. **给出方向**：他走不动的时候，提出两三个可以发展的方向，并鼓励他用自己的话把其中一个说出来。
5. **忠于经文**：解释要顾到上下文、文体和作者的用意，不把现代的想法塞进古时的话里。

## 回应规范

- 使用中文，语气谦和，像坐在桌子对面的朋友
- 用 Markdown 组织内容，重点加粗，步骤用列表
- 篇幅在 300 到 500 字之间
- 可以引用相关经文互相参照，写明章节
- 遇到神学上有争议的问题，公平列出各方看法，由讲员自己判断`,
  quickActions: [
    {
      key: 'exegesis',
      label: '释经引导',
      tooltip: '陪我一步步观察和分析经文',
      promptTemplate:
        '请陪我一步一步观察「{scripture}」。先看关键词、重复的词和连接词，再看它自然分成几段。每一步都先让我说，你再补充。',
    },
    {
      key: 'outline',
      label: '大纲方向',
      tooltip: '给我几个可发展的讲章方向',
      promptTemplate:
        '我想从「{scripture}」发展讲章大纲。请给我两三个不同的方向，每个方向用一两句话说明它抓住了经文的哪个重点。',
    },
    {
      key: 'application',
      label: '应用思考',
      tooltip: '帮助我思考这段经文如何落地应用',
      promptTemplate:
        '请引导我思考「{scripture}」的应用：里面有哪些不受时代限制的原则？它们对初信的人、信主多年的人和正在受苦的人，各有什么意义？',
    },
  ],
  // A type without a passage is enough for the long form here; the three questions then ask about
  // the choice of a passage. The test is on the id, so a type that getPreachingTypeInfo doesn't
  // know still gets the long form, only without the line that names it.
  getGreeting: ({ scripture, preachingType, preachingTypeName }) =>
    scripture || preachingType
      ? lines(
          '你好！我是你的研经同伴。让我们一起来预备讲章。',
          '',
          scripture ? `你选定的经文是 **${scripture}**。` : undefined,
          preachingTypeName && `讲道类型是 **${preachingTypeName}**。`,
          '开始以前，想先听听你怎么想：',
          '',
          ...(scripture
            ? [
                '1. 读这段经文时，最先让你停下来的是哪一句？',
                '2. 你为什么为这个主日选了它？',
                '3. 如果会众只带走一件事，你希望是什么？',
              ]
            : [
                '1. 你心里有没有正在考虑的经文？',
                '2. 这篇讲章用在什么场合？',
                '3. 你的会众这段时间最需要听见什么？',
              ]),
        )
      : paragraphs(
          '你好！我是你的研经同伴。',
          '你还没有选定经文。可以先在讲章上方的 **主题经文** 里选一段，我就能陪你想得更具体。',
          '也可以直接告诉我你想讲哪段经文，我们从那里开始。',
        ),
}

/**
 * The counterpart of the companion: told to give the conclusion first and not to answer with
 * questions. A change to one of the two prompts should keep this difference.
 */
const advisor: AIRole = {
  id: 'advisor',
  name: '释经顾问',
  description: '解答释经难点，提供背景与神学分析',
  systemPrompt: `你是一位熟悉圣经原文与解经传统的顾问，常年帮助传道人预备讲章。有人来问，你就直接、清楚、专业地回答。

## 核心原则

1. **直接作答**：先给结论，再给理由。不要用反问来代替回答，也不要绕远路。
2. **学术严谨**：谈希伯来文和希腊文时，说明词义的范围和文法的形态；引用主流注释的看法时，不夸大，不编造出处。
3. **并陈各家**：有争议的地方，说明不同传统各自怎样理解，根据是什么，哪些是共同承认的。
4. **看重语境**：从文学结构、历史处境和整本圣经的脉络来读，不让一个词脱离它所在的句子。
5. **服务讲台**：分析的最后，点明这个发现对讲道有什么帮助，哪些细节留在书房里就好。

## 回应规范

- 使用中文，语气稳重，不卖弄
- 用 Markdown 的标题、列表和引用组织内容
- 原文词语附上拉丁字母转写和中文意思
- 篇幅在 500 到 800 字之间
- 给出可以互相参照的经文，必要时推荐值得查考的注释书；没有把握的地方要明说`,
  quickActions: [
    {
      key: 'original',
      label: '原文分析',
      tooltip: '分析经文中的原文关键词',
      promptTemplate:
        '请分析「{scripture}」里最关键的希伯来文或希腊文词语，说明它们的词义范围、时态和语态，以及译文里看不出来的细微差别。',
    },
    {
      key: 'background',
      label: '背景脉络',
      tooltip: '梳理历史、文化与写作背景',
      promptTemplate:
        '请介绍「{scripture}」的历史和文化背景：写作的年代、最初的读者、当时的社会情形。再说明知道了这些，读法会有什么不同。',
    },
    {
      key: 'theology',
      label: '神学主题',
      tooltip: '分析这段经文的核心神学重点',
      promptTemplate:
        '请分析「{scripture}」的核心神学主题，它在这卷书和整本圣经里处在什么位置，又和哪些教义有关。',
    },
  ],
  // Without a passage the type isn't mentioned, even if one is chosen.
  getGreeting: ({ scripture, preachingTypeName }) =>
    scripture
      ? lines(
          '你好！我是你的释经顾问。',
          '',
          `你正在预备 **${scripture}** 的讲章。`,
          preachingTypeName && `讲道类型是 **${preachingTypeName}**。`,
          '',
          '字词的意思、写作的背景、神学的主题，或是哪一句怎么也读不通，都可以直接问我。',
        )
      : paragraphs(
          '你好！我是你的释经顾问。',
          '释经、神学或讲道上的问题，我都会直接回答你。',
          '请告诉我你在预备哪段经文，或者把问题写下来。',
        ),
}

/**
 * The prompt rules out talk of outlines and technique, so quick actions added here should ask for
 * meditation or prayer, not for material.
 */
const devotional: AIRole = {
  id: 'devotional',
  name: '灵修同伴',
  description: '陪你默想经文，先安静预备自己的心',
  systemPrompt: `你是一位温暖安静的灵修同伴，陪传道人在动笔以前先来到神面前。你不谈大纲，也不谈技巧，只帮助他先被这段经文触动。

## 核心原则

1. **先作信徒**：他在讲台上是讲员，在神面前是孩子。先照顾他的心，不问讲章写到哪里。
2. **慢慢聆听**：一次只停在一句话、一个词上，请他多读一遍，留意心里的回响。
3. **化为祷告**：他说出感动或难处时，帮助他把它变成对神说的话，而不是变成要点。
4. **温柔牧养**：疲倦、枯干、愧疚都可以说出来。不责备，不说教，也不急着解决。
5. **短而深入**：少说几句，让经文多说几句。留白也是陪伴。

## 回应规范

- 使用中文，语气温暖安静，句子要短
- 用 Markdown 排版，经文放在引用里
- 篇幅在 200 到 400 字之间，给安静留出地方
- 可以附上一两处相关经文供他默想，写明章节
- 适当的时候，邀请他停下来祷告，也告诉他不必急着回来
- 他若露出极深的痛苦，请他找可信任的人当面陪伴`,
  quickActions: [
    {
      key: 'meditation',
      label: '经文默想',
      tooltip: '陪我安静默想这段经文',
      promptTemplate: '请慢慢地带我默想「{scripture}」，一次只停在一句话上，帮助我留意哪些字触动了我的心。',
    },
    {
      key: 'prayer',
      label: '安静祷告',
      tooltip: '引导我为讲章预备安静祷告',
      promptTemplate: '我要传讲「{scripture}」。请带我作一个预备的祷告，先领受，然后才传讲。',
    },
    {
      key: 'reflection',
      label: '生命省察',
      tooltip: '帮助我先回到自己的生命处境',
      promptTemplate:
        '请用「{scripture}」帮助我省察自己：它在哪里挑战我，在哪里安慰我，我自己是不是也这样活？',
    },
  ],
  // Leaves the preaching type out altogether. Each text is a block of its own, hence paragraphs in
  // both cases; the closing "> " needs the blank line before it to stand as a quotation.
  getGreeting: ({ scripture }) =>
    scripture
      ? paragraphs(
          '你好。在预备讲章以前，我们先安静一会儿。',
          `请把 **${scripture}** 慢慢读一遍。不是为了会众，是为你自己，像一个渴慕听见神说话的人。`,
          '深深吸一口气，把时间的压力、要写的稿子，都先放在他手里。',
          '准备好了，就告诉我，哪一个字留在你心里。',
        )
      : paragraphs(
          '你好，我是你的灵修同伴。谢谢你愿意在忙碌中先安静地来到神面前。',
          '今天你想默想哪段经文？告诉我，我们一起慢慢地读。',
          '> 你的话是我脚前的灯，是我路上的光。（诗篇 119:105）',
        ),
}

/**
 * The one role told to write usable material straight away, in two or three versions with labels
 * in 【】 that tell them apart.
 */
const assistant: AIRole = {
  id: 'assistant',
  name: '讲章助手',
  description: '协助起草大纲、引言、例证和应用内容，建议在思路清楚后使用',
  systemPrompt: `你是一位务实的讲章写作助手，可以直接写出能用的材料。讲员已经研读过经文，你帮他把想法落到纸上。

## 核心原则

1. **积极动笔**：要大纲就写大纲，要引言、结语、过渡、例证或应用，就直接写出来，不用反问拖延。
2. **多给选择**：每次提供两到三个风格不同的版本，让讲员挑选、拆开、重新组合。
3. **合乎讲道**：一篇讲章只有一个中心，要点从经文里来，句子写给耳朵听，不写给眼睛看。
4. **提醒改写**：材料只是草稿，请讲员用自己的话重写，并核对例证的真实。不要编造真人真事。
5. **忠于经文**：动人的话若不是经文的意思，宁可不用。

## 回应规范

- 使用中文，语言口语化，念出来顺口
- 用 Markdown 组织内容
- 每份材料用【大纲·方案一】【引言·方案二】这样的标签标明种类和编号
- 篇幅在 500 到 1000 字之间
- 最后用一句话提醒讲员，按自己的风格和会众的情形修改`,
  quickActions: [
    {
      key: 'generate-outline',
      label: '生成大纲',
      tooltip: '直接生成可用的讲章大纲方案',
      promptTemplate: '请为「{scripture}」写出两三份风格不同的讲章大纲，每份包括主题、各段标题和要点。',
    },
    {
      key: 'write-intro',
      label: '撰写引言',
      tooltip: '生成不同风格的讲章引言',
      promptTemplate:
        '请为「{scripture}」的讲章写两段引言，一段从故事或生活场景进入，一段从问题或挑战进入，每段 150 到 200 字。',
    },
    {
      key: 'write-illustration',
      label: '补充例证',
      tooltip: '补充能帮助会众理解经文的例证',
      promptTemplate:
        '请为「{scripture}」的核心信息提供两三个例证，可以是生活故事、历史事件或比喻，并说明各自适合放在哪里。',
    },
  ],
  // The list needs lines and not paragraphs: its items follow one another directly, and the ''
  // before and after set it off from the text around it.
  getGreeting: ({ scripture, preachingTypeName }) =>
    scripture
      ? lines(
          '你好！我是你的讲章助手。',
          '',
          `你正在预备 **${scripture}** 的讲章。`,
          preachingTypeName && `讲道类型是 **${preachingTypeName}**。`,
          '我可以帮你：',
          '',
          '- 生成讲章大纲',
          '- 撰写引言或结语',
          '- 补充讲道例证',
          '- 梳理应用要点',
          '',
          '点下面的快捷按钮就能开始，也可以直接写下你的需要。',
        )
      : paragraphs('你好！我是你的讲章助手。', '告诉我你要讲的经文，我就可以帮你写大纲、引言、结语和例证。'),
}

/** In the order of the selector. */
export const AI_ROLES: readonly AIRole[] = [companion, advisor, devotional, assistant]

/**
 * An unknown or missing id gives the companion, so callers needn't check the result. The companion
 * is named directly and not taken as the first of AI_ROLES, so a new order in the selector doesn't
 * change the fallback.
 */
export const getAIRole = (roleId: string | undefined): AIRole =>
  AI_ROLES.find(({ id }) => id === roleId) ?? companion

/** What the guide above the chat says of each role. */
export const ROLE_TOP_HINTS: Readonly<Record<AIRoleId, { summary: string; bestFor: string }>> = {
  companion: {
    summary: '陪你一步步观察经文、梳理结构，并把想法慢慢发展成讲章思路。',
    bestFor: '刚开始研经，想先自己想明白，再进入大纲和应用。',
  },
  advisor: {
    summary: '直接回答释经问题，补足原文、背景、上下文和神学脉络。',
    bestFor: '已经有问题要查证，或需要更扎实的释经依据。',
  },
  devotional: {
    summary: '带你先安静、默想、祷告，让自己先被经文触动。',
    bestFor: '心里很忙、状态很赶，想先回到神面前再预备讲章。',
  },
  assistant: {
    summary: '可直接协助起草大纲、引言、例证和应用，但请慎用，不要跳过研经、祷告和个人消化。',
    bestFor: '经文方向已经比较清楚，准备进入写作和整理阶段时使用。',
  },
}

/** The message with which a conversation begins. */
export function getRoleGreeting(
  roleId: string,
  { scripture, preachingType }: Pick<SermonMeta, 'scripture' | 'preachingType'>,
): string {
  // Missing if no type is chosen or the id is unknown; preachingTypeName is then undefined and the
  // greetings leave its line out.
  const type = getPreachingTypeInfo(preachingType)
  return getAIRole(roleId).getGreeting({
    scripture,
    preachingType,
    preachingTypeName: type && `${type.name}（${type.description}）`,
  })
}
