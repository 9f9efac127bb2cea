import { Converter } from 'opencc-js'
import type { BibleText } from '../../main/library/bible-writer'
import { listBooks } from './plain-text'

/**
 * Where the dictionary takes a word of the Bible for another one: what it writes, and what the Bible has. Most letters
 * have one meaning there, so that only its exceptions are named.
 */
const corrections: readonly (readonly [wrong: RegExp, right: string])[] = [
  // dry, the stem of a plant or lamp, to be able; else to concern or to offend
  [/[干幹](?=[旱地渴燥瘪瘦枯草餅糧裂淨])|(?<=[便刻就河水都曬枯烤吹擦擰風])[干幹](?=了|$|，|。|；)/g, '乾'],
  [/[干幹](?=涸|葡萄|竭)|(?<=面上|必|乳|你)干(?=了|；|。|，)/g, '乾'],
  [/(?<![才能樹枝座])幹/g, '干'],
  [/干(?=與杯|，與杯|也死)/g, '幹'],
  [/(?<=亞|尼|母)乾(?=[的和，]|$)/g, '干'],
  // flour
  [/麪(?=前|皮)/g, '面'],
  [/面(?=酵)|(?<=斗|酵的|的新|細|團)面/g, '麪'],
  // hair
  [/(?<!頭)髮(?=怒|戰|長|明|動|出|昏|旺|顫|芽|仁|錯)|(?<=本土生|華|骨頭|裏頭)髮/g, '發'],
  // inside; else a mile, a neighbourhood or a name
  [/(?<=[海神主徒河湖手心洞井城房營])里(?![達亞])|(?<=家鄉)里/g, '裏'],
  // corn; else a valley
  [/(?<=踹|五|打|收|炒|場上的|場的|稼中的|烘的)谷(?!中)|谷(?=實|既熟|子|粒|場|種)/g, '穀'],
  // to give up; else a house
  [/(?<![鄰房旅我寒茅米約示])舍(?=的|命|了|己|去|棄|身|不得)/g, '捨'],
  // only; else one of a kind
  [/隻(?=在今生)/g, '只'],
  [/(?<!云)云(?!云)/g, '雲'],
  [/几(?=個)/g, '幾'],
  [/(?<=幾)只(?=羊|船)/g, '隻'],
  // water washes, an army rushes
  [/衝(?![入突鋒擊破過進])/g, '沖'],
  [/沖(?=上前|下平原)/g, '衝'],
  // it is done; else to watch
  [/瞭(?!望)/g, '了'],
  // and; else together
  [/(?<![一歸])併/g, '並'],
  // what is inside an animal; else dirty
  [/(?<!骯)髒(?!物)/g, '臟'],
  [/發(?=綹)/g, '髮'],
  [/(?<=何)鹹/g, '咸'],
  [/摺(?=斷)/g, '折'],
  [/紮(?=了我)/g, '扎'],
  [/吊(?=掃羅)/g, '弔'],
  [/綵(?=衣)/g, '彩'],
  [/(?<=實)系/g, '係'],
  [/系(?=在|下去)|(?<=要)系/g, '繫'],
  // to allow; else exact
  [/(?<![比瞅定標水])準(?!備)/g, '准'],
  [/准(?=備|繩|知|是|有|定)|(?<=對|大小爲|看)准/g, '準'],
  // a measure and its vessel; else to fight
  [/鬥(?=底下|[麪米])|(?<=[一二三十升]|升、)鬥/g, '斗'],
  [/(?<=鬍)須/g, '鬚'],
  [/(?<=撒)佈/g, '布'],
  [/制(?=造)/g, '製'],
  [/游(?=行)/g, '遊'],
  [/捲(?=上)/g, '卷'],
  [/卷(?=[着著]|起來，交)/g, '捲'],
  [/覆(?=歸)/g, '復'],
  [/侖/g, '崙'],
  [/(?<=金)鍊/g, '鏈'],
  [/鍊/g, '煉'],
  [/錶/g, '表'],
  [/齣/g, '出'],
  [/儘/g, '盡'],
  [/迴/g, '回'],
  [/盃/g, '杯'],
  [/昇/g, '升'],
  [/矇/g, '蒙'],
  [/剋/g, '克'],
  [/睏/g, '困'],
  [/纔/g, '才'],
  [/絃/g, '弦'],
  [/傢俱/g, '家具'],
  [/姦(?!淫)/g, '奸'],
  [/奸(?=淫)/g, '姦'],
]

/** What the dictionary writes, often an old form, and what stands in its place in today's Bibles. */
const PRINTED_FORMS = new Map(
  (
    '爲為 衆眾 喫吃 啓啟 羣群 牀床 麪麵 祕秘 脣唇 樑梁 峯峰 踊踴 僞偽 竈灶 癡痴 ' +
    '噁惡 唸念 闇暗 揹背 捱挨 蔘參 閤合 嶽岳 颳刮 涌湧 濛蒙 闢辟 于於 价價'
  )
    .split(' ')
    .map(([old, form]) => [old, form]),
)
const OLD_FORM = new RegExp(`[${[...PRINTED_FORMS.keys()].join('')}]`, 'g')

/** The same version in Traditional characters. */
export function toTraditionalVersion({ verses }: BibleText, name: string, englishName: string): BibleText {
  const convert = Converter({ from: 'cn', to: 't' })
  const correct = (text: string) =>
    corrections
      .reduce((corrected, [wrong, right]) => corrected.replace(wrong, right), text)
      .replace(OLD_FORM, (letter) => PRINTED_FORMS.get(letter) ?? letter)
  return {
    info: { chineseName: name, englishName, language: 'zh-Hant' },
    books: listBooks('zh-Hant', verses),
    verses: verses.map((verse) => ({ ...verse, text: correct(convert(verse.text)) })),
  }
}
