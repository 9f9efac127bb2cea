/*
 * Switches full screen on and off and tells components whether it is on, by the standard names
 * first and the webkit ones after. The toggle sets no state itself: the browser's change events
 * do, so leaving by any other way is followed too.
 */
import { useEffect, useState } from 'react'

/** Older tablets know it under their maker's name only. */
interface OlderDocument {
  readonly webkitFullscreenElement?: Element | null
  webkitExitFullscreen?(): void
}
interface OlderElement {
  webkitRequestFullscreen?(): void
}

const older: OlderDocument = document as object
const root: HTMLElement & OlderElement = document.documentElement

const readFullScreen = () => Boolean(document.fullscreenElement ?? older.webkitFullscreenElement)

/** Where the browser has no full screen, as on small phones, nothing happens. */
export function toggleFullScreen(): void {
  // Either may be undefined. They are taken off their objects here, so call must give these back
  // as `this`.
  const [enter, leave] = [
    root.requestFullscreen ?? root.webkitRequestFullscreen,
    document.exitFullscreen ?? older.webkitExitFullscreen,
  ]
  const change = readFullScreen() ? leave?.call(document) : enter?.call(root)
  // The webkit calls return nothing, which resolve turns into a fulfilled promise. Only a returned
  // promise can bring a refusal here.
  Promise.resolve(change).catch((error) => console.warn('[SyncClient] Full screen refused:', error))
}

export function useFullScreen(): boolean {
  const [isFullScreen, setFullScreen] = useState(readFullScreen)
  useEffect(() => {
    const follow = () => setFullScreen(readFullScreen())
    const events = ['fullscreenchange', 'webkitfullscreenchange']
    for (const event of events) document.addEventListener(event, follow)
    return () => {
      for (const event of events) document.removeEventListener(event, follow)
    }
  }, [])
  return isFullScreen
}
