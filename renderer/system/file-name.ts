/** The last part of a path, whichever system wrote it. */
export function fileNameOf(path: string): string {
  return path.split(/[\\/]/).at(-1) || path
}

/** The file's name without its one ending of that kind: how the operator knows it. */
export function titleFromPath(path: string, ending: RegExp): string {
  return fileNameOf(path).replace(ending, '')
}
