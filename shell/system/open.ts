import { spawn } from 'node:child_process'
import { appendFileSync } from 'node:fs'
import { settings } from '../settings'

/** The system's own command for "open this with whatever is meant for it". */
function openCommand(target: string): [program: string, args: string[]] {
  if (process.platform === 'darwin') return ['open', [target]]
  // Not `cmd /c start`, which would read characters of an address as commands.
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', target]]
  return ['xdg-open', [target]]
}

function openInSystem(target: string): Promise<void> {
  const record = settings.openedAddresses
  if (record) {
    appendFileSync(record, `${target}\n`)
    return Promise.resolve()
  }
  const [program, args] = openCommand(target)
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'], detached: true })
    let message = ''
    child.stderr.on('data', (part) => {
      message = (message + part).slice(-1000)
    })
    child.on('error', (error) => reject(new Error(`"${program}" could not be started: ${error.message}`)))
    child.on('exit', (code) => {
      if (code) reject(new Error(message.trim() || `"${program}" ended with code ${code}`))
      else resolve()
    })
    // Some systems start the other program inside this command, which then stays as long as that program.
    setTimeout(resolve, 3000).unref()
    child.unref()
  })
}

/** The last is Windows' own: pages of its settings. Any other kind could start a program on this computer. */
const OPENED = /^(https?|mailto|ms-settings):$/

/** Hands such an address to the system. Fails with the system's message when it is refused. */
export async function openExternal(address: string): Promise<void> {
  const { protocol, href } = new URL(address)
  if (!OPENED.test(protocol)) throw new Error(`Addresses of this kind are not opened: ${protocol}`)
  await openInSystem(href)
}

/** Opens a file or folder with the program meant for it; answers an empty text, or what went wrong. */
export async function openPath(path: string): Promise<string> {
  try {
    await openInSystem(path)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}
