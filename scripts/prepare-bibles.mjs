// Makes the databases of the Bible versions that ship with the program; the set-up calls it.
// node scripts/prepare-bibles.mjs RCUV.txt: adds a version of your own from a text file (see docs/bibles.md).
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import {
  importSource,
  installDebianPackages,
  isStartedDirectly,
  projectRoot,
  runScript,
  say,
} from './setup.mjs'

const folder = join(projectRoot, 'resources/bible')
const recordFile = join(folder, '.made.json')
const recipe = join(projectRoot, 'scripts/bibles')

/** The Union Version: its text, and the codes of the versions made from it in both scripts. */
const chineseText = join(folder, 'CUVSO')
const chineseVersions = ['CUVSO', 'CUVTO']

const debianPackages = ['sword-text-kjv', 'sword-text-web', 'libsword-utils']
const englishVersions = [
  { code: 'KJV', module: 'engKJV2006eb', name: 'King James Version' },
  { code: 'WEB', module: 'engWEB2015eb', name: 'World English Bible' },
]

/** Versions that the program fetches when somebody chooses them, from the local services if no others are set. */
const publishedFolder = join(projectRoot, 'resources/published/bible')
const publishedVersions = ['WEB']

/** Only what is missing or was made from something else is made. */
export async function prepareBibles() {
  const made = readRecord()
  const isMade = (code, source) => made[code] === source && existsSync(databaseOf(code))
  const recipeMark = fingerprint([
    ...readdirSync(recipe).map((name) => join(recipe, name)),
    join(projectRoot, 'main/library/bible-writer.ts'),
    join(projectRoot, 'bridge/canon.ts'),
  ])
  const chineseSource =
    recipeMark + fingerprint(readdirSync(chineseText).map((name) => join(chineseText, name)))
  const needsChinese = !chineseVersions.every((code) => isMade(code, chineseSource))
  const english = englishVersions.filter(({ code }) => !isMade(code, recipeMark))
  // Without a network the packages can't be had, and every start would wait for them.
  const today = new Date().toDateString()
  if (!needsChinese && (english.length === 0 || made.missedOn === today)) return

  say('preparing the Bible versions')
  const { makeChineseVersions, makeFromSwordText } = await loadRecipe()
  if (needsChinese) {
    const [simplified, traditional] = chineseVersions
    const missing = makeChineseVersions(chineseText, databaseOf(simplified), {
      dbPath: databaseOf(traditional),
      name: '和合本（繁體）',
      englishName: 'Chinese Union Version (Traditional)',
    })
    if (missing) say(`the Chinese Bible doesn't have yet: ${missing}`)
    for (const code of chineseVersions) made[code] = chineseSource
  }
  delete made.missedOn
  for (const { code, module, name } of english) {
    const text = readModule(module) ?? (installDebianPackages(debianPackages) ? readModule(module) : null)
    if (!text) {
      say(
        `${english.map((version) => version.name).join(' and ')} are left out: they are made from Debian's packages ${debianPackages.join(' ')}`,
      )
      made.missedOn = today
      break
    }
    makeFromSwordText(text, name, databaseOf(code))
    // Earlier set-ups have put it among the shipped ones.
    if (publishedVersions.includes(code)) rmSync(join(folder, `${code}.db`), { force: true })
    made[code] = recipeMark
  }
  writeFileSync(recordFile, JSON.stringify(made))
}

/** Adds a version to this user's own, under the name of its text file. */
async function addVersion(textPath) {
  const { makeFromPlainText, getOwnVersionPath } = await loadRecipe()
  const path = getOwnVersionPath(basename(textPath, '.txt'))
  makeFromPlainText(textPath, path)
  say(`added ${path}`)
}

const databaseOf = (code) => join(publishedVersions.includes(code) ? publishedFolder : folder, `${code}.db`)

const loadRecipe = () => importSource(join(recipe, 'make-version.ts'))

function readRecord() {
  try {
    return JSON.parse(readFileSync(recordFile, 'utf8'))
  } catch {
    return {}
  }
}

/** A database only opens with the key that it was made with. */
function fingerprint(paths) {
  const hash = createHash('sha256').update(process.env.SELVANE_DATABASE_KEY ?? '')
  for (const path of paths) hash.update(readFileSync(path))
  return hash.digest('hex')
}

function readModule(module) {
  const { status, stdout } = spawnSync('mod2imp', [module], { encoding: 'utf8', maxBuffer: 100_000_000 })
  return status === 0 && stdout.includes('$$$') ? stdout : null
}

if (isStartedDirectly(import.meta.url)) {
  const [textPath] = process.argv.slice(2)
  await runScript(() => (textPath ? addVersion(textPath) : prepareBibles()))
}
