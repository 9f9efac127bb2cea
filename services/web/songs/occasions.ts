import { toPlainWords } from '../../../bridge/plain-words'

/** What people call the days and services for which songs are chosen, one a line, in Chinese and English. */
const OCCASIONS = `
  葬礼, 丧礼, 追思, 追思礼拜, 安息礼拜, 告别礼拜 | funeral, burial, memorial, memorial service
  圣餐, 主餐, 擘饼, 圣餐礼拜, 圣餐主日 | Lord's Supper, communion, holy communion, eucharist
  棕枝主日, 棕枝节 | Palm Sunday
  受难日, 受难节 | Good Friday
  复活节, 复活主日 | Easter, Easter Sunday
  圣诞节, 圣诞 | Christmas
  将临期, 待降节 | Advent
  升天节, 升天日 | Ascension, Ascension Day
  五旬节, 圣灵降临节 | Pentecost
  洗礼, 受洗, 浸礼 | baptism
  婚礼, 结婚 | wedding, marriage
  感恩节 | Thanksgiving
  新年, 元旦 | New Year`

const LANGUAGES = OCCASIONS.split('\n').map((line) =>
  line.split('|').map((names) => names.split(',').map(toPlainWords).filter(Boolean)),
)

/**
 * Songs name their occasions by one word, and are looked for by another. `words` are a song's own, as they are compared.
 * Answers with the other names in the language of that word, and with those in the other language.
 */
export function findOtherNames(words: readonly string[]): { alike: string[]; abroad: string[] } {
  const alike: string[] = []
  const abroad: string[] = []
  for (const languages of LANGUAGES) {
    const own = languages.filter((names) => names.some((name) => words.includes(name)))
    if (own.length === 0) continue
    alike.push(...own.flat())
    abroad.push(...languages.flat())
  }
  return { alike, abroad }
}
