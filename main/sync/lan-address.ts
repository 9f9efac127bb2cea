import { networkInterfaces } from 'node:os'

/** Networks that only reach programs of this computer, or its owner's other computers. */
const VIRTUAL = /vethernet|hyper-v|virtualbox|vmware|wsl|docker|loopback|tailscale/i

type Interfaces = ReturnType<typeof networkInterfaces>

/** The address under which phones in the room most likely reach this computer. */
export function getLocalIPAddress(interfaces: Interfaces = networkInterfaces()): string {
  const candidates = Object.entries(interfaces).flatMap(([name, addresses = []]) =>
    addresses
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address }) => ({ address, score: scoreName(name) + scoreAddress(address) })),
  )
  // Of equals the one that the system lists first.
  const [best] = candidates.toSorted((one, other) => other.score - one.score)
  return best?.address ?? '127.0.0.1'
}

function scoreName(name: string): number {
  const isReal = VIRTUAL.test(name) ? 0 : 5
  if (/wlan|wi-?fi/i.test(name)) return isReal + 3
  return /ethernet/i.test(name) ? isReal + 2 : isReal
}

function scoreAddress(address: string): number {
  if (address.startsWith('192.168.')) return 30
  if (address.startsWith('10.')) return 20
  return /^172\.(1[6-9]|2\d|3[01])\./.test(address) ? 10 : 0
}
