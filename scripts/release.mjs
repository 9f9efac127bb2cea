// npm run release [-- NOTES.txt]: packs this version as an archive that needs only a browser on its machine, and the
// announcement with which installed copies find it. Both go to dist/release; put them on the feed's server as they are.
import { spawnSync } from 'node:child_process'
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto'
import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { projectRoot, runScript, say, setUp } from './setup.mjs'

const dist = join(projectRoot, 'dist')
const out = process.env.SELVANE_RELEASE_FOLDER ?? join(dist, 'release')

/** Built into the copies, so that nobody has to set anything. Without it each computer serves itself. */
const platform = process.env.PLATFORM_API_URL?.replace(/\/+$/, '')
const updates = `${platform ?? 'http://127.0.0.1:18456'}/updates`
const feed = (process.env.SELVANE_UPDATE_FEED ?? updates).replace(/\/+$/, '')

/** Whether the copies will take updates from there: over a safe line, from their platform, or from their own computer. */
const isFeedTaken = () =>
  feed.startsWith('https:') ||
  new URL(feed).origin === new URL(updates).origin ||
  ['127.0.0.1', 'localhost'].includes(new URL(feed).hostname)

/** The makers' key. Keep it: installed copies take updates from nobody else. */
function releaseKey() {
  const path = process.env.SELVANE_RELEASE_KEY ?? join(projectRoot, 'release-key.pem')
  if (!existsSync(path)) {
    const { privateKey } = generateKeyPairSync('ed25519')
    writeFileSync(path, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
    say(`made a new release key: ${path}`)
  }
  return createPrivateKey(readFileSync(path))
}

/** The installed packages that the main process names, however it loads them, with all that they need themselves. */
function neededPackages() {
  const main = join(dist, 'main')
  const program = readdirSync(main, { recursive: true })
    .filter((name) => name.endsWith('.js'))
    .map((name) => readFileSync(join(main, name), 'utf8'))
    .join('\n')
  const installed = Object.keys(JSON.parse(readFileSync(join(projectRoot, 'package.json'))).dependencies)
  const named = installed.filter((name) => new RegExp(`["'\`]${name}["'\`/]`).test(program))
  const needed = new Set()
  const waiting = named.map((name) => [name, projectRoot])
  for (const [name, from] of waiting) {
    const folder = findPackage(name, from)
    // Optional ones are there for other systems.
    if (!folder || needed.has(folder)) continue
    needed.add(folder)
    const { dependencies, optionalDependencies } = JSON.parse(readFileSync(join(folder, 'package.json')))
    for (const other of Object.keys({ ...dependencies, ...optionalDependencies }))
      waiting.push([other, folder])
  }
  return [...needed]
}

function findPackage(name, from) {
  for (let folder = from; folder.startsWith(projectRoot); folder = dirname(folder)) {
    const found = join(folder, 'node_modules', name)
    if (existsSync(join(found, 'package.json'))) return found
  }
  return null
}

await runScript(async () => {
  if (process.platform === 'win32') throw new Error('releases are packed on Linux and macOS')
  if (!isFeedTaken())
    throw new Error(`copies would take no updates from ${feed}: it has to begin with https:`)
  await setUp()
  const { version } = JSON.parse(readFileSync(join(projectRoot, 'package.json')))
  const key = releaseKey()
  const target = `${process.platform}-${process.arch}`
  const archive = `selvane-${version}-${target}.tar.gz`
  const root = join(out, 'selvane')
  const home = join(root, 'versions', version)

  say(`packing ${archive}`)
  rmSync(out, { recursive: true, force: true })
  mkdirSync(home, { recursive: true })
  for (const part of readdirSync(dist).filter((name) => !['release', 'platform'].includes(name))) {
    cpSync(join(dist, part), join(home, 'dist', part), {
      recursive: true,
      filter: (path) => !path.endsWith('.map'),
    })
  }
  cpSync(join(projectRoot, 'resources'), join(home, 'resources'), { recursive: true })
  copyFileSync(join(projectRoot, 'package.json'), join(home, 'package.json'))
  for (const folder of neededPackages()) {
    cpSync(folder, join(home, folder.slice(projectRoot.length)), {
      recursive: true,
      dereference: true,
      // Packages inside it come by themselves when they are needed; sources of native ones aren't.
      filter: (path) => !/\/(node_modules|deps|obj\.target)$/.test(path.slice(folder.length)),
    })
  }
  copyFileSync(process.execPath, join(home, 'node'))
  chmodSync(join(home, 'node'), 0o755)
  const publicKey = createPublicKey(key).export({ type: 'spki', format: 'pem' })
  writeFileSync(join(home, 'release.json'), JSON.stringify({ version, feed, platform, publicKey }, null, 2))
  copyFileSync(join(projectRoot, 'scripts/release/selvane.sh'), join(root, 'selvane'))
  chmodSync(join(root, 'selvane'), 0o755)
  writeFileSync(join(root, 'current'), `${version}\n`)

  const { status } = spawnSync('tar', ['-czf', archive, 'selvane'], { cwd: out, stdio: 'inherit' })
  if (status !== 0) throw new Error('the archive could not be written')
  rmSync(root, { recursive: true })

  const bytes = readFileSync(join(out, archive))
  const notes = process.argv[2]
  const content = JSON.stringify({
    version,
    releaseDate: new Date().toISOString(),
    ...(notes && { releaseNotes: readFileSync(notes, 'utf8') }),
    files: {
      [target]: {
        path: archive,
        size: statSync(join(out, archive)).size,
        sha256: createHash('sha256').update(bytes).digest('hex'),
      },
    },
  })
  const signature = sign(null, Buffer.from(content), key).toString('base64')
  writeFileSync(join(out, 'latest.json'), JSON.stringify({ content, signature }))
  say(`done: ${join(out, archive)} (${Math.round(bytes.length / 1e6)} MB) and latest.json`)
})
