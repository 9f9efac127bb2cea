import { type Filling, say } from '../../bridge/say'

const MAX_NAMED = 3

/** The first files by their names, for a notice that has room for one line. */
export function nameSome(paths: readonly string[]): Filling {
  const names = paths.slice(0, MAX_NAMED).map((path) => path.split(/[\\/]/).at(-1) ?? '')
  return paths.length > MAX_NAMED ? say('some-files', { names, count: paths.length }) : names
}
