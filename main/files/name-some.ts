const MAX_NAMED = 3

/** The first files by their names, for a notice that has room for one line. */
export function nameSome(paths: readonly string[]): string {
  const names = paths.slice(0, MAX_NAMED).map((path) => path.split(/[\\/]/).at(-1))
  return names.join('、') + (paths.length > MAX_NAMED ? ` 等${paths.length}个` : '')
}
