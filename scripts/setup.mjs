// Brings a fresh machine to the point where the program can run. Uses nothing but Node itself,
// because it runs before any package is installed.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

export const projectRoot = dirname(dirname(fileURLToPath(import.meta.url)))

const stamps = join(projectRoot, 'node_modules', '.selvane')

/** What the program uses of the system, with the Debian package that brings it. */
const systemTools = [
  {
    commands: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'],
    setting: 'SELVANE_CHROMIUM',
    package: 'chromium',
    use: 'the windows',
  },
  { commands: ['soffice', 'libreoffice'], package: 'libreoffice-impress-nogui', use: 'slide decks' },
  { commands: ['mutool'], package: 'mupdf-tools', use: 'PDF pages' },
  { commands: ['pdftocairo'], package: 'poppler-utils', use: 'PDF pages' },
  { commands: ['ffmpeg'], package: 'ffmpeg', use: 'video thumbnails' },
  { commands: ['fc-list'], package: 'fontconfig', use: 'the font list' },
  { commands: ['xrandr'], package: 'x11-xserver-utils', use: 'which display is built in' },
]

export const say = (text) => console.log(`[set-up] ${text}`)

function isOnPath(command) {
  const names = process.platform === 'win32' ? [`${command}.exe`, `${command}.cmd`] : [command]
  return (process.env.PATH ?? '')
    .split(delimiter)
    .some((folder) => names.some((name) => existsSync(join(folder, name))))
}

function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: projectRoot, stdio: 'inherit', ...options })
  if (error || status !== 0) {
    throw new Error(
      `"${command} ${args.join(' ')}" ${error ? `could not run: ${error.message}` : `ended with code ${status}`}`,
    )
  }
}

function missingPackages() {
  const missing = systemTools
    .filter((tool) => !(tool.setting && process.env[tool.setting]) && !tool.commands.some(isOnPath))
    .map((tool) => tool.package)
  const hasChineseFont = ['/usr/share/fonts/opentype/noto', '/usr/share/fonts/noto-cjk'].some(
    (folder) => existsSync(folder) && readdirSync(folder).some((name) => name.includes('CJK')),
  )
  if (!hasChineseFont) missing.push('fonts-noto-cjk')
  if (!existsSync('/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf')) missing.push('fonts-noto-color-emoji')
  return missing
}

/**
 * Debian's packages are installed where we may; elsewhere one line names them and the program does without.
 * Answers the ones that are still missing.
 */
function installSystemPackages() {
  if (process.platform !== 'linux') return []
  const missing = missingPackages()
  if (missing.length === 0) return []
  if (installDebianPackages(missing)) return []
  say(`please install: ${missing.join(' ')}   (Debian and Ubuntu: sudo apt-get install ${missing.join(' ')})`)
  return missing
}

const mayInstallPackages = () => process.getuid?.() === 0 && isOnPath('apt-get')

/** Answers whether the packages are there now. */
export function installDebianPackages(packages) {
  if (!mayInstallPackages()) return false
  say(`installing system packages: ${packages.join(' ')}`)
  const aptGet = (...args) => {
    const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    return (
      spawnSync('apt-get', args, { env: environment, stdio: ['ignore', 'ignore', 'inherit'] }).status === 0
    )
  }
  const install = () => aptGet('install', '-y', '-qq', '--no-install-recommends', ...packages)
  // The package lists of a fresh machine may be missing or too old.
  return install() || (aptGet('update', '-qq') && install())
}

const readStamp = (name) => {
  try {
    return readFileSync(join(stamps, name), 'utf8')
  } catch {
    return ''
  }
}

function writeStamp(name, value) {
  mkdirSync(stamps, { recursive: true })
  writeFileSync(join(stamps, name), value)
}

export function installNpmPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(projectRoot, 'package-lock.json')))
    .digest('hex')
  const wanted = `${lock} ${process.version}`
  if (readStamp('packages') === wanted) return
  say('installing npm packages (the first time takes two to three minutes)')
  run(
    process.platform === 'win32' ? 'npm.cmd' : 'npm',
    ['ci', '--no-audit', '--no-fund', '--loglevel=error'],
    {
      shell: process.platform === 'win32',
    },
  )
  writeStamp('packages', wanted)
}

const sourceFolders = ['bridge', 'main', 'renderer', 'shell', 'services', 'scripts']

/** Names, sizes and times of all sources: quick to read, and different after any edit. */
function sourceFingerprint() {
  const hash = createHash('sha256').update(readStamp('packages'))
  const visit = (folder) => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) visit(path)
      else if (!/\.test\.tsx?$/.test(entry.name)) {
        const { size, mtimeMs } = statSync(path)
        hash.update(`${path} ${size} ${mtimeMs}\n`)
      }
    }
  }
  for (const folder of sourceFolders) visit(join(projectRoot, folder))
  return hash.digest('hex')
}

/** Builds what this file of `dist` belongs to, unless it was built from the same sources. */
export async function buildWhenChanged(file, stamp, build) {
  const fingerprint = sourceFingerprint()
  if (readStamp(stamp) === fingerprint && existsSync(join(projectRoot, 'dist', file))) return
  await build()
  writeStamp(stamp, fingerprint)
}

export function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 17))
    throw new Error(`Node.js 20.17 or newer is needed, this is ${process.version}`)
}

/** Everything the program needs, each step only when it is needed. Answers the system packages that are missing. */
export async function setUp() {
  const stillMissing = await setUpSources()
  await buildProgram()
  return stillMissing
}

/** The same without the build, which most tests do without. */
export async function setUpSources() {
  requireNode()
  const stillMissing = installSystemPackages()
  installNpmPackages()
  const { prepareBibles } = await import('./prepare-bibles.mjs')
  await prepareBibles()
  return stillMissing
}

export const buildProgram = () =>
  buildWhenChanged('main/app.js', 'build', () => {
    say('building the program')
    // Whoever has built keeps hundreds of megabytes, and this process lives as long as the program that it starts.
    run(process.execPath, [join(projectRoot, 'scripts/build.mjs')])
  })

/**
 * For work with Vite, which otherwise leaves a development process behind: the pages built in it hold a slow React,
 * and the program started from it shows the browser's hints on the screens.
 */
export async function inProduction(work) {
  const before = process.env.NODE_ENV
  process.env.NODE_ENV = 'production'
  try {
    return await work()
  } finally {
    if (before === undefined) delete process.env.NODE_ENV
    else process.env.NODE_ENV = before
  }
}

/** Reads TypeScript for as long as a script runs: what it calls may import more at any time. */
let sources

/** Answers what a TypeScript file of the project exports. */
export function importSource(path) {
  return inProduction(async () => {
    sources ??= startSources()
    return (await sources).environments.ssr.runner.import(path)
  })
}

async function startSources() {
  const { createServer } = await import('vite')
  return createServer({
    root: projectRoot,
    logLevel: 'error',
    configFile: false,
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  })
}

export async function closeSources() {
  await (await sources)?.close()
  sources = undefined
}

/** Whether Node was started with this very script, and didn't import it. */
export function isStartedDirectly(moduleAddress) {
  const [, script] = process.argv
  return (
    script !== undefined && existsSync(script) && pathToFileURL(realpathSync(script)).href === moduleAddress
  )
}

/** Runs a built program with what was given to this script, and ends with it. */
export function runBuilt(file) {
  const program = spawn(process.execPath, [join(projectRoot, 'dist', file), ...process.argv.slice(2)], {
    cwd: process.env.INIT_CWD ?? process.cwd(),
    stdio: 'inherit',
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal))
  // A signal to npm ends npm and its shell, and never gets here.
  const npmShell = process.ppid
  setInterval(() => process.ppid !== npmShell && program.kill(), 500).unref()
  program.on('exit', (code) => {
    process.exitCode = code ?? 1
  })
}

/** Runs a script's work; a failure ends in one clear line instead of a stack trace. */
export async function runScript(work) {
  try {
    await work()
  } catch (error) {
    console.error(`[selvane] ${error instanceof Error ? error.message : error}`)
    process.exitCode = 1
  } finally {
    await closeSources()
  }
}
