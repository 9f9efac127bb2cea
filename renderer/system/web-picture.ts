import { useEffect, useState } from 'react'

/** As many as a team has faces and a shelf has backgrounds. */
const MAX_KEPT = 300
const UNREADABLE = 'data:,'

/** The pictures fetched last, by their addresses. */
const kept = new Map<string, string>()

/**
 * Gives a page the picture of a person or a background that the platform names. Pages themselves load nothing from the
 * web: a programme could name a stranger's picture, who would then know who shows it, and when. Empty while the picture
 * is on its way; addresses of this computer come back as they are.
 */
export function useWebPicture(address: string | null | undefined): string {
  const isOnTheWeb = /^https?:/i.test(address ?? '')
  const [fetched, setFetched] = useState<{ readonly address: string; readonly picture: string }>()
  useEffect(() => {
    if (!address || !isOnTheWeb || kept.has(address)) return
    const stopped = new AbortController()
    fetchPicture(address, stopped.signal).then(
      (picture) => setFetched({ address, picture }),
      () => stopped.signal.aborted || setFetched({ address, picture: UNREADABLE }),
    )
    return () => stopped.abort()
  }, [address, isOnTheWeb])
  if (!address || !isOnTheWeb) return address ?? ''
  return kept.get(address) ?? (fetched?.address === address ? fetched.picture : '')
}

async function fetchPicture(address: string, signal: AbortSignal): Promise<string> {
  const reply = await fetch(address, { signal })
  if (!reply.ok) throw new Error(`picture: ${reply.status}`)
  const picture = await toDataAddress(await reply.blob())
  kept.set(address, picture)
  for (const oldest of kept.keys()) {
    if (kept.size <= MAX_KEPT) break
    kept.delete(oldest)
  }
  return picture
}

const toDataAddress = (bytes: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(bytes)
  })
