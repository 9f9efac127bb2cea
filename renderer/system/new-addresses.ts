import { useCallback } from 'react'
import { create } from 'zustand'

/** Where pages find what a replaced file holds by now, by the address that shows them what it held before. */
export const useNewAddresses = create<Readonly<Record<string, string>>>(() => ({}))

/** Every file that this page has shown. */
const shown = new Set<string>()

/** For pages in which people work: the address of what a file holds by now. */
export function findNewestAddress(address: string): string {
  if (!address.startsWith('file:')) return address
  // How it is when it is first shown is what it is compared with later.
  if (!shown.has(address)) void lookAtFiles([address])
  shown.add(address)
  return useNewAddresses.getState()[address] ?? address
}

/** The same for what is drawn: another function when some file has become another one. */
export function useNewestAddress(): typeof findNewestAddress {
  const newAddresses = useNewAddresses()
  // biome-ignore lint/correctness/useExhaustiveDependencies: read by the function
  return useCallback((address) => findNewestAddress(address), [newAddresses])
}

const wanted = new Set<string>()
let looking: Promise<void> | undefined

/**
 * Finds out which of these files somebody has replaced. One question at a time: a network drive that doesn't answer must
 * not keep everything else from the disk.
 */
export function lookAtFiles(addresses: Iterable<string>): Promise<void> {
  for (const address of addresses) wanted.add(address)
  looking ??= lookAtWanted()
  return looking
}

async function lookAtWanted(): Promise<void> {
  // What is drawn in the same moment comes along.
  await Promise.resolve()
  try {
    while (wanted.size > 0) {
      const asked = [...wanted]
      wanted.clear()
      takeAnswer(asked, await askAbout(asked))
    }
  } finally {
    looking = undefined
  }
}

function takeAnswer(asked: readonly string[], found: Readonly<Record<string, string>>): void {
  const known = useNewAddresses.getState()
  if (asked.every((address) => found[address] === known[address])) return
  const others = Object.entries(known).filter(([address]) => !asked.includes(address))
  useNewAddresses.setState({ ...Object.fromEntries(others), ...found }, true)
}

/** Without an answer they are shown as they were. */
async function askAbout(addresses: readonly string[]): Promise<Readonly<Record<string, string>>> {
  try {
    return await files.findNewAddresses(addresses)
  } catch {
    return useNewAddresses.getState()
  }
}

/** Whoever has replaced a film or a picture comes back to the window from another one. Answers how to stop. */
export function lookAgainOnReturn(): () => void {
  const look = () => void lookAtFiles(shown)
  addEventListener('focus', look)
  return () => removeEventListener('focus', look)
}
