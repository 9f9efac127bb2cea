/*
 * Plays rounds of hostile files and one disaster each against a running desk, and hands what goes
 * wrong to a tally. The sound material is made once; begin must run before playRound, because it
 * starts the desk and records what the good file has to hold. In a round, imports and song
 * requests run while programmes are opened one after another, and what the imports bring is
 * gathered into one more programme. A failed step is blamed and followed by a fresh start, so the
 * later steps still get their turn.
 */
import { copyFile, mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ProgramDocument, Slide } from '../../bridge/records'
import { writeProgram, writeSampleProgram } from '../../tests/support/sample-program'
import { launch, until } from '../../tests/support/selvane'
import { SermonPage } from '../../tests/support/sermon-page'
import { writePackage } from '../../tests/support/write-package'
import { Desk } from './desk'
import type { Dice } from './dice'
import { DISASTERS, type GoodProgram, goesThrough } from './disasters'
import {
  type HostileFile,
  KINDS_BY_FREQUENCY,
  makeHostileMedia,
  makeSoundMedia,
  type SoundMedia,
} from './hostile-media'
import { writeHostileProgram } from './hostile-programs'
import { takesHostileSongs } from './hostile-songs'
import { writesNextDoor } from './next-door'
import { readSavedProgram } from './saved-program'
import { stranger } from './stranger'
import { itemsWith, LAST_ITEM, OPERATIONS, type TakenMedia } from './taken-media'
import type { Tally } from './tally'
import { inTime } from './witness'

const PROGRAMS_PER_ROUND = 6
const MEDIA_PER_ROUND = 4

const withoutBackground = (item: Slide): Slide => ({ ...item, style: { ...item.style, background: null } })

/** What all players begin with. */
interface SoundFiles {
  readonly document: ProgramDocument
  readonly program: string
  readonly media: SoundMedia
}

export async function makeSoundFiles(folder: string): Promise<SoundFiles> {
  const sample = await writeSampleProgram(folder)
  // Films that run all the time would take it from everything else.
  const items = sample.document.program.filter(({ type }) => type !== 'video').map(withoutBackground)
  const document = { ...sample.document, program: items }
  return {
    document,
    program: await writeProgram(join(folder, '好.qz'), document),
    media: await makeSoundMedia(folder, sample.media),
  }
}

/** One program that is played against, round by round. */
export class Game {
  /**
   * Set in begin, not in the constructor. That is why end asks with ?. first: begin may have
   * failed before there was a desk.
   */
  private desk!: Desk
  private good!: GoodProgram
  private round = 0

  constructor(
    private readonly folder: string,
    private readonly sound: SoundFiles,
    private readonly tally: Tally,
  ) {}

  async begin(): Promise<void> {
    const file = join(this.folder, '好.qz')
    await copyFile(this.sound.program, file)
    this.desk = await Desk.startsWith(file, join(this.folder, 'user-data'))
    // The program saves the file once itself before its content is read. goesThrough later
    // compares against that content with only the first title replaced.
    await this.desk.renamesFirstItem('起初')
    await this.desk.saves()
    this.good = { file, content: await readSavedProgram(file, this.folder), leaflet: this.sound.media.PDF }
  }

  async end(): Promise<void> {
    await this.desk?.program.dispose()
  }

  /** Media are imported while the operator opens one programme after another; then something terrible happens. */
  async playRound(dice: Dice): Promise<void> {
    // Kept in a field for plays and imports, which name the round when they blame but are not
    // handed the dice.
    this.round = dice.seed
    const folder = join(this.folder, `round-${dice.seed}`)
    // Without the recursive option this rejects when the folder exists, so a round never mixes
    // with files left under the same seed.
    await mkdir(folder)
    const media: HostileFile[] = []
    while (media.length < MEDIA_PER_ROUND) {
      // A folder for each file: names are drawn from a short list, and two equal ones would
      // overwrite each other.
      const place = join(folder, String(media.length))
      media.push(await makeHostileMedia(dice.pick(KINDS_BY_FREQUENCY), place, this.sound.media, dice))
    }
    // Manuscripts go into the open programme. When all the hostile ones are refused, that must not be the good one.
    const other = join(folder, '0.qz')
    await copyFile(this.good.file, other)
    await this.desk.opens(other)
    // Started but not awaited, so that the imports overlap with the programmes opened below. A
    // failed import is caught in there and yields an empty list.
    const importing = media.map((file) => this.imports(file))
    const fetching = this.fetchesSongs(dice)
    for (let count = 1; count <= PROGRAMS_PER_ROUND; count++) {
      const path = join(folder, `${count}.qz`)
      const harm = await writeHostileProgram(path, this.good.file, this.sound.document, dice)
      await this.plays(`programme (${harm})`, path, () => this.opensProgram(path, dice))
    }
    for (const { kind, path, harm } of media) {
      if (kind === 'manuscript') await this.plays(`${kind} (${harm})`, path, () => this.opensManuscript(path))
    }
    // Songs must be done before the disaster, which would otherwise break off their requests and
    // have them blamed.
    await fetching
    const gathered = join(folder, '所得.qz')
    // Each import answers a list of items, hence flat. LAST_ITEM has to stay at the end, because
    // showsAll waits for its content on the screen.
    const program = [...(await Promise.all(importing)).flat(), LAST_ITEM]
    await writePackage(gathered, { 'manifest.json': JSON.stringify({ program }) })
    await this.plays('programme of what was taken', gathered, () => this.showsAll(gathered))

    await this.plays('words written next door', gathered, () => writesNextDoor(this.desk, folder, dice))
    const disaster = dice.pick(DISASTERS)
    // Counted before it is played, so a disaster that fails is in the tally, too.
    this.tally.countDisaster(disaster)
    await this.plays(disaster, this.good.file, () => goesThrough(disaster, this.desk, this.good, dice))
    await rm(folder, { recursive: true, force: true })
  }

  /** Whatever it does to the program, the next one finds a sound one. */
  private async plays(what: string, path: string, play: () => Promise<void>): Promise<void> {
    if (path !== this.good.file) this.tally.files += 1
    try {
      await play()
      // Stands inside the try, so an error from here is blamed on the file just played.
      stranger.heardNothing()
    } catch (error) {
      // Blame comes first, as it is handed the program in the state that the failure left.
      await this.tally.blame(this.round, what, path, error, this.desk.program)
      await this.desk.beginsAnew()
    }
  }

  /** Opens a file as the operator would, or as a double click does, and walks through what it shows. */
  private async opensProgram(path: string, dice: Dice): Promise<void> {
    const { desk } = this
    const before = await desk.editor.answersQuestions()
    // below(6) gives 0 to 5, so about one file in six arrives as an argument of a second launch
    // with the same user data.
    if (dice.below(6) === 0) {
      // Has to come before the launch; afterwards it could wipe out the notice about this very
      // file.
      await desk.editor.forgetNotices()
      launch(desk.program.userData, { args: [path] })
    } else {
      await desk.choosesFile(path)
    }
    if ((await desk.sees(path)) === 'opened') return desk.walksThrough()
    this.tally.refused += 1
    const { file } = await desk.editor.answersQuestions()
    if (file !== before.file) throw new Error('a refused file took the open one away')
  }

  /** Answers the items that show what was taken in. */
  private async imports({ kind, path, harm }: HostileFile): Promise<unknown[]> {
    if (kind === 'manuscript') return []
    this.tally.files += 1
    const importing = this.desk.editor.page.evaluate(
      async ([operation, path]) => {
        const take = church[operation as keyof typeof church] as (path: string) => Promise<object>
        // A rejection becomes a plain value inside the page. The caller can then tell a refusal,
        // which is allowed, from a failure of the call itself.
        return take(path).catch((error: Error) => ({ error: error.message }))
      },
      [OPERATIONS[kind], path],
    )
    try {
      const taken = (await inTime('the import', importing)) as TakenMedia
      if (taken.error === undefined) return itemsWith(kind, path, taken)
      this.tally.refused += 1
      // A refusal is fine when its message has at least one Chinese character. "ENOENT: no such
      // file" has none and goes on to the throw.
      if (/\p{Script=Han}/u.test(taken.error)) return []
      throw new Error(`nobody understands: ${taken.error}`)
    } catch (error) {
      // No fresh start here, unlike in plays: programmes are being opened on the same desk
      // meanwhile.
      await this.tally.blame(this.round, `${kind} (${harm})`, path, error, this.desk.program)
      return []
    }
  }

  private async fetchesSongs(dice: Dice): Promise<void> {
    this.tally.files += 1
    try {
      await takesHostileSongs(this.desk, dice)
    } catch (error) {
      // Songs come from no file of the round, so the good file's path fills the place in the
      // report.
      await this.tally.blame(this.round, 'songs', this.good.file, error, this.desk.program)
    }
  }

  private async showsAll(path: string): Promise<void> {
    const { desk } = this
    await desk.opens(path)
    await desk.walksThrough()
    await desk.presses('End')
    const [hall] = desk.screens
    await until('the last page', async () => (await hall.settled()).text.endsWith(LAST_ITEM.content))
    await desk.isWell()
  }

  /** Reads it in the preacher's window, which puts it into the running order. */
  private async opensManuscript(path: string): Promise<void> {
    const { editor, program } = this.desk
    const nothing = { manuscript: '', manuscriptFilePath: '', projectionSlides: [], meta: null }
    // The empty fields go in as an argument, since the function runs in the page and can't see
    // this method's variables.
    await editor.ask(async (nothing) => {
      const { mark = '' } = (await workingCopy.recover()) ?? {}
      return church.openSermonWindow({ mark, slideId: null, ...nothing })
    }, nothing)
    const sermon = await inTime('the preacher’s window', SermonPage.of(program))
    // The answer must be ready before the click that opens the dialog.
    await program.answerDialogs({ filePaths: [path] })
    await sermon.page.getByRole('button', { name: '打开讲章 (.md)' }).click()
    // Either message will do, as a hostile manuscript may be refused. Only silence fails.
    await sermon.page.getByText(/已打开讲章文件|打开文件失败/).waitFor()
    await inTime('the preacher’s window', sermon.closes())
    await this.desk.walksThrough()
  }
}
