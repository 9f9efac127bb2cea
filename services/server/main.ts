// What `npm run platform` runs: the cloud platform for programs on other computers, and what its keeper does with it.
import { randomInt } from 'node:crypto'
import { statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { signOutEverywhere } from '../accounts/devices'
import { protectPassword, setPassword } from '../accounts/passwords'
import { openData } from '../app'
import { DamagedDatabase, type PlatformDatabase, requirePlatform } from '../database'
import { newAdmission } from '../users/invitations'
import { backUp } from './backup'
import { restore } from './restore'
import { readSettings, type ServerSettings } from './settings'
import { startServer } from './start'

const say = (text: string) => console.log(`[platform] ${text}`)

const HELP = `npm run platform                        starts the platform
npm run platform -- invite              makes a code for one new account
npm run platform -- password ana@…      gives an account a new password, also one that is blocked, and signs it out
npm run platform -- sign-out ana@…      signs an account out on every computer, also on a stolen one
npm run platform -- backup FOLDER       copies everything, while the platform runs
npm run platform -- restore FOLDER      brings a backup back, while the platform is stopped`

type Command = (settings: ServerSettings, argument?: string) => Promise<void>

/**
 * The keys are the words typed after `--`, which run looks up here. The commands wrapped in
 * withData get an open database; backup and restore work on whole folders instead.
 */
const commands: Readonly<Record<string, Command>> = {
  invite: withData(async (database) => {
    say(`invitation code, good for one account and seven days: ${newAdmission(database)}`)
  }),
  password: withData(async (database, email) => {
    const person = personOf(database, email)
    const password = easyPassword()
    // Only what protectPassword makes of it goes to setPassword. The password itself is printed
    // below for the keeper to pass on, and this code keeps it nowhere else.
    setPassword(database, person, await protectPassword(password))
    say(`the new password of ${email}: ${password}`)
    say('every computer with this account has to sign in again')
  }),
  'sign-out': withData(async (database, email) => {
    const count = signOutEverywhere(database, personOf(database, email))
    say(`${email} was signed in ${count} times, and is nowhere now`)
  }),
  async backup({ folder, bucket }, target) {
    if (!target) throw new Error('name a folder for the copy')
    const copy = resolve(target)
    const { copied, missing } = await backUp(folder, copy)
    say(`copied to ${copy}: the database and ${copied} new files`)
    // With a bucket the count of missing files isn't told, because the files aren't expected in
    // the folder: the keeper has to copy the bucket separately.
    if (bucket) say('the files themselves lie in the bucket: copy that, too')
    else if (missing) say(`${missing} files are missing on the platform itself`)
    // Equal device numbers mean one file system for both folders. This has to come after backUp,
    // since statSync throws for a folder that doesn't exist yet.
    if (statSync(copy).dev === statSync(folder).dev)
      say('the copy lies on the same disk as the platform: if the disk fails, both are gone')
  },
  // Goes without withData, because restore puts another database in this place and refuses while a
  // running platform holds the old one.
  async restore({ folder, bucket }, copy) {
    if (!copy) throw new Error('name the folder of the backup')
    const { copied, missing, aside } = await restore(resolve(copy), folder)
    say(`restored to ${folder}: the database and ${copied} files`)
    if (missing && !bucket) say(`${missing} files are missing in the backup`)
    // Nothing is set aside where there was no database and no file that the backup lacks, as in a
    // new folder.
    if (aside) say(`what was there before lies in ${aside}: delete it when all is well`)
  },
}

/** For what changes a platform that is there, whether it runs or not. */
function withData(work: (database: PlatformDatabase, argument?: string) => Promise<void>): Command {
  return async ({ folder }, argument) => {
    requirePlatform(folder)
    const database = openData(folder)
    try {
      // Without the await, finally would close the database while the work is still going on. An
      // error passes through and the database is closed all the same.
      await work(database, argument)
    } finally {
      database.close()
    }
  }
}

function personOf(database: PlatformDatabase, email = ''): string {
  const person = database.prepare('SELECT id FROM users WHERE email = ?').pluck().get(email)
  // With no matching row get answers undefined, so an unknown address ends the command before it
  // has changed anything.
  if (typeof person !== 'string') throw new Error(`there is no account with the address "${email}"`)
  return person
}

/** Easy to say on the telephone: four groups without letters that are taken for one another. */
function easyPassword(): string {
  const letters = 'abcdefghkmnpqrstuvwxyz23456789'
  // randomInt leaves out its upper bound, so the index runs from 0 to 29 for the 30 characters.
  // Sixteen draws give about 78 bits.
  const group = () => Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('')
  return [group(), group(), group(), group()].join('-')
}

async function run(name: string, argument?: string): Promise<void> {
  const command = commands[name]
  // Stands before readSettings, so the help also appears when the settings are wrong.
  if (!command) return console.log(HELP)
  await command(readSettings(process.env), argument)
}

async function start(): Promise<void> {
  const settings = readSettings(process.env)
  const { folder, url, tls, isBehindProxy, host, port } = settings
  const { firstInvitation, stop } = await startServer(settings, {
    resourcesFolder: join(import.meta.dirname, '../../resources'),
    controlSecret: process.env.SELVANE_SERVICES_CONTROL || undefined,
  })
  say(`Selvane's platform answers at ${url}`)
  say(`everything lies in ${folder}`)
  if (isBehindProxy) say(`waiting for the proxy at ${host}:${port}`)
  else if (!tls) say('without a certificate it serves this local network only')
  const { protocol, port: announced = '' } = new URL(url)
  const wanted = Number(announced) || (protocol === 'https:' ? 443 : 80)
  if (!isBehindProxy && wanted !== port)
    say(`programs look for it at port ${wanted}: pass that on to ${port}, or set PLATFORM_LISTEN=${wanted}`)
  if (firstInvitation) say(`the first account takes this invitation code: ${firstInvitation}`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    // The handler serves once per signal. If stopping hangs, the same signal a second time ends
    // the process at once.
    process.once(signal, () => {
      stop().then(
        () => process.exit(),
        () => process.exit(1),
      )
    })
  }
}

const [name, argument] = process.argv.slice(2)
try {
  // Without a name the platform starts, and this resolves as soon as it answers; the open server
  // keeps the process alive.
  await (name ? run(name, argument) : start())
} catch (error) {
  console.error(`[platform] ${(error as Error).message}`)
  if (error instanceof DamagedDatabase)
    console.error('[platform] bring its last backup back: npm run platform -- restore FOLDER-OF-THE-BACKUP')
  // Sets the code rather than calling process.exit, so that what is still being written gets out.
  process.exitCode = 1
}
