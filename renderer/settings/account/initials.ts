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

/** One letter, or two for a name of several words. */
export function getInitials(displayName?: string | null, email?: string | null): string {
  const words = nameOf(displayName, email).trim().split(/\s+/)
  const letters = words.length > 1 ? [words[0], words[words.length - 1]] : words
  return letters
    .map(([first = '']) => first)
    .join('')
    .toUpperCase()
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
