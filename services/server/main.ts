// What `npm run platform` runs: the cloud platform for programs on other computers, and what its keeper does with it.
import { randomInt } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { protectPassword, setPassword } from '../accounts/passwords'
import { openData } from '../app'
import type { PlatformDatabase } from '../database'
import { newAdmission } from '../users/invitations'
import { backUp } from './backup'
import { readSettings, type ServerSettings } from './settings'
import { startServer } from './start'

const say = (text: string) => console.log(`[platform] ${text}`)

const HELP = `npm run platform                        starts the platform
npm run platform -- invite              makes a code for one new account
npm run platform -- password ana@…      gives an account a new password, also one that is blocked
npm run platform -- backup FOLDER       copies everything, while the platform runs`

const commands: Readonly<
  Record<string, (database: PlatformDatabase, settings: ServerSettings, argument?: string) => Promise<void>>
> = {
  async invite(database) {
    say(`invitation code, good for one account and seven days: ${newAdmission(database)}`)
  },
  async password(database, _settings, email) {
    const person = database
      .prepare('SELECT id FROM users WHERE email = ?')
      .pluck()
      .get(email ?? '')
    if (typeof person !== 'string') throw new Error(`there is no account with the address "${email ?? ''}"`)
    const password = easyPassword()
    setPassword(database, person, await protectPassword(password))
    say(`the new password of ${email}: ${password}`)
  },
  async backup(database, { folder, bucket }, target) {
    if (!target) throw new Error('name a folder for the copy')
    const count = await backUp(database, folder, resolve(target))
    say(`copied to ${resolve(target)}: the database and ${count} new files`)
    if (bucket) say('the files themselves lie in the bucket: copy that, too')
  },
}

/** Easy to say on the telephone: four groups without letters that are taken for one another. */
function easyPassword(): string {
  const letters = 'abcdefghkmnpqrstuvwxyz23456789'
  const group = () => Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('')
  return [group(), group(), group(), group()].join('-')
}

async function run(name: string, argument?: string): Promise<void> {
  const command = commands[name]
  if (!command) return console.log(HELP)
  const settings = readSettings(process.env)
  mkdirSync(settings.folder, { recursive: true, mode: 0o700 })
  const database = openData(settings.folder)
  try {
    await command(database, settings, argument)
  } finally {
    database.close()
  }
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
  if (firstInvitation) say(`the first account takes this invitation code: ${firstInvitation}`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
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
  await (name ? run(name, argument) : start())
} catch (error) {
  console.error(`[platform] ${(error as Error).message}`)
  process.exitCode = 1
}
