import { statfs } from 'node:fs/promises'

const GONE = '找不到文件或文件夹，磁盘可能已移除'

const EXPLANATIONS: Readonly<Record<string, string>> = {
  ENOSPC: '磁盘空间不足',
  EDQUOT: '磁盘空间不足',
  EACCES: '没有访问权限',
  EPERM: '没有访问权限',
  EROFS: '磁盘或文件夹是只读的',
  EBUSY: '文件正被其他程序使用',
  ENOENT: GONE,
  ENOTDIR: GONE,
  ELOOP: GONE,
  // A stick or a drive of the network that went while it was in use.
  ENODEV: GONE,
  ENXIO: GONE,
  ESTALE: GONE,
  EHOSTDOWN: GONE,
  EIO: '磁盘读写出错',
  // What Windows says that Node has no name for: mostly a drive that doesn't answer.
  UNKNOWN: '磁盘读写出错',
  ENAMETOOLONG: '文件名太长',
  // Memory sticks are often formatted so that no file can be larger than 4 GB.
  EFBIG: '文件超过此磁盘允许的大小',
}

/** A page needs some megabytes while it is drawn. */
const LITTLE_ROOM = 32 * 1024 * 1024

/** Programs that run out of room say that the file they read is damaged. */
export async function explainFullDisk(error: unknown, folders: readonly string[]): Promise<unknown> {
  const disks = await Promise.all(folders.map((folder) => statfs(folder).catch(() => undefined)))
  const isFull = disks.some((disk) => disk && disk.bavail * disk.bsize < LITTLE_ROOM)
  return isFull ? new Error(EXPLANATIONS.ENOSPC, { cause: error }) : error
}

/** Says in the operator's words what the system says in its own; other errors stay as they are. */
export function explainFileError(error: unknown): Error {
  const { code = '', message } = error as NodeJS.ErrnoException
  const explanation = EXPLANATIONS[code]
  if (explanation) return new Error(`${explanation} (${code})`, { cause: error })
  return error instanceof Error ? error : new Error(message || String(error))
}
