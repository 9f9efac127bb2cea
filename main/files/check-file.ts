import { stat } from 'node:fs/promises'

/** Fails for what is no file: reading from a pipe or a device may never end. */
export async function checkIsFile(path: string): Promise<void> {
  if (!(await stat(path)).isFile()) throw new Error('这不是一个文件')
}
