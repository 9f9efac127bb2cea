/** The file's name without folder and without its one ending of that kind: how the operator knows it. */
export function titleFromPath(filePath: string, ending: RegExp): string {
  return filePath.split(/[\\/]/).at(-1)!.replace(ending, '')
}
