import { createHash } from 'node:crypto'
import { closeSync, lstatSync, mkdirSync, openSync, rmSync, statSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

export type InstanceMessage =
  | { readonly kind: 'launch'; readonly args: string[]; readonly workingDirectory: string }
  /** For a launcher that gets files from the system, as on macOS. */
  | { readonly kind: 'open-file'; readonly path: string }

const LONGEST_SOCKET_PATH = 100
/** It may still be writing a large programme to a slow drive. */
const ENDING_PATIENCE_MS = 60_000
/** An instance that doesn't answer for so long is busy; it will read the message when it has time. */
const ANSWER_PATIENCE_MS = 3000
/** Far longer than any claim takes: whoever held this has been killed. */
const GUARD_LIFE_MS = 10_000

/** Where the first instance listens: in its data folder, unless the system allows no path that long. */
export function instanceAddress(userData: string): string {
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\selvane-${name}`
  const path = join(userData, 'instance')
  return Buffer.byteLength(path) <= LONGEST_SOCKET_PATH ? path : join(privateTemporaryFolder(), name)
}

/** Everybody can write to the common temporary folder, and could answer in our place. */
function privateTemporaryFolder(): string {
  const user = process.getuid?.()
  const folder = join(tmpdir(), `selvane-${user}`)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const { uid, mode } = lstatSync(folder)
  if (uid !== user || (mode & 0o077) !== 0) throw new Error(`${folder} has to belong to you alone`)
  return folder
}

/** Takes another launch's message; false when this instance is ending and nobody is left to act on it. */
type Receive = (message: InstanceMessage) => boolean

/**
 * Becomes the one instance at this address, or hands the message to the one that is there already; one that is just
 * ending is waited for. Answers with the way to give the place up, or undefined when the message was handed over.
 */
export async function claimInstance(
  address: string,
  message: InstanceMessage,
  receive: Receive,
): Promise<(() => void) | undefined> {
  const deadline = Date.now() + ENDING_PATIENCE_MS
  do {
    const leave = process.platform === 'win32' ? undefined : await enterAlone(`${address}.claim`)
    const claimed = await claim(address, message, receive).finally(leave)
    if (claimed !== 'ending') return claimed
    await wait(50)
  } while (Date.now() < deadline)
  throw new Error(`Another instance neither answers nor ends: ${address}`)
}

async function claim(
  address: string,
  message: InstanceMessage,
  receive: Receive,
): Promise<(() => void) | undefined | 'ending'> {
  const server = await listen(address, receive)
  if (server) return () => server.close()
  const answer = await handOver(address, message)
  if (answer !== 'nobody') return answer === 'taken' ? undefined : 'ending'
  // Left behind by an instance that was killed.
  if (process.platform !== 'win32') rmSync(address, { force: true })
  return claim(address, message, receive)
}

/** Two launches at the same moment would each clear away what the other has just put there. */
async function enterAlone(guard: string): Promise<() => void> {
  for (;;) {
    try {
      closeSync(openSync(guard, 'wx'))
      return () => rmSync(guard, { force: true })
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
    const made = statSync(guard, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
    if (Date.now() - made > GUARD_LIFE_MS) rmSync(guard, { force: true })
    await wait(10)
  }
}

function listen(address: string, receive: Receive): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      let text = ''
      socket.setEncoding('utf8')
      socket.on('error', () => {})
      socket.on('data', (part) => {
        text += part
        if (!text.endsWith('\n')) return
        try {
          socket.end(receive(JSON.parse(text)) ? 'taken' : '')
        } catch (error) {
          console.error('Another launch could not be understood:', error)
          socket.end('taken')
        }
      })
    })
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(undefined)
      else reject(error)
    })
    server.listen(address, () => resolve(server.unref()))
  })
}

function handOver(address: string, message: InstanceMessage): Promise<'taken' | 'ending' | 'nobody'> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.on('connect', () => {
      socket.write(`${JSON.stringify(message)}\n`)
      socket.setTimeout(ANSWER_PATIENCE_MS, () => {
        resolve('taken')
        socket.end()
      })
    })
    socket.on('data', () => resolve('taken'))
    socket.on('error', () => resolve('nobody'))
    socket.on('close', () => resolve('ending'))
  })
}
