import { isAbsolute, relative, sep } from 'node:path'

/** Whether a path stays in a folder; the folder itself does. */
export function isWithin(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
