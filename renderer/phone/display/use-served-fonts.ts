import { useEffect } from 'react'
import { PHONE_PATHS } from '../../../bridge/phones/requests'
import { usePhone } from '../phone-store'

const sheet = document.head.appendChild(document.createElement('style'))

/** Fonts that the operator has brought along come from the computer. Until they are here, the phone's own will do. */
export function useServedFonts(): void {
  const origin = usePhone(({ host }) => `${location.protocol}//${host}`)
  const family = usePhone(
    ({ mode, projection, preview }) => (mode === 'projector' ? projection : preview)?.style?.text?.fontFamily,
  )
  useEffect(() => {
    if (!family) return
    const stop = new AbortController()
    loadFaces(origin, stop.signal).catch((error) => {
      if (!stop.signal.aborted) console.warn('[SyncClient] Fonts not loaded:', error)
    })
    return () => stop.abort()
  }, [origin, family])
}

async function loadFaces(origin: string, signal: AbortSignal): Promise<void> {
  const answer = await fetch(`${origin}${PHONE_PATHS.fonts}`, { signal })
  if (!answer.ok) return
  const rules = (await answer.text()).replace(/url\((['"]?)\/fonts\//g, `url($1${origin}/fonts/`)
  // Rewriting the same rules would load every font again.
  if (sheet.textContent !== rules) sheet.textContent = rules
}
