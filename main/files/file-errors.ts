import { statfs } from 'node:fs/promises'
import { KnownFailure, type SentenceCode, say } from '../../bridge/say'

const EXPLANATIONS = {
  ENOSPC: 'disk-full',
  EDQUOT: 'disk-full',
  EACCES: 'no-permission',
  EPERM: 'no-permission',
  EROFS: 'disk-read-only',
  EBUSY: 'file-in-use',
  ENOENT: 'file-gone',
  ENOTDIR: 'file-gone',
  ELOOP: 'file-gone',
  // A stick or a drive of the network that went while it was in use.
  ENODEV: 'file-gone',
  ENXIO: 'file-gone',
  ESTALE: 'file-gone',
  EHOSTDOWN: 'file-gone',
  EIO: 'disk-fault',
  // What Windows says that Node has no name for: mostly a drive that doesn't answer.
  UNKNOWN: 'disk-fault',
  ENAMETOOLONG: 'name-too-long',
  EISDIR: 'is-a-folder',
  EMFILE: 'too-many-open-files',
  ENFILE: 'too-many-open-files',
  // Memory sticks are often formatted so that no file can be larger than 4 GB.
  EFBIG: 'file-too-large-for-disk',
} as const satisfies Readonly<Record<string, SentenceCode>>

const isExplained = (code: string): code is keyof typeof EXPLANATIONS => Object.hasOwn(EXPLANATIONS, code)

/** A page needs some megabytes while it is drawn. */
const LITTLE_ROOM = 32 * 1024 * 1024

/** Programs that run out of room say that the file they read is damaged. */
export async function explainFullDisk(error: unknown, folders: readonly string[]): Promise<unknown> {
  const disks = await Promise.all(folders.map((folder) => statfs(folder).catch(() => undefined)))
  const isFull = disks.some((disk) => disk && disk.bavail * disk.bsize < LITTLE_ROOM)
  return isFull ? new KnownFailure(say('disk-full'), { cause: error }) : error
}

/** Says in the operator's words what the system says in its own; other errors stay as they are. */
export function explainFileError(error: unknown): Error {
  const { code = '', message, path } = error as NodeJS.ErrnoException
  // Where the system names a file, there was something wrong with it.
  const known = isExplained(code) ? code : path && /^E[A-Z\d]+$/.test(code) && 'EIO'
  if (known) {
    return new KnownFailure(say('with-code', { reason: say(EXPLANATIONS[known]), code }), { cause: error })
  }
  return error instanceof Error ? error : new Error(message || String(error))
}
