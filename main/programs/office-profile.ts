import { mkdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'

/** A place of this computer where nobody answers. */
const NOBODY = { name: '127.0.0.1', port: 9 }

const SETTINGS = [
  ['ooInetProxyType', 2], // through the proxies named here, whatever the system says
  ['ooInetNoProxy', ''],
  ...['HTTP', 'HTTPS', 'FTP'].flatMap((protocol) => [
    [`ooInet${protocol}ProxyName`, NOBODY.name],
    [`ooInet${protocol}ProxyPort`, NOBODY.port],
  ]),
]
  .map(
    ([name, value]) =>
      `<item oor:path="/org.openoffice.Inet/Settings"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>\n`,
  )
  .join('')

const [START, END] = [
  '<?xml version="1.0" encoding="UTF-8"?>\n' +
    '<oor:items xmlns:oor="http://openoffice.org/2001/registry" xmlns:xs="http://www.w3.org/2001/XMLSchema" ' +
    'xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">\n',
  '</oor:items>',
]

/**
 * Slides can name pictures on other computers, and the office suite fetches them without a question: their owner would
 * learn who opens the deck, and when. With a proxy that isn't there it reaches nobody.
 */
export async function keepOfficeOffline(profileDir: string): Promise<void> {
  const file = path.join(profileDir, 'user', 'registrymodifications.xcu')
  const current = await readFile(file, 'utf8').catch(() => '')
  if (current.includes(SETTINGS.slice(0, SETTINGS.indexOf('\n')))) return
  await mkdir(path.dirname(file), { recursive: true })
  // The last word counts, and the suite writes its own settings into the same file.
  const others = current.includes(END) ? current.slice(0, current.lastIndexOf(END)) : START
  await writeFile(file, others + SETTINGS + END)
}
