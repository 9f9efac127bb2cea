import { useCallback, useEffect, useRef, useState } from 'react'
import { projectorAPI } from '../../system/projector'
import { useProjectorStore } from '../outputs/projector-store'

const INTERVAL = 2000

/** Profile id to picture. */
export type Screenshots = ReadonlyMap<string, string>
const none: Screenshots = new Map()

const isSame = (before: Screenshots, now: readonly (readonly [string, string])[]) =>
  before.size === now.length && now.every(([id, picture]) => before.get(id) === picture)

const getOpenWindows = () => useProjectorStore.getState().getOpenInstances()

/** What the outputs' windows really show. Those that have drawn are looked at anew every two seconds. */
export function useProjectorScreenshots() {
  const statuses = useProjectorStore((state) => state.statuses)
  const [projectorScreenshots, setScreenshots] = useState(none)
  const running = useRef<Promise<void>>(undefined)
  const outdated = useRef(new Set<string>())

  const capture = useCallback(async () => {
    const captured = new Map<string, string | null>()
    for (const id of getOpenWindows().filter((id) => outdated.current.has(id))) {
      outdated.current.delete(id)
      const picture = await projectorAPI.captureScreenshot(id).catch(() => null)
      captured.set(id, picture)
      // A window that can't be captured is left out this time.
      if (!picture) outdated.current.add(id)
    }
    setScreenshots((before) => {
      // Windows may have closed meanwhile.
      const stillOpen = getOpenWindows().flatMap((id) => {
        const picture = captured.has(id) ? captured.get(id) : before.get(id)
        return picture ? [[id, picture] as const] : []
      })
      return isSame(before, stillOpen) ? before : new Map(stillOpen)
    })
  }, [])

  /** One look at a time: on a busy computer they would pile up and take their time from the screens themselves. */
  const lookAtOutdated = useCallback(() => {
    running.current ??= capture().finally(() => {
      running.current = undefined
    })
    return running.current
  }, [capture])

  const fetchScreenshots = useCallback(() => {
    outdated.current = new Set(getOpenWindows())
    return lookAtOutdated()
  }, [lookAtOutdated])

  useEffect(() => openOutputs.onRedrawn((id) => outdated.current.add(id)), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each report of a window starts the cycle anew
  useEffect(() => {
    if (getOpenWindows().length === 0) {
      setScreenshots(none)
      return
    }
    const lookWhileSeen = () => {
      if (!document.hidden && outdated.current.size > 0) lookAtOutdated()
    }
    outdated.current = new Set(getOpenWindows())
    lookWhileSeen()
    const timer = setInterval(lookWhileSeen, INTERVAL)
    document.addEventListener('visibilitychange', lookWhileSeen)
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', lookWhileSeen)
    }
  }, [statuses, lookAtOutdated])

  return { projectorScreenshots, fetchScreenshots }
}
