import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { appendFile, readFile, writeFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { json } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { type Browser, type CDPSession, chromium, type Page } from 'playwright-core'
import { controlServices } from '../../services/control-client'
import { endWithUs } from '../../shell/system/end-with-us'
import { LONGEST_WAIT_MS } from './longest-wait'
import { rememberNotices } from './notices'
import { shareOfCore } from './share-of-core'
import { keepPopupsStill } from './still-popups'

/** The build of this work tree, or another copy of the program. */
const PROGRAM =
  process.env.SELVANE_PROGRAM || fileURLToPath(new URL('../../dist/main/app.js', import.meta.url))

/** The version of the program that is played. */
export const VERSION: string = JSON.parse(
  readFileSync(join(dirname(PROGRAM), '../../package.json'), 'utf8'),
).version

const CONTROL_SECRET = 'only-for-tests'

/** The operator's screen and two projectors beside it. */
export const THREE_SCREENS =
  '{0,0 1600x1000 label=Desk}{1600,0 1920x1080 label=Hall}{3520,0 1024x768 label=Stage}'

interface StartOptions {
  /** what the user has already; a fresh folder without it */
  readonly userData?: string
  /** in the form of Chromium's `--screen-info` */
  readonly screens?: string
  readonly args?: readonly string[]
  readonly environment?: Readonly<Record<string, string>>
  /** another copy of the program than the one that all stories play with */
  readonly program?: string
}

/** The answer to one native dialog. */
type DialogAnswer =
  | { readonly canceled: true }
  | { readonly filePath: string }
  | { readonly filePaths: readonly string[] }
  | { readonly response: number }

/** What a native dialog asked. */
interface AskedDialog {
  readonly kind: string
  readonly title?: string
  readonly defaultPath?: string
}

export const waiting = { longestMs: LONGEST_WAIT_MS }
/** A start brings up a whole browser, and a sign-in is only looked at every few seconds: here nobody is impatient. */
const startMs = () => Math.max(waiting.longestMs, 60_000)
/** A page that crashes often takes its time to return, and a connection made meanwhile never sees it. */
const RETURN_MS = 10_000
const SILENCE_MS = 1000

/** Waits for a state, and says what didn't come. */
export async function until<T>(
  what: string,
  look: () => T | Promise<T>,
  timeout = waiting.longestMs,
): Promise<NonNullable<T>> {
  const end = Date.now() + timeout
  for (;;) {
    const found = await look()
    if (found) return found as NonNullable<T>
    if (Date.now() > end) throw new Error(`Waited ${timeout} ms in vain: ${what}`)
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
}

const dialogsIn = (userData: string) => join(userData, 'dialog-answers')

/** A launch as from a desktop icon: when the program runs already for this folder, it hands over and ends. */
export function launch(
  userData: string,
  { args = [], screens, environment, program = PROGRAM }: StartOptions = {},
): ChildProcess {
  const child = spawn(process.execPath, [program, ...args], {
    detached: true,
    env: {
      ...process.env,
      LANG: 'zh_CN.UTF-8',
      LANGUAGE: 'zh_CN',
      LC_ALL: 'zh_CN.UTF-8',
      SELVANE_USER_DATA: userData,
      SELVANE_HEADLESS: '1',
      SELVANE_SCREENS: screens ?? THREE_SCREENS,
      SELVANE_DEBUG_PORT: '0',
      SELVANE_DIALOGS: dialogsIn(userData),
      SELVANE_OPENED: join(userData, 'opened-addresses'),
      SELVANE_SECRET_KEY: '5e'.repeat(32),
      SELVANE_SERVICES_CONTROL: CONTROL_SECRET,
      ...environment,
    },
  })
  // Tests that are killed would leave it running.
  if (child.pid !== undefined) child.once('exit', endWithUs(child.pid))
  return child
}

/** The real program, started without a screen of its own, and everything a story needs to play with it. */
export class Selvane {
  static readonly running = new Set<Selvane>()
  readonly userData: string
  private readonly process: ChildProcess
  private output = ''
  private browser?: Browser

  private constructor(private readonly options: StartOptions) {
    this.userData = options.userData ?? mkdtempSync(join(tmpdir(), '.selvane-test-'))
    mkdirSync(this.userData, { recursive: true })
    rmSync(join(this.userData, 'debug-port'), { force: true })
    this.process = launch(this.userData, options)
    Selvane.running.add(this)
    this.process.once('exit', () => Selvane.running.delete(this))
    for (const stream of [this.process.stdout, this.process.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => {
        this.output += text
      })
    }
  }

  static async start(options: StartOptions = {}): Promise<Selvane> {
    const program = new Selvane(options)
    try {
      await program.connect()
      return program
    } catch (error) {
      await program.quit()
      throw new Error(`The program did not start:\n${program.log}`, { cause: error })
    }
  }

  /** Starts with the user signed in, as after any first start, and with the file open that was given along. */
  static async startSignedIn(options: StartOptions = {}): Promise<Selvane> {
    const userData = options.userData ?? mkdtempSync(join(tmpdir(), '.selvane-test-'))
    const template = process.env.SELVANE_SIGNED_IN_FOLDER
    if (template && !existsSync(join(userData, 'auth.enc'))) cpSync(template, userData, { recursive: true })
    const program = await Selvane.start({ ...options, userData })
    const editor = await program.editor()
    await editor.getByRole('tablist').first().waitFor({ timeout: startMs() })
    // What is done before belongs to the programme that makes room for it.
    if (options.args)
      await editor.getByRole('list', { name: '流程单' }).getByRole('listitem').first().waitFor()
    return program
  }

  private async connect(patience?: number): Promise<void> {
    const findPort = () => {
      if (this.process.exitCode !== null) throw new Error(`ended with code ${this.process.exitCode}`)
      const file = join(this.userData, 'debug-port')
      return existsSync(file) && readFileSync(file, 'utf8').trim()
    }
    const port = await until('the debugging port', findPort, startMs())
    this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: startMs() })
    // Several full screens drawn without a graphics card take their time on a slow machine.
    const contexts = this.browser.contexts()
    for (const context of contexts) context.setDefaultTimeout(waiting.longestMs)
    const editor = await this.window('editor', undefined, undefined, patience ?? startMs())
    if (patience) await this.allAnswer(patience)
    for (const prepare of [rememberNotices, keepPopupsStill]) {
      await Promise.all(contexts.map((context) => context.addInitScript(prepare)))
      await editor.evaluate(prepare)
    }
  }

  /** Everything the program has said on its console. */
  get log(): string {
    return this.output
  }

  /** What the main process takes, in bytes. */
  get memory(): number {
    const status = readFileSync(`/proc/${this.process.pid}/status`, 'utf8')
    return Number(/VmRSS:\s*(\d+)/.exec(status)?.[1]) * 1024
  }

  /**
   * What share of one core the program and all its pages take while nobody touches them, once they have settled. A
   * listener at the debugging port would cost as much again: all pages have to be asked for anew.
   */
  async shareWhileAlone(settledMs: number, ms: number): Promise<number> {
    await this.browser?.close()
    await new Promise((resolve) => setTimeout(resolve, settledMs))
    const share = await shareOfCore(this.process.pid!, ms)
    await this.connect()
    return share
  }

  get pages(): Page[] {
    return (this.browser?.contexts() ?? []).flatMap((context) => context.pages())
  }

  /**
   * The page of a window by the name of its file, and for projector windows the output it belongs to. After a crash
   * or an unplugged display the window that returns has a new page: `before` is the one that no longer counts.
   */
  window(
    name: 'editor' | 'projector' | 'sermon',
    profileId?: string,
    before?: Page,
    patience?: number,
  ): Promise<Page> {
    // A window may go on as another output, and keeps its address. One that hangs tells nothing.
    const title = profileId ? `投影 - ${profileId}` : '投影显示'
    const isOutput = (page: Page) =>
      Promise.race([page.title(), wait(SILENCE_MS, '')]).then(
        (read) => read === title,
        () => false,
      )
    const isWanted = async (page: Page) =>
      new URL(page.url()).pathname.endsWith(`/${name}.html`) &&
      (name !== 'projector' || (await isOutput(page)))
    const look = async () => {
      const others = this.pages.filter((page) => page !== before && page.url().startsWith('file:'))
      const wanted = await Promise.all(others.map(isWanted))
      return others.find((_, at) => wanted[at])
    }
    return until(`the ${name} window ${profileId ?? ''}`, look, patience)
  }

  editor = () => this.window('editor')

  /**
   * Runs in the editor's page while nobody listens at the debugging port: a listener is told of everything that comes
   * over the network, and the page stands still for it. All pages have to be asked for anew.
   */
  async unwatched<T>(work: () => Promise<T>): Promise<T> {
    const server = createServer().listen(0, '127.0.0.1')
    await once(server, 'listening')
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    const report = `(result) => fetch('${address}', { method: 'POST', body: JSON.stringify(result) })`
    const asked = once(server, 'request')
    // The page begins when its question is answered.
    await (await this.editor()).evaluate(
      `fetch('${address}', { mode: 'no-cors' }).then(${work})
        .then((value) => ({ value }), (error) => ({ error: String(error) })).then(${report}); undefined`,
    )
    const [, go] = (await asked) as [IncomingMessage, ServerResponse]
    await this.browser?.close()
    const reported = once(server, 'request')
    go.end()
    const [request, thanks] = (await reported) as [IncomingMessage, ServerResponse]
    const { value, error } = (await json(request)) as { value: T; error?: string }
    thanks.end()
    server.close()
    await this.connect()
    if (error) throw new Error(error)
    return value
  }

  /** Takes a simulated display away, as when its cable is pulled. */
  async unplugs(label: string): Promise<void> {
    await this.askBrowser(async (browser) => {
      const { screenInfos } = await browser.send('Emulation.getScreenInfos')
      const screen = screenInfos.find((info) => info.label === label)
      if (screen) await browser.send('Emulation.removeScreen', { screenId: screen.id })
    })
  }

  /** Ends the editor's page as a fault in it would. All pages of the windows have to be asked for anew. */
  async losesEditorPage(): Promise<void> {
    const editor = await this.editor()
    const session = await editor.context().newCDPSession(editor)
    const crashed = editor.waitForEvent('crash')
    // The answer never comes.
    session.send('Page.crash').catch(() => {})
    await crashed
    await this.connectAnew()
  }

  /**
   * A connection takes a window whose page has crashed for dead, also when that page is there again. One that is made
   * too early sees such a window as well: that it doesn't answer is the only sign.
   */
  private async connectAnew(): Promise<void> {
    await until('the windows after their crash', async () => {
      await this.browser?.close()
      return this.connect(RETURN_MS).then(
        () => true,
        () => false,
      )
    })
  }

  private async allAnswer(timeout: number): Promise<void> {
    await Promise.all(this.pages.map((page) => page.waitForFunction(() => true, undefined, { timeout })))
  }

  /** Kills Chromium with all its windows, and waits for the ones that come back. */
  async losesBrowser(): Promise<void> {
    rmSync(join(this.userData, 'debug-port'))
    await this.kills('browser')
    await this.connect()
  }

  /** What reads the program's messages ends, as a closed terminal or a killed `tee` does. */
  losesLogReader(): void {
    this.process.stdout?.destroy()
    this.process.stderr?.destroy()
  }

  /** Kills the processes of all pages, as a system does that runs out of memory. */
  async losesPages(): Promise<void> {
    const screens = this.pages.filter((page) => page.url().includes('/projector.html'))
    await this.kills('renderer')
    await until('the end of the pages', () => screens.every((page) => page.isClosed()))
    await this.connectAnew()
  }

  private async kills(type: 'browser' | 'renderer'): Promise<void> {
    const session = await this.browser!.newBrowserCDPSession()
    const { processInfo } = await session.send('SystemInfo.getProcessInfo')
    for (const { id } of processInfo.filter((info) => info.type === type)) process.kill(id, 'SIGKILL')
  }

  async plugsIn(label: string, left: number, width: number, height: number): Promise<void> {
    await this.askBrowser((browser) =>
      browser.send('Emulation.addScreen', { left, top: 0, width, height, label }),
    )
  }

  private async askBrowser(ask: (session: CDPSession) => Promise<unknown>): Promise<void> {
    const editor = await this.editor()
    const session = await editor.context().newCDPSession(editor)
    await ask(session)
    await session.detach()
  }

  /** The control interface of the cloud services that the program started itself. */
  async services() {
    const url = await (await this.editor()).evaluate(() => environment.platformApiUrl)
    return controlServices(url, CONTROL_SECRET)
  }

  /** Signs in as a person does, except that the code is approved without a second browser. */
  async signIn(email = 'lydia@example.org', name = 'Lydia'): Promise<void> {
    const { code } = await this.startSignIn()
    await (await this.services()).approve(code, email, name)
    await (await this.editor()).getByRole('tablist').first().waitFor({ timeout: startMs() })
    await this.skipsWelcome()
  }

  /** What the program shows for the person at the browser, and the page that it opens there. */
  async startSignIn(): Promise<{ code: string; address: string }> {
    const editor = await this.editor()
    await editor.getByRole('button', { name: '登录' }).click()
    const code = await until('the code to type', () => editor.getByRole('status').first().textContent())
    const opened = join(this.userData, 'opened-addresses')
    const address = await until('the page to sign in on', () => readFile(opened, 'utf8').catch(() => ''))
    return { code: code.trim(), address: address.trim() }
  }

  /** Whoever starts for the first time is welcomed; most stories are about those who know their way. */
  async skipsWelcome(): Promise<void> {
    const editor = await this.editor()
    const isOver = () =>
      editor.evaluate(() => {
        const { preferences } = JSON.parse(localStorage.getItem('selvane-settings') ?? '{}').state ?? {}
        return preferences?.onboarding?.completed === true
      })
    // Nobody is welcomed who has opened a file, and the program looks for that first.
    await until('the welcome, or its end', async () => (await this.isWelcomed()) || (await isOver()))
    if (await this.isWelcomed()) await this.endsWelcome()
  }

  private async isWelcomed(): Promise<boolean> {
    return (await this.editor()).getByRole('button', { name: '空白开始' }).isVisible()
  }

  private async endsWelcome(): Promise<void> {
    const editor = await this.editor()
    await editor.getByRole('button', { name: '空白开始' }).click()
    for (const button of ['下一步', '下一步', '跳过教程，直接开始']) {
      await editor.getByRole('button', { name: button }).click()
    }
    await editor.getByRole('dialog').waitFor({ state: 'detached' })
  }

  private get dialogs(): string {
    return dialogsIn(this.userData)
  }

  /** Answers the next native dialogs, in their order. */
  async answerDialogs(...answers: DialogAnswer[]): Promise<void> {
    await appendFile(this.dialogs, answers.map((answer) => `${JSON.stringify(answer)}\n`).join(''))
  }

  async askedDialogs(): Promise<AskedDialog[]> {
    const text = await readFile(`${this.dialogs}.asked`, 'utf8').catch(() => '')
    return text
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line))
  }

  async writeFile(name: string, content: string | Uint8Array): Promise<string> {
    const path = join(this.userData, name)
    await writeFile(path, content)
    return path
  }

  /** Presses the window's own button in the corner, which no selector reaches: the program ends with it. */
  async closesEditor(): Promise<void> {
    const editor = await this.editor()
    const width = await editor.evaluate(() => innerWidth)
    await editor.mouse.click(width - 20, 15)
    await until('the end of the program', () => !Selvane.running.has(this))
  }

  /** Ends the program as the system does, and waits until it has gone. */
  async quit(): Promise<void> {
    await this.browser?.close().catch(() => {})
    await this.ends('SIGTERM')
  }

  private async ends(signal: NodeJS.Signals): Promise<void> {
    if (this.process.exitCode !== null || this.process.signalCode !== null) return
    const gone = new Promise((resolve) => this.process.once('exit', resolve))
    this.process.kill(signal)
    await gone
  }

  /** What a power cut would leave of the changes that no file holds. */
  unsavedWork(): Promise<string> {
    return readFile(join(this.userData, 'unsaved-work.json'), 'utf8').catch(() => '')
  }

  /** Ends the program as a power cut does: nothing gets a chance to be tidied. */
  async isKilled(): Promise<void> {
    await this.ends('SIGKILL')
    await this.browser?.close().catch(() => {})
  }

  /** The editor's page as a screen reader has it. */
  async describeEditor(): Promise<string> {
    const editor = this.pages.find((page) => page.url().endsWith('/editor.html'))
    if (!editor) return 'nothing'
    const page = await editor
      .locator('body')
      .ariaSnapshot({ timeout: 5000 })
      .catch(() => undefined)
    if (page === undefined) return 'a window that stands still'
    // What nobody has waited for is often the reason.
    const notices = await editor.evaluate(() => globalThis.notices).catch(String)
    const age = await editor.evaluate(() => performance.now()).catch(String)
    return `${page}\nfor ${age} ms, and had said ${JSON.stringify(notices)}`
  }

  async restart(args?: readonly string[]): Promise<Selvane> {
    await this.quit()
    return Selvane.start({ ...this.options, args: args ?? [], userData: this.userData })
  }

  /** Quits and leaves nothing on the disk. */
  async dispose(): Promise<void> {
    await this.quit()
    rmSync(this.userData, { recursive: true, force: true, maxRetries: 5 })
  }
}
