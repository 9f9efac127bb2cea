import type { IncomingMessage } from 'node:http'
import { BlockList, isIP, isIPv6 } from 'node:net'
import { networkInterfaces } from 'node:os'

/**
 * Who may ask for anything here: the people in the room. A page of the wide world that somebody has open in the same
 * network could otherwise ask in their name, or give this computer a name of its own and then read the answers.
 */
export function isFromThisNetwork({ headers }: Pick<IncomingMessage, 'headers'>): boolean {
  const host = readHost(`http://${headers.host}`)
  if (!host || !(isIP(host) || isLocalName(host))) return false
  return headers.origin === undefined || isLocalPage(headers.origin, host)
}

/** Whether a browser sent this from a page of this very service. */
export function isFromOwnPage({ headers }: Pick<IncomingMessage, 'headers'>): boolean {
  const { origin = '', host } = headers
  return URL.canParse(origin) && new URL(origin).host === host
}

/** Pages for phones may come from other computers: whoever has them chooses this one from a list. */
function isLocalPage(origin: string, ownHost: string): boolean {
  const host = readHost(origin)
  if (!host) return false
  return host === ownHost || (isIP(host) ? isLocalAddress(host) : isLocalName(host))
}

function readHost(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const { protocol, hostname } = new URL(address)
  return /^https?:$/.test(protocol) ? hostname.replace(/^\[|\]$|\.$/g, '') : undefined
}

/** Endings that nobody can register for a place of the wide world. */
const LOCAL_NAME = /^[^.]+$|\.(local|localhost|localdomain|lan|home|home\.arpa|internal|intranet|corp)$/

const isLocalName = (name: string) => LOCAL_NAME.test(name)

const PRIVATE_NETWORKS = [
  '10.0.0.0/8',
  '172.16.0.0/12',
  '192.168.0.0/16',
  '100.64.0.0/10',
  '169.254.0.0/16',
  '127.0.0.0/8',
  'fc00::/7',
  'fe80::/10',
  '::1/128',
]

function isLocalAddress(address: string): boolean {
  // Some networks give their computers addresses of the wide world.
  const own = Object.values(networkInterfaces()).flatMap((addresses) =>
    (addresses ?? []).flatMap(({ cidr }) => cidr ?? []),
  )
  const networks = new BlockList()
  for (const network of [...PRIVATE_NETWORKS, ...own]) {
    const [start, length] = network.split('/')
    networks.addSubnet(start, Number(length), familyOf(start))
  }
  return networks.check(address, familyOf(address))
}

const familyOf = (address: string) => (isIPv6(address) ? 'ipv6' : 'ipv4')
