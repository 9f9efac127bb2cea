import { copyFile, mkdir, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Selvane } from '../../tests/support/selvane'

/** What all players have played so far, and what was lost. */
export class Tally {
  files = 0
  refused = 0
  readonly disasters = new Map<string, number>()
  private readonly faults: string[] = []
  private readonly began = Date.now()

  constructor(private readonly folder: string) {}

  get isClean(): boolean {
    return this.faults.length === 0
  }

  countDisaster(name: string): void {
    this.disasters.set(name, (this.disasters.get(name) ?? 0) + 1)
  }

  /** Keeps everything that may tell how it came to this. */
  async blame(round: number, what: string, path: string, error: unknown, program: Selvane): Promise<void> {
    const { message, stack } = error as Error
    const fault = `round ${round}, ${what}, ${basename(path)}: ${message.split('\n')[0]}`
    this.faults.push(fault)
    console.log(`[torture] ${fault}`)
    const folder = join(this.folder, 'faults', `${this.faults.length} of round ${round}`)
    await mkdir(folder, { recursive: true })
    await copyFile(path, join(folder, basename(path)))
    await writeFile(join(folder, 'program.log'), `${stack}\n\n${program.log}`)
    for (const [index, page] of program.pages.entries()) {
      // A page that has crashed or hangs has no picture.
      await page.screenshot({ path: join(folder, `${index}.png`), timeout: 5000 }).catch(() => {})
    }
  }

  /** A program that can't be brought back at all ends its player's game. */
  giveUp(error: unknown): void {
    this.faults.push(`a program is lost for good: ${(error as Error).message}`)
  }

  tellProgress(): void {
    const disasters = [...this.disasters.values()].reduce((sum, count) => sum + count, 0)
    const minutes = ((Date.now() - this.began) / 60_000).toFixed(1)
    console.log(
      `[torture] ${minutes} minutes: ${this.files} files (${this.refused} refused), ${disasters} disasters`,
    )
  }

  report(): void {
    for (const [name, count] of this.disasters) console.log(`[torture] ${count} × ${name}`)
    for (const fault of this.faults) console.log(`[torture] FAULT ${fault}`)
    this.tellProgress()
    console.log(
      this.isClean
        ? '[torture] nothing was lost'
        : `[torture] ${this.faults.length} faults; what led to them is in ${this.folder}/faults`,
    )
  }
}
