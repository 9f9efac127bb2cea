import { createWriteStream, mkdirSync, rmSync } from 'node:fs'
import { rm, stat, truncate } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { FileStore } from '@tus/file-store'
import type { KvStore } from '@tus/server'
import type { Response } from 'express'
import type { PlatformDatabase } from '../database'
import { diskFull, isDiskFull } from '../http'
import { syncFile, syncFolder } from './on-disk'
import { type ByteStore, UPLOAD_LIFETIME_MS } from './store'

export const uploadsSchema = `
  DROP TABLE IF EXISTS resumable_uploads;
  CREATE TABLE IF NOT EXISTS uploads (id TEXT PRIMARY KEY, upload TEXT NOT NULL);
`

/** Enough at a time that the disk isn't asked for every packet. */
const BATCH_BYTES = 1024 * 1024

/** Keeps files in a folder of the services. Each has a name of ours, so nothing from outside gets into a path. */
export class FolderStore extends FileStore implements ByteStore {
  constructor(
    folder: string,
    private readonly database: PlatformDatabase,
  ) {
    const directory = join(folder, 'storage', 'objects')
    mkdirSync(directory, { recursive: true })
    // Unfinished uploads of an older version, which nobody can go on with.
    rmSync(join(folder, 'storage', 'unfinished'), { recursive: true, force: true })
    super({
      directory,
      configstore: uploadRecords(database),
      expirationPeriodInMilliseconds: UPLOAD_LIFETIME_MS,
    })
  }

  /** What has come before a broken connection stays in the file. */
  override async write(incoming: Readable, id: string, offset: number): Promise<number> {
    const path = join(this.directory, id)
    const file = createWriteStream(path, { flags: 'r+', start: offset, highWaterMark: BATCH_BYTES })
    try {
      await pipeline(incoming, file)
    } catch (error) {
      if (!isDiskFull(error)) throw error
      // A piece that doesn't fit makes room again, or nothing else could be saved either.
      await truncate(path, offset)
      throw diskFull()
    }
    return offset + file.bytesWritten
  }

  send(id: string, response: Response): Promise<void> {
    return new Promise((resolve, reject) => {
      // The folder may lie below one whose name begins with a dot: only what comes behind the root is judged.
      const options = { root: this.directory, cacheControl: false, lastModified: false }
      response.sendFile(id, options, (error) => (error && !response.headersSent ? reject(error) : resolve()))
    })
  }

  async keep(id: string): Promise<void> {
    try {
      await syncFile(join(this.directory, id))
      await syncFolder(this.directory)
    } catch (error) {
      // The system reports lost bytes only once: a second try would take them for written.
      await this.drop(id)
      throw error
    }
  }

  async holds(id: string, size: number): Promise<boolean> {
    const found = await stat(join(this.directory, id)).catch(() => undefined)
    return found?.size === size
  }

  async drop(id: string): Promise<void> {
    await rm(join(this.directory, id), { force: true })
    await this.configstore.delete(id)
  }

  /** Whole files stay, of course; but one that never became an object would lie there for good. */
  override async deleteExpired(): Promise<number> {
    const count = await super.deleteExpired()
    const isObject = this.database.prepare('SELECT 1 FROM objects WHERE file_name = ?')
    for (const id of (await this.configstore.list?.()) ?? []) {
      const { creation_date } = (await this.configstore.get(id)) ?? {}
      if (!creation_date || Date.parse(creation_date) > Date.now() - UPLOAD_LIFETIME_MS) continue
      if (isObject.get(id)) await this.configstore.delete(id)
      else await this.drop(id)
    }
    return count
  }
}

/** What the engine knows of its uploads, so that they go on after a restart. */
function uploadRecords(database: PlatformDatabase): KvStore {
  const find = database.prepare<[string], string>('SELECT upload FROM uploads WHERE id = ?').pluck()
  const write = database.prepare('INSERT OR REPLACE INTO uploads (id, upload) VALUES (?, ?)')
  const remove = database.prepare('DELETE FROM uploads WHERE id = ?')
  const ids = database.prepare<[], string>('SELECT id FROM uploads').pluck()
  return {
    get: async (id) => {
      const found = find.get(id)
      return found === undefined ? undefined : JSON.parse(found)
    },
    set: async (id, upload) => void write.run(id, JSON.stringify(upload)),
    delete: async (id) => void remove.run(id),
    list: async () => ids.all(),
  }
}
