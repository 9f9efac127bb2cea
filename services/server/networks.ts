import { BlockList, isIPv6 } from 'node:net'

const local = new BlockList()
for (const [network, prefix] of [
  ['127.0.0.0', 8],
  ['10.0.0.0', 8],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['169.254.0.0', 16],
] as const) {
  local.addSubnet(network, prefix, 'ipv4')
}
local.addAddress('::1', 'ipv6')
local.addSubnet('fc00::', 7, 'ipv6')
local.addSubnet('fe80::', 10, 'ipv6')

/** An IPv4 address that has come through a socket for both kinds. */
const plain = (address: string) => address.replace(/^::ffff:(?=\d+\.)/i, '').replace(/%.*$/, '')

/** Whether an address can only be somebody in the same house or on this computer. */
export function isLocalNetwork(address: string): boolean {
  const given = plain(address)
  return local.check(given, isIPv6(given) ? 'ipv6' : 'ipv4')
}

/**
 * The network that an address belongs to. Whoever has one address has its neighbours too: a home gets as many as there
 * are grains of sand. In the same building the neighbours are the church itself, and a guest could keep it out.
 */
export function networkOf(address: string): string {
  const given = plain(address)
  if (!isIPv6(given)) return isLocalNetwork(given) ? given : given.split('.').slice(0, 3).join('.')
  const [head, tail = ''] = given.split('::')
  const groups = head.split(':').filter(Boolean)
  const rest = given.includes('::') ? tail.split(':').filter(Boolean) : []
  const whole = [...groups, ...Array(Math.max(0, 8 - groups.length - rest.length)).fill('0'), ...rest]
  // The first 56 bits.
  const numbers = whole.slice(0, 4).map((group) => Number.parseInt(group, 16))
  return [...numbers.slice(0, 3), numbers[3] >> 8].map((number) => number.toString(16)).join(':')
}
