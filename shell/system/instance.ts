import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

export type InstanceMessage =
  | { readonly kind: 'launch'; readonly args: string[]; readonly workingDirectory: string }
  /** For a launcher that gets files from the system, as on macOS. */
  | { readonly kind: 'open-file'; readonly path: string }

const LONGEST_SOCKET_PATH = 100
const ATTEMPTS = 20

/** Where the first instance listens: in its data folder, unless the system allows no path that long. */
export function instanceAddress(userData: string): string {
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\selvane-${name}`
  const path = join(userData, 'instance')
  return Buffer.byteLength(path) <= LONGEST_SOCKET_PATH ? path : join(tmpdir(), `selvane-${name}`)
}

/**
 * Becomes the one instance at this address, or hands the message to the one that is there already.
 * Answers with the way to give the place up, or undefined when the message was handed over.
 */
export async function claimInstance(
  address: string,
  message: InstanceMessage,
  receive: (message: InstanceMessage) => void,
): Promise<(() => void) | undefined> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const server = await listen(address, receive)
    if (server) return () => server.close()
    if (await handOver(address, message)) return undefined
    // Nobody answers: what is there was left behind by an instance that was killed. Two launches at the same
    // moment could both clear it away, so each waits a little differently and looks again.
    if (process.platform !== 'win32') rmSync(address, { force: true })
    await wait(Math.random() * 50)
  }
  throw new Error(`Another instance neither answers nor ends: ${address}`)
}

function listen(address: string, receive: (message: InstanceMessage) => void): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      let text = ''
      socket.setEncoding('utf8')
      socket.on('error', () => {})
      socket.on('data', (part) => {
        text += part
        if (!text.endsWith('\n')) return
        socket.end('taken')
        try {
          receive(JSON.parse(text))
        } catch (error) {
          console.error('Another launch could not be understood:', error)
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

function handOver(address: string, message: InstanceMessage): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.setTimeout(5000, () => socket.destroy())
    socket.on('connect', () => socket.write(`${JSON.stringify(message)}\n`))
    socket.on('data', () => resolve(true))
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(false))
  })
}
