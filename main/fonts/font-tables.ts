/*
 * Holds the fixed tables of font families and the rules that work on names alone. The tables are
 * built once, when the module loads, with each family unavailable; font-service fills in the real
 * state on copies. The addresses made here are the ones that web-fonts downloads from, so a family
 * outside GOOGLE_FONTS can't be fetched.
 */
import { joinAddress } from '../../bridge/join-address'
import type { FontInfo } from '../../bridge/records'

type Category = FontInfo['category']
/**
 * The mark is left out because it comes from the stored favourites and is added only when a list
 * is handed out.
 */
export type ListedFont = Omit<FontInfo, 'isFavorite'>

/** Families that a church is likely to have, with the names its volunteers know them by. */
const CHINESE_FAMILIES = {
  'Microsoft YaHei': '微软雅黑',
  SimHei: '黑体',
  SimSun: '宋体',
  KaiTi: '楷体',
  FangSong: '仿宋',
  STXihei: '华文细黑',
  STKaiti: '华文楷体',
  STSong: '华文宋体',
  STFangsong: '华文仿宋',
  STXingkai: '华文行楷',
  STXinwei: '华文新魏',
  STZhongsong: '华文中宋',
  STCaiyun: '华文彩云',
  STHupo: '华文琥珀',
  STLiti: '华文隶书',
  FZShuTi: '方正舒体',
  FZYaoti: '方正姚体',
  LiSu: '隶书',
  YouYuan: '幼圆',
  DengXian: '等线',
  'PingFang SC': '苹方',
  'Noto Sans SC': '思源黑体',
  'Noto Serif SC': '思源宋体',
  'Source Han Sans SC': '思源黑体 SC',
  'Source Han Serif SC': '思源宋体 SC',
}

/**
 * These names serve as family and label alike. Their order is the order in the list, behind the
 * Chinese families.
 */
const WESTERN_FAMILIES = [
  'Arial',
  'Times New Roman',
  'Georgia',
  'Verdana',
  'Trebuchet MS',
  'Tahoma',
  'Calibri',
  'Segoe UI',
  'Consolas',
  'Impact',
  'Courier New',
  'Comic Sans MS',
  'Garamond',
  'Palatino Linotype',
  'Century Gothic',
  'Candara',
  'Franklin Gothic Medium',
]

/**
 * Nothing is known about this computer yet, so each family starts as unavailable until
 * getSystemFonts compares it with the installed ones.
 */
const builtin = (family: string, label: string, category: Category): ListedFont => ({
  family,
  label,
  source: 'builtin',
  category,
  available: false,
})

export const BUILTIN_FONTS: readonly ListedFont[] = [
  ...Object.entries(CHINESE_FAMILIES).map(([family, label]) => builtin(family, label, 'chinese')),
  ...WESTERN_FAMILIES.map((family) => builtin(family, family, 'english')),
]

/**
 * An empty variable counts as unset and leads to the default address too. It is read once, so a
 * later change of the environment has no effect.
 */
const webFontService = process.env.WEB_FONTS_URL || 'https://fonts.googleapis.com'

function web(family: string, label: string, category: Category, weights = ''): ListedFont {
  // "Noto Sans SC" with "400;700" gives "family=Noto+Sans+SC:wght@400;700&display=swap". Without
  // weights the middle part is left out, as for "Lobster": "family=Lobster&display=swap".
  const query = `family=${family.replaceAll(' ', '+')}${weights && `:wght@${weights}`}&display=swap`
  const googleUrl = joinAddress(webFontService, `css2?${query}`)
  return { family, label, source: 'google', category, available: false, googleUrl }
}

/**
 * Both weights are asked for in one request, so a single stylesheet describes them. Families
 * listed without this are requested with no weights named.
 */
const REGULAR_AND_BOLD = '400;700'

/** Families that can be fetched once and then used without a network. */
export const GOOGLE_FONTS: readonly ListedFont[] = [
  web('Noto Sans SC', '思源黑体 (Google)', 'chinese', REGULAR_AND_BOLD),
  web('Noto Serif SC', '思源宋体 (Google)', 'chinese', REGULAR_AND_BOLD),
  web('Ma Shan Zheng', '马善政楷体', 'chinese'),
  web('ZCOOL XiaoWei', '站酷小薇', 'chinese'),
  web('ZCOOL QingKe HuangYou', '站酷庆科黄油体', 'chinese'),
  web('ZCOOL KuaiLe', '站酷快乐体', 'chinese'),
  web('Liu Jian Mao Cao', '刘建毛草', 'chinese'),
  web('Zhi Mang Xing', '志莽行书', 'chinese'),
  web('Long Cang', '龙藏体', 'chinese'),
  web('Roboto', 'Roboto', 'english', REGULAR_AND_BOLD),
  web('Open Sans', 'Open Sans', 'english', REGULAR_AND_BOLD),
  web('Lato', 'Lato', 'english', REGULAR_AND_BOLD),
  web('Montserrat', 'Montserrat', 'english', REGULAR_AND_BOLD),
  web('Playfair Display', 'Playfair Display', 'english', REGULAR_AND_BOLD),
  web('Merriweather', 'Merriweather', 'english', REGULAR_AND_BOLD),
  web('Raleway', 'Raleway', 'english', REGULAR_AND_BOLD),
  web('Oswald', 'Oswald', 'english', REGULAR_AND_BOLD),
  web('Lobster', 'Lobster', 'english'),
  web('Pacifico', 'Pacifico', 'english'),
  web('Dancing Script', 'Dancing Script', 'english', REGULAR_AND_BOLD),
  web('Cinzel', 'Cinzel', 'english', REGULAR_AND_BOLD),
  web('Great Vibes', 'Great Vibes', 'english'),
]

/** The names that these families carry in their own language. */
export const SYSTEM_FONT_CHINESE_ALIASES: Readonly<Record<string, string>> = {
  'Microsoft YaHei UI': '微软雅黑 UI',
  'Microsoft YaHei UI Light': '微软雅黑 UI Light',
  'Microsoft JhengHei': '微軟正黑體',
  'Microsoft JhengHei UI': '微軟正黑體 UI',
  'Microsoft JhengHei UI Light': '微軟正黑體 UI Light',
  NSimSun: '新宋体',
  PMingLiU: '新細明體',
  MingLiU: '細明體',
  'DFKai-SB': '標楷體',
  'MingLiU-ExtB': '細明體-ExtB',
  'PMingLiU-ExtB': '新細明體-ExtB',
  MingLiU_HKSCS: '細明體_HKSCS',
  'MingLiU_HKSCS-ExtB': '細明體_HKSCS-ExtB',
}

/** Whether people have this family without having done anything for it, though perhaps on another system only. */
export const isOfSomeSystem = (family: string): boolean =>
  family.includes(',') ||
  GENERIC_FAMILIES.has(family) ||
  Object.hasOwn(SYSTEM_FONT_CHINESE_ALIASES, family) ||
  BUILTIN_FONTS.some((font) => font.family === family)

/**
 * isOfSomeSystem stands above this constant but reads it only when called, so it must not be
 * called while this module is still loading. The names are compared exactly, with their case.
 */
const GENERIC_FAMILIES = new Set(['', 'inherit', 'sans-serif', 'serif', 'monospace', 'cursive', 'system-ui'])

/** Parts of the names of Chinese families, in the spelling that their makers use. */
const CHINESE_KEYWORDS = [
  'YaHei',
  'SimHei',
  'SimSun',
  'KaiTi',
  'FangSong',
  'Song',
  'Hei',
  'Kai',
  'Ming',
  'STX',
  'STK',
  'STS',
  'STF',
  'STZ',
  'STC',
  'STH',
  'STL',
  'FZ',
  'DengXian',
  'PingFang',
  'Noto',
  'Source Han',
  'ZCOOL',
  'Long Cang',
  'YouYuan',
  'LiSu',
  'Ma Shan',
  'Liu Jian',
  'Zhi Mang',
]

/** Whether a family is offered for Chinese or for English text, as far as its name tells. */
export function detectCategory(name: string): Category {
  // One Chinese character is enough, and so is one keyword anywhere in the name. Case counts:
  // "NSimSun" contains "SimSun" and is Chinese, while "simsun" matches nothing and counts as
  // English. Short keywords reach far, so a new one such as "Hei" also takes in each family that
  // merely contains it.
  const isChinese = /[\u4e00-\u9fff]/.test(name) || CHINESE_KEYWORDS.some((keyword) => name.includes(keyword))
  return isChinese ? 'chinese' : 'english'
}
