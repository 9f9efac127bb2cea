import { useEffect, useState } from 'react'
import { useNetworkStore } from '../../system/network-store'
import { lookAgainOnReturn } from '../../system/new-addresses'
import { projectorAPI } from '../../system/projector'
import { systemAPI } from '../../system/system'
import { keepFilmsOnAir } from '../outputs/films-on-air'
import { keepOutputsInPlace } from '../outputs/keep-in-place'
import { initProjectorListeners } from '../outputs/projector-store'
import { takeScreenKeys } from '../outputs/screen-keys'
import { turnPage } from '../outputs/turn-page'
import { followPhoneService } from '../phones/follow-service'
import { initPreviewSync } from '../phones/preview-sync'

/** Outputs, displays, phones and network keep their stores current for the life of the window. */
export function useWindowWiring(): void {
  useEffect(() => {
    initProjectorListeners()
    const subscriptions = [
      keepOutputsInPlace(),
      keepFilmsOnAir(),
      takeScreenKeys(),
      followPhoneService(),
      initPreviewSync(),
      lookAgainOnReturn(),
      useNetworkStore.getState().init(),
    ]
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [])
}

/** -3 to 5, set by the main process, which sees the zoom keys first. */
export function useZoomLevel(): number {
  const [level, setLevel] = useState(0)
  useEffect(() => systemAPI.onZoomChanged(setLevel), [])
  return level
}

/** Taps and remote controls at a projector window. */
export function useProjectorNavigation(): void {
  useEffect(
    () =>
      projectorAPI.onNavigate((direction) =>
        turnPage({ by: 'hall', direction: direction === 'next' ? 1 : -1 }),
      ),
    [],
  )
}
