import { type Filling, say } from '../../bridge/say'

const MAX_NAMED = 3
/** Letters of one name. No file of a disk has many more, but a damaged programme may name anything. */
const LONGEST_NAME = 100

/** The first files by their names, for a notice that has room for one line. */
export function nameSome(paths: readonly string[]): Filling {
  const names = paths.slice(0, MAX_NAMED).map((path) => shorten(path.split(/[\\/]/).at(-1) ?? ''))
  return paths.length > MAX_NAMED ? say('some-files', { names, count: paths.length }) : names
}

function shorten(name: string): string {
  const letters = [...name.slice(0, 2 * LONGEST_NAME + 2)]
  return letters.length > LONGEST_NAME ? `${letters.slice(0, LONGEST_NAME).join('')}…` : name
}
