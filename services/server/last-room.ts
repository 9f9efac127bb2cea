import { randomBytes } from 'node:crypto'
import { rmSync, statfsSync, statSync, truncateSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import type { RequestHandler } from 'express'
import type { PlatformDatabase } from '../database'
import { diskFull } from '../http'

const MIB = 1024 ** 2
const MOST_KEPT = 128 * MIB
/** What a large deletion takes. */
const PIECE = 8 * MIB
/** What a sign-in, a deletion or a confirmation brings at most. */
const FEW_BYTES = 16 * 1024

/**
 * The last room on the disk belongs to those who bring nothing: also a sign-in and a deletion have to be written down.
 * Others fill the disk, too, and ask nobody. A file holds half of that room against them until it is needed.
 */
export class LastRoom {
  private readonly file: string
  private isHolding = false

  /** Made before the database is opened, which needs some room, too. */
  constructor(private readonly folder: string) {
    this.file = join(folder, 'last-room')
    this.makeRoom()
  }

  /** Refuses what doesn't leave that room to the others. */
  gate(database: PlatformDatabase): RequestHandler {
    const pageSize = database.pragma('page_size', { simple: true }) as number
    // What was deleted leaves its room inside of the database.
    const emptyPages = () => (database.pragma('freelist_count', { simple: true }) as number) * pageSize
    this.look()
    return ({ method, headers }, _response, next) => {
      if (method === 'GET' || method === 'HEAD') return next()
      const sizes = [headers['content-length'], headers['upload-length']].map((size) => Number(size) || 0)
      const size = Math.max(...sizes)
      const bringsMuch = size > FEW_BYTES || headers['transfer-encoding'] !== undefined
      if (!bringsMuch) {
        this.makeRoom()
        return next()
      }
      const { free, kept } = this.look()
      const isFile = !headers['content-type']?.startsWith('application/json')
      if (free + (isFile ? 0 : emptyPages()) < kept + size) throw diskFull()
      next()
    }
  }

  private measure() {
    const { bavail, blocks, bsize } = statfsSync(this.folder)
    const free = bavail * bsize
    const kept = Math.min(MOST_KEPT, (blocks * bsize) / 10)
    const held = statSync(this.file, { throwIfNoEntry: false })?.size ?? 0
    return { free, kept, held }
  }

  /** Sees how much is free, and holds its part when there is plenty. */
  private look() {
    const room = this.measure()
    if (room.held < room.kept / 2 && room.free > 3 * room.kept) void this.hold(room.kept / 2)
    return room
  }

  /**
   * Gives back some of what is held when there is next to nothing else. Whoever is filling the disk takes that as well,
   * so the rest waits for the next who needs it.
   */
  private makeRoom(): void {
    const { free, kept, held } = this.measure()
    const piece = Math.min(PIECE, kept / 4)
    if (held && free < piece / 2) truncateSync(this.file, Math.max(0, Math.floor(held - piece)))
  }

  private async hold(bytes: number): Promise<void> {
    if (this.isHolding) return
    this.isHolding = true
    try {
      const file = await open(this.file, 'w', 0o600)
      try {
        // Some disks keep nothing free for zeros.
        const piece = randomBytes(MIB)
        for (let written = 0; written < bytes; written += MIB) await file.write(piece)
      } finally {
        await file.close()
      }
    } catch (error) {
      rmSync(this.file, { force: true })
      console.warn('[platform] no room can be held for a full disk:', (error as Error).message)
    } finally {
      this.isHolding = false
    }
  }
}
