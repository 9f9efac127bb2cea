/**
 * Holds the fixed instruction for judging a background picture, with a sample answer written into
 * it by JSON.stringify, so the form shown is valid JSON. The field names are those that
 * parseAIResponse looks up: one renamed only here would come back unread and be replaced by its
 * standard. The number of text colours matters too, since validateTextColors drops a list of
 * another length than the default one.
 */
const EXAMPLE = {
  nameZh: '简短的中文名称',
  nameEn: 'Short English name',
  keywordsZh: ['关键词1', '关键词2', '关键词3', '关键词4', '关键词5', '关键词6'],
  keywordsEn: ['keyword1', 'keyword2', 'keyword3', 'keyword4', 'keyword5', 'keyword6'],
  textColors: [
    { hex: '#FFFFFF', label: 'Heading', chineseLabel: '标题' },
    { hex: '#F0F0F0', label: 'Body', chineseLabel: '正文' },
    { hex: '#FFD700', label: 'Accent', chineseLabel: '强调' },
    { hex: '#A0A0A0', label: 'Subtle Accent', chineseLabel: '微妙强调' },
  ],
  overlayConfig: {
    recommended: true,
    color: '#000000',
    opacity: 0.3,
    brightnessAdjust: -10,
    reasoning: '为什么需要或不需要遮罩',
  },
  contentArea: {
    safeZone: { top: '15%', right: '10%', bottom: '15%', left: '10%' },
    recommendedPlacement: '文字放在哪里最好',
    reasoning: '为什么',
  },
  overallScore: 8,
  usageNotes: '适合什么场合，使用时要注意什么',
}

/** The same for every service: who it is, what to answer, and by which measure. */
export const ANALYZE_PROMPT = `你是一位视觉设计助手，负责分析教会投影用的背景图片，为编排聚会流程的同工提供设计建议。

请仔细观察图片，并且只回答一个 JSON 对象，不要附加任何其他文字。格式如下：

${JSON.stringify(EXAMPLE, null, 2)}

overallScore 是 1 到 10 的整数：
- 10：完美的投影背景，对比适中，安全区宽大
- 7 到 9：良好，稍作调整即可使用
- 4 到 6：一般，需要遮罩等较大的调整
- 1 到 3：不太适合作为投影背景

规则：
1. 文字颜色与图片之间要有足够的对比度。
2. 安全区要避开图片中的重要元素。
3. 遮罩建议要符合图片的明暗分布。
4. 关键词要涵盖主题、情绪、节期和用途。`
