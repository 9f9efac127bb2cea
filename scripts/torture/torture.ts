// Broken and hostile files, kills and crashes against the running program, and what they cost.
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { waiting } from '../../tests/support/selvane'
import { Dice } from './dice'
import { Game, makeSoundFiles } from './game'
import { stranger } from './stranger'
import { Tally } from './tally'

/** Each program waits a good part of its time: for its disk, for its windows, for the next start. */
const PLAYERS = 4
const ROUNDS_PER_REPORT = 10
/** What takes longer is frozen, also on a machine that has much other work. */
const PATIENCE_MS = 180_000

/**
 * Each round has a seed of its own. The one that a fault names plays that round again, alone when no minutes are given.
 */
export async function torture(minutes: number, seed: number): Promise<boolean> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-torture-'))
  const tally = new Tally(folder)
  waiting.longestMs = PATIENCE_MS
  const sound = await makeSoundFiles(folder)
  await stranger.listens()
  console.log(`[torture] ${minutes} minutes with seed ${seed}`)
  const end = Date.now() + minutes * 60_000
  let next = seed
  const play = async (player: number) => {
    const place = join(folder, String(player))
    await mkdir(place)
    const game = new Game(place, sound, tally)
    try {
      await game.begin()
      do {
        if (next > seed && (next - seed) % ROUNDS_PER_REPORT === 0) tally.tellProgress()
        await game.playRound(new Dice(next++))
      } while (Date.now() < end)
    } finally {
      await game.end()
    }
  }
  await Promise.all(
    Array.from({ length: minutes > 0 ? PLAYERS : 1 }, (_, player) =>
      play(player).catch((error) => tally.giveUp(error)),
    ),
  )
  stranger.leaves()
  tally.report()
  if (tally.isClean) await rm(folder, { recursive: true, force: true })
  return tally.isClean
}
