/*
 * Keeps tus uploads in one JSON file, an object from storage key to upload. Nothing is held in
 * memory: lookups parse the file anew, while adding and removing hand #change a function from the
 * old entries to the new ones, and the whole object is written back.
 */
import { randomInt } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { PreviousUpload, UrlStorage } from 'tus-js-client'
import { inTurn, writeBeside } from '../../files/replace-safely'

type Entries = Record<string, Omit<PreviousUpload, 'urlStorageKey'>>

const prefixOf = (fingerprint: string) => `tus::${fingerprint}::`

/** Where on the server unfinished uploads lie, so that they go on after a restart. */
export class JsonFileUrlStorage implements UrlStorage {
  constructor(private readonly filePath: string) {}

  async findAllUploads(): Promise<PreviousUpload[]> {
    // The key goes last, so that it wins over a urlStorageKey stored within the upload.
    return Object.entries(await this.#read()).map(([urlStorageKey, upload]) => ({ ...upload, urlStorageKey }))
  }

  async findUploadsByFingerprint(fingerprint: string): Promise<PreviousUpload[]> {
    const uploads = await this.findAllUploads()
    return uploads.filter(({ urlStorageKey }) => urlStorageKey.startsWith(prefixOf(fingerprint)))
  }

  removeUpload(urlStorageKey: string): Promise<void> {
    return this.#change(({ [urlStorageKey]: _removed, ...others }) => others)
  }

  async addUpload(fingerprint: string, upload: PreviousUpload): Promise<string> {
    // The random tail, 0 to 10 ** 12, lets one fingerprint have several uploads side by side.
    const urlStorageKey = prefixOf(fingerprint) + randomInt(10 ** 12 + 1)
    await this.#change((entries) => ({ ...entries, [urlStorageKey]: upload }))
    return urlStorageKey
  }

  async #read(): Promise<Entries> {
    try {
      const stored = JSON.parse(await readFile(this.filePath, 'utf8'))
      return typeof stored === 'object' && stored !== null ? stored : {}
    } catch {
      return {}
    }
  }

  #change(change: (entries: Entries) => Entries): Promise<void> {
    return inTurn(this.filePath, async () => {
      // Read inside the turn: entries read earlier could lack an upload added meanwhile, and
      // writing them back would drop it.
      const entries = change(await this.#read())
      await writeBeside(this.filePath, (file) => file.writeFile(JSON.stringify(entries, null, 2)))
    })
  }
}
