import { useEffect, useState } from 'react'
import { projectorAPI } from '../../shared/api/projector'
import { useProgramStore } from '../../shared/program/store'
import { useNetworkStore } from '../../shared/stores/network'
import { initProjectorListeners } from '../../shared/stores/projector'
import { systemAPI } from '../../shared/system-api'
import { projectSoon } from '../projection/use-projector'

/** Outputs, displays and network keep their stores current for the life of the window. */
export function useWindowWiring(): void {
  useEffect(() => {
    initProjectorListeners()
    return useNetworkStore.getState().init()
  }, [])
}

/** -3 to 5, set by the main process, which sees the zoom keys first. */
export function useZoomLevel(): number {
  const [level, setLevel] = useState(0)
  useEffect(() => systemAPI.onZoomChanged(setLevel), [])
  return level
}

/** Page turns made in a projector window. */
export function useProjectorNavigation(): void {
  useEffect(
    () =>
      projectorAPI.onNavigate((direction) => {
        const { navigateNext, navigatePrev } = useProgramStore.getState()
        if (direction === 'next' ? navigateNext() : navigatePrev()) projectSoon()
      }),
    [],
  )
}
