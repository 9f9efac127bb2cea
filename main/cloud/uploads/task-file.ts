import { readFile } from 'node:fs/promises'
import { safeStorage } from '../../../shell'
import { inTurn, writeBeside } from '../../files/replace-safely'
import type { UploadTask } from './task'

/** Marks credentials that only this user's secret store can read. */
const PROTECTED = 'protected:'

/** Keeps the queue's tasks on the disk. */
export class TaskFile {
  #waiting: Promise<void> | undefined

  constructor(readonly path: string) {}

  /** Without the file, or with a damaged one, there are no tasks. */
  async read(): Promise<readonly UploadTask[]> {
    let stored: unknown
    try {
      stored = JSON.parse(await readFile(this.path, 'utf8'))
    } catch {
      return []
    }
    if (!Array.isArray(stored)) return []
    return Promise.all(stored.filter((task) => typeof task?.taskId === 'string').map(reveal))
  }

  /**
   * Writes what `tasks` gives at the moment when the writing begins. Callers who come while a write waits for its turn
   * share it: progress is reported often.
   */
  write(tasks: () => Iterable<UploadTask>): Promise<void> {
    this.#waiting ??= Promise.resolve().then(() =>
      inTurn(this.path, async () => {
        this.#waiting = undefined
        const list = await Promise.all([...tasks()].map(protect))
        await writeBeside(this.path, (file) => file.writeFile(JSON.stringify(list, null, 2)))
      }),
    )
    return this.#waiting
  }
}

async function protect({ signedUrl, token, ...task }: UploadTask): Promise<object> {
  // Without a secret store they last as long as the program runs.
  if (!signedUrl || !(await safeStorage.isEncryptionAvailable())) return task
  const encrypt = async (text: string) =>
    PROTECTED + (await safeStorage.encryptString(text)).toString('base64')
  return { ...task, signedUrl: await encrypt(signedUrl), token: await encrypt(token) }
}

async function reveal(stored: UploadTask): Promise<UploadTask> {
  const decrypt = async (text: string | undefined) => {
    if (!text?.startsWith(PROTECTED)) return text ?? ''
    return safeStorage.decryptString(Buffer.from(text.slice(PROTECTED.length), 'base64')).catch(() => '')
  }
  const [signedUrl, token] = await Promise.all([decrypt(stored.signedUrl), decrypt(stored.token)])
  return { ...stored, signedUrl, token, debug: stored.debug ?? [] }
}
