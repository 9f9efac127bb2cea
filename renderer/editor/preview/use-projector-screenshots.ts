import { useCallback, useEffect, useRef, useState } from 'react'
import { projectorAPI } from '../../system/projector'
import { useProjectorStore } from '../outputs/projector-store'

const INTERVAL = 2000

/** Profile id to picture, in the order in which the windows were opened. */
export type Screenshots = ReadonlyMap<string, string>
const none: Screenshots = new Map()

const isSame = (before: Screenshots, now: readonly (readonly [string, string])[]) =>
  before.size === now.length && now.every(([id, picture]) => before.get(id) === picture)

const getOpenWindows = () => useProjectorStore.getState().getOpenInstances()

/** What the outputs' windows really show, looked at anew every two seconds while any is open. */
export function useProjectorScreenshots() {
  const instances = useProjectorStore((state) => state.instances)
  const [projectorScreenshots, setScreenshots] = useState(none)
  const running = useRef<Promise<void>>(undefined)

  const capture = useCallback(async () => {
    const captured = new Map<string, string>()
    for (const id of getOpenWindows()) {
      // A window that can't be captured is left out this time.
      const picture = await projectorAPI.captureScreenshot(id).catch(() => null)
      if (picture) captured.set(id, picture)
    }
    // Windows may have closed meanwhile.
    const stillOpen = getOpenWindows().flatMap((id) => {
      const picture = captured.get(id)
      return picture ? [[id, picture] as const] : []
    })
    // A screen that stands still has the same picture as before, and nothing here is drawn again.
    setScreenshots((before) => (isSame(before, stillOpen) ? before : new Map(stillOpen)))
  }, [])

  /** One look at a time: on a busy computer they would pile up and take their time from the screens themselves. */
  const fetchScreenshots = useCallback(() => {
    running.current ??= capture().finally(() => {
      running.current = undefined
    })
    return running.current
  }, [capture])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each report of a window starts the cycle anew
  useEffect(() => {
    if (getOpenWindows().length === 0) {
      setScreenshots(none)
      return
    }
    const lookWhileSeen = () => {
      if (!document.hidden) fetchScreenshots()
    }
    lookWhileSeen()
    const timer = setInterval(lookWhileSeen, INTERVAL)
    document.addEventListener('visibilitychange', lookWhileSeen)
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', lookWhileSeen)
    }
  }, [instances, fetchScreenshots])

  return { projectorScreenshots, fetchScreenshots }
}
