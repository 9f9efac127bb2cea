export const COLORS = [
  '#1677ff',
  '#52c41a',
  '#fa8c16',
  '#eb2f96',
  '#722ed1',
  '#13c2c2',
  '#faad14',
  '#f5222d',
] as const

/** What stands for a person without a picture. */
export const nameOf = (displayName?: string | null, email?: string | null) => displayName || email || '?'

/** One letter, the same wherever the person shows. */
export function getInitial(displayName?: string | null, email?: string | null): string {
  const [first = ''] = nameOf(displayName, email).trim()
  return first.toUpperCase()
}

/**
 * The same colour for a name wherever it shows. The shift works on 32 bits, the sum isn't cut to them: whoever does
 * that gives people other colours than they have everywhere else.
 */
export function nameToColor(name: string): string {
  let sum = 0
  for (let index = 0; index < name.length; index += 1) {
    sum = name.charCodeAt(index) + ((sum << 5) - sum)
  }
  return COLORS[Math.abs(sum) % COLORS.length]
}
