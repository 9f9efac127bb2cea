/** What stands in for a family of one system on the others. */
const RELATIVES: Readonly<Record<string, readonly string[]>> = {
  KaiTi: ['Kaiti SC', 'STKaiti', 'AR PL UKai CN'],
  SimSun: ['Songti SC', 'STSong', 'Noto Serif SC', 'Noto Serif CJK SC'],
  FangSong: ['STFangsong', 'Songti SC', 'Noto Serif SC', 'Noto Serif CJK SC'],
  SimHei: ['Heiti SC'],
}

/** The program's own font comes first: it has every weight and is the same on each computer. */
const EVERYWHERE = ['Noto Sans SC Variable', 'PingFang SC', 'Noto Sans CJK SC']

/**
 * A style names one family, which this computer may not have: "Microsoft YaHei" exists on Windows only. Whoever
 * draws or measures slide text uses this list, so that lines break at the same place everywhere.
 */
export function fontFamilyList(family: string | undefined): string {
  const name = family?.trim()
  const relatives = name && Object.hasOwn(RELATIVES, name) ? RELATIVES[name] : []
  const first = name ? [quote(name), ...relatives.map(quote), ...readList(name)] : []
  return [...first, ...EVERYWHERE.map(quote), 'sans-serif'].join(', ')
}

const GENERAL_FAMILIES = ['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui']

/** Of a list. The browser asks the system for each of them, at each letter that it doesn't find before. */
const MOST_FAMILIES = 10

/** Programmes may hold a whole list in place of a name, and an imported font may have a comma in its own. */
function readList(name: string): string[] {
  if (!name.includes(',')) return []
  const names = name.split(',').map((part) => part.trim().replace(/^(['"])(.*)\1$/, '$2'))
  const given = names.filter(Boolean)
  // It says what the letters should look like where none of the others is there.
  const general = given.slice(MOST_FAMILIES).find((part) => GENERAL_FAMILIES.includes(part))
  const kept = [...given.slice(0, MOST_FAMILIES), ...(general ? [general] : [])]
  return kept.map((part) => (GENERAL_FAMILIES.includes(part) ? part : quote(part)))
}

function quote(family: string): string {
  return `"${family.replace(/\p{Cc}/gu, ' ').replace(/["\\]/g, '\\$&')}"`
}
