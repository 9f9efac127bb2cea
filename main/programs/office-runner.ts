import { mkdirSync, statSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { createLane } from '../../bridge/lanes'
import { KnownFailure, say } from '../../bridge/say'
import { getUserDataPath } from '../own-folders'
import { commandExists, runTool } from '../reader/run-tool'
import { profileLog } from './import/profile-log'
import { positiveSetting } from './import/settings'
import { ToolFailure } from './import/tool-failure'
import { keepOfficeOffline } from './office-profile'

interface OfficeRunOptions {
  readonly timeoutMs?: number
  /** Names the run in the profiling log. */
  readonly label?: string
}

interface RunnerSettings {
  readonly locations: readonly string[]
  /** Tried through the system's command search when no location holds the suite. */
  readonly commands: readonly string[]
  readonly commonArguments: (profileUrl: string) => readonly string[]
  readonly locks: readonly string[]
  readonly lockPrefixes: readonly string[]
  readonly timeoutMs: (requested?: number) => number
  /** Whether failures tell everything about the run, or only what went wrong. */
  readonly detailed: boolean
  readonly tails: { readonly stdout: number; readonly stderr: number }
}

const WINDOWS_LOCATIONS = [
  'C:\\Program Files\\LibreOffice\\program\\soffice.com',
  'C:\\Program Files\\LibreOffice\\program\\soffice.exe',
  'C:\\Program Files (x86)\\LibreOffice\\program\\soffice.exe',
]
const MAC_LOCATIONS = ['/Applications/LibreOffice.app/Contents/MacOS/soffice']
const RUN_TIMEOUT_MS = 600_000

const locationsOrElse = (others: readonly string[]) =>
  process.platform === 'win32' ? WINDOWS_LOCATIONS : process.platform === 'darwin' ? MAC_LOCATIONS : others

export const presentationRunner = createRunner({
  locations: locationsOrElse(['/usr/bin/libreoffice', '/usr/bin/soffice', '/usr/local/bin/libreoffice']),
  commands: [],
  commonArguments: (profileUrl) => [
    '--headless',
    `-env:UserInstallation=${profileUrl}`,
    '--nologo',
    '--norestore',
    '--nofirststartwizard',
    '--nocrashreport',
  ],
  locks: ['lock', '.lock', '.lck', 'user/lock', 'user/.lock'],
  lockPrefixes: ['~lock.', '.~lock.'],
  timeoutMs: (requested) => requested ?? positiveSetting('PPT_LIBREOFFICE_TIMEOUT_MS', RUN_TIMEOUT_MS),
  detailed: true,
  tails: { stdout: 4000, stderr: 8000 },
})

export const pdfRunner = createRunner({
  locations: locationsOrElse([
    '/usr/bin/libreoffice',
    '/usr/local/bin/libreoffice',
    '/usr/bin/soffice',
    '/usr/local/bin/soffice',
  ]),
  commands: ['soffice', 'libreoffice'],
  commonArguments: (profileUrl) => [
    '--headless',
    '--nologo',
    '--nolockcheck',
    '--norestore',
    '--invisible',
    `-env:UserInstallation=${profileUrl}`,
  ],
  locks: ['.lock', '.lock.lock', '.~lock'],
  lockPrefixes: ['.~lock'],
  timeoutMs: () => RUN_TIMEOUT_MS,
  detailed: false,
  tails: { stdout: 2000, stderr: 4000 },
})

/** Whether slide decks can be imported. */
export async function checkLibreOffice(): Promise<boolean> {
  return (await presentationRunner.findLibreOffice()) !== null
}

function createRunner(settings: RunnerSettings) {
  async function findLibreOffice(): Promise<string | null> {
    const installed = settings.locations.find(isFile)
    if (installed) return installed
    for (const command of settings.commands) if (await commandExists(command)) return command
    return null
  }

  /** Never fails: a lock that stays makes the suite say so itself. */
  async function cleanupLibreOfficeProfileLocks(profileDir: string): Promise<void> {
    const entries = await readdir(profileDir).catch(() => [])
    const stale = entries.filter((name) => settings.lockPrefixes.some((prefix) => name.startsWith(prefix)))
    await Promise.all(
      [...settings.locks, ...stale].map((name) =>
        rm(path.join(profileDir, name), { force: true }).catch(() => {}),
      ),
    )
  }

  /** Completes when the suite ends well. It doesn't tell whether a file was written: look for it. */
  async function runLibreOffice(
    program: string,
    args: readonly string[],
    options: OfficeRunOptions = {},
  ): Promise<void> {
    const chosenProfile = process.env.LIBREOFFICE_USER_INSTALLATION
    const profileUrl = chosenProfile || getLibreOfficeUserInstallationUrl()
    const profileDir = getLibreOfficeUserInstallationDirFromUrl(profileUrl)
    await enqueueLibreOffice(async () => {
      // Only now, when no other run uses the profile, is a lock certainly a stale one.
      if (profileDir) await cleanupLibreOfficeProfileLocks(profileDir)
      // One that somebody has chosen has settings of its own.
      if (profileDir && !chosenProfile) await keepOfficeOffline(profileDir)
      await runLibreOfficeSpawn(program, [...settings.commonArguments(profileUrl), ...args], {
        ...options,
        profileDir,
      })
    })
  }

  async function runLibreOfficeSpawn(
    program: string,
    args: readonly string[],
    { timeoutMs, label, profileDir }: OfficeRunOptions & { readonly profileDir?: string | null } = {},
  ): Promise<void> {
    const started = performance.now()
    const { isWell, code, stdout, stderr, limit } = await runTool(program, args, {
      timeoutMs: settings.timeoutMs(timeoutMs),
      // Without a UTF-8 locale that is really installed, the suite finds no file with a Chinese name.
      env: process.platform === 'linux' ? { ...process.env, LC_ALL: 'C.UTF-8' } : process.env,
    })
    const time = (performance.now() - started).toFixed(1)
    if (label) profileLog(`${label} done`, { elapsedMs: Number(time) })
    if (isWell) return
    const isTooSlow = limit === 'file-too-slow'
    if (isTooSlow && !settings.detailed) throw new KnownFailure(say('pages-too-slow', { time }))
    const reason = isTooSlow ? say('deck-too-slow', { time }) : say(limit ?? 'office-failed')
    const details = [
      limit ? reason.message : say('office-ended-badly', { code: String(code) }).message,
      `cmd=${program}`,
      `args=${JSON.stringify(args)}`,
      ...(settings.detailed && !isTooSlow ? [`elapsedMs=${time}`] : []),
      ...(settings.detailed && profileDir ? [`profileDir=${profileDir}`] : []),
      ...(stdout ? ['stdoutTail:', stdout.slice(-settings.tails.stdout)] : []),
      ...(stderr ? ['stderrTail:', stderr.slice(-settings.tails.stderr)] : []),
      '',
    ]
    throw new ToolFailure(reason, details.join('\n'))
  }

  return { findLibreOffice, runLibreOffice, runLibreOfficeSpawn, cleanupLibreOfficeProfileLocks }
}

/** Every run of the suite takes its turn, whoever asks: they share one profile, which admits one at a time. */
export const enqueueLibreOffice = createLane(1)

/** A profile of our own, so that the user's open documents and settings stay untouched. */
export function getLibreOfficeUserInstallationUrl(): string {
  const folder = path.join(getUserDataPath(), 'libreoffice-profile')
  mkdirSync(folder, { recursive: true })
  return `${pathToFileURL(folder)}/`
}

export function getLibreOfficeUserInstallationDirFromUrl(url: string): string | null {
  try {
    return path.normalize(fileURLToPath(url))
  } catch {
    return null
  }
}

function isFile(location: string): boolean {
  return statSync(location, { throwIfNoEntry: false })?.isFile() ?? false
}
