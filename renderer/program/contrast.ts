type Channels = readonly [red: number, green: number, blue: number]

/** "#rrggbb", or "rgb(…)" as browsers write it. */
const read = (colour: string) =>
  (colour.startsWith('#')
    ? [1, 3, 5].map((start) => Number.parseInt(colour.slice(start, start + 2), 16))
    : (colour.match(/[\d.]+/g) ?? []).slice(0, 3).map(Number)) as unknown as Channels

const write = (channels: readonly number[]) =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`

function luminance(colour: Channels): number {
  const [red, green, blue] = colour.map((channel) => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** How well one "#rrggbb" colour can be told from another, from 1 to 21. */
export function contrast(one: string, other: string): number {
  const [dark, light] = [luminance(read(one)), luminance(read(other))].sort((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

/** Black or white, whichever can be read better on the colour. */
export const inkOn = (colour: string) =>
  contrast(colour, '#ffffff') > contrast(colour, '#000000') ? '#ffffff' : '#000000'

/** What text needs, and a little more, since the planes that it stands on are often tinted. */
const ENOUGH = 4.9

/** The colour, lighter or darker just as far as it takes to read text that has the one on the other. */
export function makeReadable(colour: string, beside: string): string {
  const ink = inkOn(beside)
  const [start, end] = [read(colour), read(ink)[0]]
  for (let step = 0; step < 20; step++) {
    const mixed = write(start.map((channel) => channel + ((end - channel) * step) / 20))
    if (contrast(mixed, beside) >= ENOUGH) return mixed
  }
  return ink
}
