export interface SlashItem {
  readonly id: string
  readonly label: string
  readonly description: string
  readonly icon: string
  readonly keywords: readonly string[]
}

const item = (
  id: string,
  label: string,
  description: string,
  icon: string,
  ...keywords: string[]
): SlashItem => ({ id, label, description, icon, keywords })

/** What "/" offers, in this order. */
export const SLASH_ITEMS: readonly SlashItem[] = [
  item('heading1', '一级标题', '讲章大段落标题', 'H1', '标题', 'h1', 'heading'),
  item('heading2', '二级标题', '讲章子段落标题', 'H2', '标题', 'h2', 'heading'),
  item('heading3', '三级标题', '小标题', 'H3', '标题', 'h3', 'heading'),
  item('heading4', '四级标题', '细分小标题', 'H4', '标题', 'h4', 'heading'),
  item('bulletList', '要点列表', '讲道要点，支持投影渐显', '•', '列表', 'list', '要点', 'points'),
  item('orderedList', '编号列表', '有序列表', '1.', '编号', 'ordered', '列表'),
  item('blockquote', '经文/引用', '插入经文引用或名言', '❝', '引用', 'quote', '经文', 'verse', '名言'),
  item('table', '表格', '插入表格，用于对比归纳', '⊞', '表格', 'table', '对比', '归纳', 'biaoge'),
  item('bible', '搜索圣经', '打开圣经面板搜索插入经文', '📖', '圣经', 'bible', '经文', '搜索'),
  item('image', '插入图片', '添加图片到讲章', '🖼', '图片', 'image', '照片'),
  item('horizontalRule', '分隔线', '添加分隔线', '—', '分隔', 'hr', 'divider'),
]

export function findSlashItems(query: string): readonly SlashItem[] {
  const wanted = query.toLowerCase()
  return SLASH_ITEMS.filter(({ label, description, keywords }) =>
    [label, description, ...keywords].some((text) => text.toLowerCase().includes(wanted)),
  )
}

/**
 * The command that somebody means who just types on and presses Enter, as a place among those found; -1 for none. In the
 * midst of a line only its whole name means nothing else.
 */
export function findMeantItem(items: readonly SlashItem[], query: string, isAlone: boolean): number {
  const wanted = query.toLowerCase()
  return items.findIndex(({ label, keywords }) =>
    [label, ...keywords].some((name) =>
      isAlone ? name.toLowerCase().startsWith(wanted) : name.toLowerCase() === wanted,
    ),
  )
}
