/*
 * Plays films in a real Selvane on up to two screens and in the editor's preview, and checks that
 * they stand or run at the same second and that the sound comes from the right place. beforeAll
 * makes the films and the programme, opens the hall and connects a WebSocket that acts as a phone.
 * lookAround reads the players together and findFault puts the first mismatch into words, so
 * polling until there is none waits for agreement. bringTo sets up a state, and steerFrom goes
 * through states, hands and commands. The tests share operator, hall and stage, replace them on
 * the way, and depend on their order.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import type { Slide } from '../bridge/records'
import { DEFAULT_STYLE } from '../renderer/program/style'
import { IN_PREVIEW, makeCountingFilm, readFilm, type SeenFilm, watchFilm } from './support/film'
import { Operator } from './support/operator'
import type { OutputPage } from './support/output-page'
import { useFreePort } from './support/phone'
import { HALL, SAMPLE_OUTPUTS, STAGE, writeProgram } from './support/sample-program'
import { Selvane, until } from './support/selvane'

/**
 * In seconds. The places that bringTo seeks, up to 80, have to lie well inside, with room for the
 * film to run on.
 */
const LENGTH = 120

let folder: string
let app: Selvane
let operator: Operator
let hall: OutputPage
/**
 * Stays undefined until a test opens the second screen; lookAround leaves it out as long as that
 * is so.
 */
let stage: OutputPage | undefined
let phone: WebSocket

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-films-'))
  // The file is named by the id. A later test writes mission.mp4 anew under the same path.
  const film = async (id: string, title: string): Promise<Slide> => ({
    ...{ type: 'video', id, title, duration: LENGTH },
    filePath: await makeCountingFilm(join(folder, `${id}.mp4`), LENGTH),
    // Left in its middle on Saturday.
    playbackState: {
      ...{ isPlaying: true, currentTime: 50, duration: LENGTH, volume: 1, playbackRate: 1, muted: false },
    },
  })
  const file = await writeProgram(join(folder, '主日.qz'), {
    program: [
      { type: 'announcement', id: 'welcome', title: '欢迎', content: '请坐' },
      await film('witness', '见证'),
      { type: 'lyrics', id: 'song', title: '诗歌', sections: ['一', '二'], currentSection: 0 },
      await film('mission', '宣教'),
    ],
    ...{ defaultStyle: DEFAULT_STYLE, profiles: SAMPLE_OUTPUTS, displayAssignments: {} },
  })
  app = await Selvane.startSignedIn({ args: [file] })
  operator = await Operator.sitsDownAt(app)
  await operator.opensOutput('主堂', 'Hall')
  hall = await operator.output(HALL)
  // Has to come before connectPhone, which starts the service.
  await useFreePort(operator.editor)
  phone = await connectPhone()
})
afterAll(async () => {
  // Both marks of doubt cover a beforeAll that stopped halfway. terminate drops the connection
  // without waiting for the other side.
  phone?.terminate()
  await app?.dispose()
  await rm(folder, { recursive: true, force: true })
})

async function connectPhone(): Promise<WebSocket> {
  await operator.press('Control+Shift+Q')
  const panel = operator.editor.getByRole('dialog', { name: '网页同步' })
  await panel.getByRole('button', { name: '启动同步服务' }).click()
  const address = await panel.getByLabel('访问地址').inputValue()
  await operator.press('Escape')
  await panel.waitFor({ state: 'hidden' })
  // replace changes the first match only, so http becomes ws and https becomes wss.
  const socket = new WebSocket(address.replace('http', 'ws'))
  await new Promise((resolve) => socket.once('open', resolve))
  // Goes out before any control message. No answer is awaited.
  socket.send(JSON.stringify({ type: 'auth', password: '' }))
  return socket
}

/** The service takes no more from one phone. */
const PHONE_PACE_MS = 200
/**
 * In milliseconds by the clock; 0 lets the first message go without a wait.
 */
let askedAt = 0

/** Any program in the network may say this. */
async function phoneAsks(action: string, more = {}): Promise<void> {
  // With the last message at 1000 and the clock at 1050 this waits 150 ms. After a longer break
  // the number is negative, and setTimeout fires without delay.
  await rest(askedAt + PHONE_PACE_MS - Date.now())
  askedAt = Date.now()
  phone.send(JSON.stringify({ type: 'control', action, ...more }))
}

const preview = () => operator.editor.getByRole('article', { name: '预览' })
const rest = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** What everybody sees and hears at one moment. The button is what the operator could press. */
async function lookAround() {
  const screens = stage ? [hall, stage] : [hall]
  // The readings start together, but none is taken at quite the same moment. Each film brings its
  // own time in at, with which findFault evens that out.
  const [shown, ...walls] = await Promise.all([
    readFilm(operator.editor, IN_PREVIEW),
    ...screens.map(({ page }) => readFilm(page)),
  ])
  const canPause = (await preview().getByRole('button', { name: '暂停' }).count()) > 0
  return { shown, walls, canPause }
}

/**
 * What findFault measures a look against. A running film is reckoned on from second by the time
 * passed since at; a standing one has to be at second itself.
 */
interface Expected {
  readonly runs: boolean
  /** where the film is at a moment by the clock, in seconds */
  readonly second: number
  /**
   * The moment for which second holds, in seconds by the clock, not in milliseconds.
   */
  readonly at: number
  /**
   * Full volume if left out. With 0, or while the film stands, no screen may be heard.
   */
  readonly volume?: number
  /** how many seconds a press may have taken */
  readonly about?: number
}

/** Seconds that nobody sees between two screens: a picture of this film, and one more on a busy machine. */
const IN_STEP = 0.3

/** What is wrong; nothing when all is in step. */
function findFault(
  { shown, walls, canPause }: Awaited<ReturnType<typeof lookAround>>,
  { runs, second, at, volume = 1, about = 2 }: Expected,
  isLookedAt: boolean,
): string | undefined {
  // The preview counts only while this film is looked at. Players that gave null drop out here,
  // and the next line notices it by the number: two screens and the preview make three.
  const films = [...walls, ...(isLookedAt ? [shown] : [])].filter((film) => film !== null)
  if (films.length < walls.length + Number(isLookedAt)) return 'somebody doesn’t see it'
  if (films.some((film) => film.runs !== runs)) return `runs: ${films.map((film) => film.runs)}`
  // Takes each reading back to the moment at. With at = 100, a film read at second 52 when the
  // clock said 102 gives 50. A standing film is taken as it is.
  const places = films.map((film) => film.second - (runs ? film.at - at : 0))
  const told = places.map((place) => place.toFixed(1)).join()
  if (Math.max(...places) - Math.min(...places) > IN_STEP) return `apart: ${told}`
  // One place is enough here, as the line before has held the others within IN_STEP of it.
  if (Math.abs(places[0] - second) > about) return `at ${told} in place of ${second.toFixed(1)}`
  if (isLookedAt && canPause !== runs) return 'the button lies'
  // Holds also while something else is looked at, so it stands outside the isLookedAt checks.
  if (shown?.isHeard) return 'heard from the preview'
  // However many screens run, exactly one may give sound, or people would hear the film twice. Two
  // running screens at half volume have to give one entry close to 0.5.
  const heard = walls.flatMap((film) => (film?.isHeard ? [film.volume] : []))
  // A click on a slider may be a pixel off.
  const isRight =
    heard.length === (runs && volume > 0 ? 1 : 0) && heard.every((loud) => Math.abs(loud - volume) < 0.02)
  return isRight ? undefined : `heard: ${heard}`
}

/** Where nothing else is said, the film is there now. */
async function expectInStep(
  { runs, second, at = Date.now() / 1000 }: Pick<Expected, 'runs' | 'second'> & { readonly at?: number },
  isLookedAt = true,
): Promise<void> {
  // at is fixed once at the call, not at each look. Whoever hands in an earlier reading gives its
  // at along: a film read at second 30 when the clock said 1000 is expected at 42 when it says
  // 1012.
  await expect
    .poll(async () => findFault(await lookAround(), { runs, second, at }, isLookedAt))
    .toBeUndefined()
}

/** Where the film is in the hall right now. */
const inHall = () => until('the film in the hall', () => readFilm(hall.page))

/**
 * Takes the element around the handle, since a click at a part of the width needs the box of the
 * whole slider.
 */
const slider = (name: string) =>
  preview()
    .locator('.ant-slider')
    .filter({ has: operator.editor.getByRole('slider', { name }) })

/** In its middle, or at another part of it. */
async function clickSlider(name: string, part?: number): Promise<void> {
  // It may still change its width while its window is being drawn.
  if (part === undefined) return slider(name).click()
  // Counted from the left edge: part 0.7 of a slider 100 pixels wide is a click at 70.
  const { width, height } = (await slider(name).boundingBox())!
  await slider(name).click({ position: { x: width * part, y: height / 2 } })
}

/**
 * 'ended' means that the film has run out and stands at its last picture, which differs from
 * 'paused' in where a start leads.
 */
const STATES = ['running', 'paused', 'ended'] as const
type State = (typeof STATES)[number]

/** Each time to another place: the last one mustn't pass for it. */
let places = [10, 30, 80]

/** From any state that the film on the wall may be in. */
async function bringTo(state: State): Promise<void> {
  // Takes back what an earlier command has left, first the mute button and then a lower volume.
  // The button is looked for in the preview, so this film has to be shown there.
  const silence = preview().getByRole('button', { name: '🔇' })
  if ((await silence.getAttribute('aria-pressed')) === 'true') await silence.click()
  const { runs, volume } = await inHall()
  if (volume < 1) await phoneAsks('video-volume', { volume: 1 })
  if (runs && state === 'paused') await phoneAsks('video-pause')
  // Turns the list by one: [10, 30, 80] becomes [30, 80, 10], so the first call seeks 30, the next
  // 80 and then 10.
  places = [...places.slice(1), places[0]]
  const second = state === 'ended' ? LENGTH - 1 : places[0]
  await phoneAsks('video-seek', { seekTime: second })
  // Comes after the seek, since a start at the end of the film would begin at 0. For 'ended' the
  // film then runs through its last second by itself.
  if (!runs && state !== 'paused') await phoneAsks('video-play')
  await until(`the film ${state}`, async () => {
    const film = await readFilm(hall.page)
    // For a place of 30 the film has to be from 30 to under 35, running or standing as asked. For
    // 'ended' it has to be past 119.8 and stand.
    const isThere = film && film.second >= (state === 'ended' ? LENGTH - 0.2 : second) && film.second < LENGTH
    return isThere && film.runs === (state === 'running') && (state === 'ended' || film.second < second + 5)
  })
}

test('a film that was saved in its middle waits at its beginning, without a flash', async () => {
  // Watching starts before the item is chosen, so even the first picture is caught. The film was
  // saved at 50, and a moment of that would show up beside the 0.
  const seen = await watchFilm(hall.page)
  await operator.choosesItem('见证')
  await expectInStep({ runs: false, second: 0 })
  expect(await seen()).toEqual([0])
})

/**
 * The order counts: steerFrom lets the first hand press buttons and the others send messages, and
 * for the last one it puts a song into the preview.
 */
const HANDS = ['the operator', 'a phone', 'a phone, while the operator looks at a song,'] as const
/** A fault that lasts is one. */
const PATIENCE_MS = 10_000

/**
 * One command in two ways. Both have to lead to the same state, so one leadsTo serves them.
 */
interface Steering {
  /** where the film is then, by how it was before */
  readonly leadsTo: (before: SeenFilm, state: State) => Omit<Expected, 'at'>
  readonly asked: () => Promise<void>
  readonly pressed: () => Promise<void>
}

const STEERINGS: Readonly<Record<string, Steering>> = {
  starts: {
    // A start after the end begins anew; from a pause it goes on where the film stood.
    leadsTo: (before, state) => ({ runs: true, second: state === 'ended' ? 0 : before.second }),
    asked: () => phoneAsks('video-play'),
    pressed: () => operator.startsFilm(),
  },
  pauses: {
    leadsTo: ({ second }) => ({ runs: false, second }),
    asked: () => phoneAsks('video-pause'),
    pressed: () => operator.pausesFilm(),
  },
  seeks: {
    leadsTo: ({ runs }) => ({ runs, second: LENGTH / 2 }),
    asked: () => phoneAsks('video-seek', { seekTime: LENGTH / 2 }),
    // With no part given the click lands in the middle, which is the LENGTH / 2 that the phone
    // asks for. The volume slider works alike, with 0.5.
    pressed: () => clickSlider('见证'),
  },
  'turns down': {
    leadsTo: ({ runs, second }) => ({ runs, second, volume: 0.5 }),
    asked: () => phoneAsks('video-volume', { volume: 0.5 }),
    pressed: () => clickSlider('🔊'),
  },
  silences: {
    leadsTo: ({ runs, second }) => ({ runs, second, volume: 0 }),
    asked: () => phoneAsks('video-volume', { volume: 0 }),
    pressed: () => preview().getByRole('button', { name: '🔇' }).click(),
  },
}

/** Everybody steers the film in every way, from each of these states. Answers what went wrong. */
async function steerFrom(states: readonly State[]): Promise<string[]> {
  // Faults are gathered and not thrown, so one run tells about every combination that went wrong.
  const faults: string[] = []
  for (const state of states) {
    for (const hand of HANDS) {
      for (const [steers, { leadsTo, asked, pressed }] of Object.entries(STEERINGS)) {
        // Leaves out a start of a running film and a pause of a standing one. Four commands by
        // three hands remain, 12 checks for a state and 36 for all three.
        if (steers === (state === 'running' ? 'starts' : 'pauses')) continue
        await operator.item('见证').click()
        await bringTo(state)
        const isLookedAt = hand !== HANDS[2]
        // A click only puts the song into the preview; the film stays on the wall.
        if (!isLookedAt) await operator.item('诗歌').click()
        const before = await inHall()
        if (hand === HANDS[0]) await pressed()
        else await asked()
        const at = Date.now() / 1000
        // before was read ahead of the command, yet second is taken to hold at the moment after
        // it. If the command took 1.5 seconds, a running film may be that much further, so 2.5 are
        // allowed.
        const expected = { ...leadsTo(before, state), at, about: 1 + at - before.at }
        const look = async () => findFault(await lookAround(), expected, isLookedAt)
        let fault = await look()
        // Looks again until nothing is wrong or the time is up; the last fault is the one
        // reported.
        for (const end = Date.now() + PATIENCE_MS; fault && Date.now() < end; fault = await look())
          await rest(50)
        if (fault) faults.push(`${state}: ${hand} ${steers}: ${fault}`)
      }
    }
  }
  return faults
}

test('whoever steers a film, its screen and the preview follow in step', async () => {
  expect(await steerFrom(['running'])).toEqual([])
})

test('a screen that opens late, or whose cable was out, joins the film where it is', async () => {
  await operator.item('见证').click()
  await bringTo('running')
  // Serves for the whole test: it holds a second and its moment, so the later checks reckon from
  // it however long the screens take.
  const before = await inHall()
  await operator.item('诗歌').click()
  await operator.opensOutput('领唱返送', 'Stage')
  stage = await operator.output(STAGE)
  await expectInStep(before, false)
  await app.unplugs('Stage')
  await until('the end of the window', () => stage?.page.isClosed())
  await app.plugsIn('Stage', 3520, 1024, 768)
  // In another socket it has another number.
  await operator.editor.getByRole('button', { name: 'Stage (1024×768)' }).click()
  stage = await operator.output(STAGE, stage)
  await expectInStep(before, false)
  // Looked at again, it runs in the preview, too. Projected once more, it stays where it is.
  await operator.choosesItem('见证')
  await expectInStep(before)
})

test('black silences a film, which no phone ends; it comes back where it is by then', async () => {
  const before = await inHall()
  await operator.press('F7')
  await expect.poll(() => Promise.all([hall.isEmpty(), stage!.isEmpty()])).toEqual([true, true])
  // If the pause is obeyed at all, the film stands for about the 200 ms between two messages,
  // which the 2 seconds of expectInStep bear.
  await phoneAsks('video-pause')
  await phoneAsks('video-play')
  await expect.poll(async () => (await readFilm(operator.editor, IN_PREVIEW))?.runs).toBe(true)
  expect(await readFilm(operator.editor, IN_PREVIEW)).toMatchObject({ isHeard: false })
  // Looked at once more after the messages, as a start by phone must not end the black.
  expect(await Promise.all([hall.isEmpty(), stage!.isEmpty()])).toEqual([true, true])
  await operator.press('F6')
  await expectInStep(before)
})

test('a film that is left and shown again goes on from there, or stands there, without a flash', async () => {
  for (const state of ['paused', 'running'] as const) {
    await bringTo(state)
    const left = await inHall()
    await operator.press('ArrowDown')
    await hall.shows({ text: '一' })
    await rest(1500)
    const seen = await watchFilm(hall.page)
    await operator.press('ArrowUp')
    await expectInStep({ runs: state === 'running', second: left.second })
    // The lowest second seen counts: a flash of the beginning would bring it down to about 0.
    expect(Math.min(...(await seen()))).toBeGreaterThan(left.second - 0.2)
  }
})

test('a film that is only looked at is silent, and leaves the wall alone', async () => {
  await bringTo('paused')
  const before = await inHall()
  await operator.item('宣教').click()
  await operator.startsFilm()
  const isTried = async () => (await readFilm(operator.editor, IN_PREVIEW))?.runs
  await expect.poll(isTried).toBe(true)
  await clickSlider('🔊', 0.7)
  expect(await readFilm(operator.editor, IN_PREVIEW)).toMatchObject({ isHeard: false })
  expect(await inHall()).toMatchObject({ second: before.second, runs: false })
  const { walls } = await lookAround()
  // The film on trial was set to about 0.7. The loudest screen still stands at 1, so that slider
  // hasn't reached the wall.
  expect(Math.max(...walls.map((film) => film?.volume ?? 0))).toBe(1)
  // Phones mean the film that people see.
  await phoneAsks('video-play')
  await expect.poll(async () => (await inHall()).runs).toBe(true)
  await phoneAsks('video-pause')
  await expect.poll(async () => (await inHall()).runs).toBe(false)
  expect(await isTried()).toBe(true)
  await operator.item('见证').click()
  await operator.item('宣教').click()
  // The film on trial was running when it was left. Looked at again it offers a start, so it has
  // stopped.
  await preview().getByRole('button', { name: '开始' }).first().waitFor()
})

test('after its page has crashed or was loaded anew, the editor has the film where the hall has it', async () => {
  await operator.item('见证').click()
  await bringTo('running')
  for (const loseIt of [reload, crash]) {
    const before = await inHall()
    await loseIt()
    await expectInStep(before)
    await operator.pausesFilm()
    // Where a running film has to be when it is paused: read at 30 when the clock said 1000 and
    // paused at 1006, it stands at 36.
    await expectInStep({ runs: false, second: before.second + Date.now() / 1000 - before.at })
    const paused = await inHall()
    await operator.startsFilm()
    await expectInStep({ runs: true, second: paused.second })
  }
})

async function reload(): Promise<void> {
  // Waited for before the reload is asked, or the event could pass unheard. The evaluate may break
  // off with its page, so its error is dropped.
  const loaded = operator.editor.waitForEvent('load')
  await operator.editor.evaluate(() => location.reload()).catch(() => {})
  await loaded
  operator = await Operator.sitsDownAt(app)
}

/**
 * Unlike after a reload, the handles of both screens are fetched anew here, too.
 */
async function crash(): Promise<void> {
  await app.losesEditorPage()
  operator = await Operator.sitsDownAt(app)
  ;[hall, stage] = [await operator.output(HALL), await operator.output(STAGE)]
}

test('whoever steers a film, from whatever state, two screens follow in step', async () => {
  expect(await steerFrom(STATES)).toEqual([])
})

test('a film that was corrected after the rehearsal is the one that the service sees', async () => {
  await operator.choosesItem('宣教')
  // Hall first, preview second. Rounded, as a film's duration needn't be a whole number.
  const lengths = () =>
    Promise.all(
      [hall.page.locator('.current video'), operator.editor.locator(IN_PREVIEW)].map((film) =>
        film.evaluate((player) => Math.round((player as HTMLVideoElement).duration)),
      ),
    )
  await expect.poll(lengths).toEqual([LENGTH, LENGTH])
  await makeCountingFilm(join(folder, 'mission.mp4'), 30)
  await operator.comesBack()
  // The preview has the new film already, while the hall keeps the old one until the film is
  // started.
  await expect.poll(lengths).toEqual([LENGTH, 30])
  await operator.startsFilm()
  await expect.poll(lengths).toEqual([30, 30])
  // It runs on, whoever comes back and whatever is projected once more.
  const player = await hall.marks('.current video')
  const second = await player.position()
  await operator.comesBack()
  await operator.press('F6')
  await expect.poll(() => player.position()).toBeGreaterThan(second + 1)
  // The same element is still there and has moved on, so the film was not loaded a second time.
  expect(await player.isStillThere()).toBe(true)
})

test('from the start again, all films wait at their beginning', async () => {
  await operator.beginsAnew()
  await operator.item('欢迎').and(operator.currentItem).waitFor()
  const seen = await watchFilm(hall.page)
  await operator.choosesItem('诗歌')
  await hall.shows({ text: '一' })
  await operator.choosesItem('见证')
  await expectInStep({ runs: false, second: 0 })
  // Watching began before the song, so earlier pictures may be in the list; the last one counts.
  expect((await seen()).at(-1)).toBe(0)
})

test('with the last screen the sound goes, too, and the preview has it from then on', async () => {
  await bringTo('running')
  const panel = await operator.opensOutputPanel()
  for (const output of ['主堂', '领唱返送'])
    await panel.getByRole('button', { name: `${output}: 关闭` }).click()
  const isHeard = async () => (await readFilm(operator.editor, IN_PREVIEW))?.isHeard
  // Twenty looks 100 ms apart, about two seconds in which the sound must not jump to the preview.
  // A single look could come too early to notice.
  for (let look = 0; look < 20; look++) {
    expect(await isHeard()).not.toBe(true)
    await rest(100)
  }
  await operator.closesOutputPanel()
  await operator.startsFilm()
  await expect.poll(isHeard).toBe(true)
})

test('a film that was tried in a rehearsal, or without any screen, waits at its beginning in the service', async () => {
  const showsAnew = async (first: string) => {
    await operator.item(first).click()
    await operator.opensOutput('主堂', 'Hall')
    hall = await operator.output(HALL, hall)
    // The second screen was closed in the test before; without this lookAround would go on reading
    // its old page.
    stage = undefined
    // If the film itself is the first item, it is expected on the screen as soon as that opens.
    if (first !== '见证') await operator.choosesItem('见证')
    await expectInStep({ runs: false, second: 0 })
  }
  // Counts on the film that the test before has left running in the preview, with no screen open.
  await until('a film in the preview', async () => (await readFilm(operator.editor, IN_PREVIEW))?.runs)
  await showsAnew('欢迎')
  await bringTo('running')
  await operator.press('ArrowDown')
  await hall.shows({ text: '一' })
  const panel = await operator.opensOutputPanel()
  await panel.getByRole('button', { name: '主堂: 关闭' }).click()
  await operator.closesOutputPanel()
  // A screen that is only moved comes back sooner.
  await rest(2000)
  await showsAnew('见证')
})
