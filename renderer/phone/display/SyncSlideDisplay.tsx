import { useLayoutEffect, useMemo } from 'react'
import { BUILT_IN_CANVAS } from '../../program/canvas'
import { type Display, LastGoodDisplay, LiveCanvas, useDisplay } from '../../slides/live'
import { usePhone, useResourceBase } from '../phone-store'
import { startProjection, watchProjection } from '../projection'
import { convertResourceUrl, getFilmUrl } from '../resource-url'
import styles from './SyncSlideDisplay.module.css'

/** The same picture as on the wall, as large as it fits. */
export function SyncSlideDisplay() {
  const { display, changeDisplay, onEntered, onExited } = useDisplay(startProjection)
  useLayoutEffect(() => watchProjection(changeDisplay), [changeDisplay])
  const canvas = useFollowedCanvas()
  const resourceBase = useResourceBase()
  const addresses = useMemo(
    () => ({
      toUrl: (path: string) => convertResourceUrl(path, resourceBase),
      toFilmUrl: (path: string) => getFilmUrl(path, resourceBase),
    }),
    [resourceBase],
  )
  const draw = (shown: Display) => (
    <LiveCanvas
      display={shown}
      size={canvas}
      addresses={addresses}
      isPhone
      onEntered={onEntered}
      onExited={onExited}
    />
  )
  return (
    <div className={styles.projection} data-on={display.current !== undefined}>
      <LastGoodDisplay display={display} draw={draw} />
    </div>
  )
}

/** The profile tells its size, not the page: so the frame stands before the first page comes. */
function useFollowedCanvas() {
  const profiles = usePhone((state) => state.profiles)
  const followed = usePhone((state) => state.choice.profileId)
  const profile = profiles.find(({ id }) => id === followed)
  return useMemo(
    () => (profile ? { width: profile.canvasWidth, height: profile.canvasHeight } : BUILT_IN_CANVAS),
    [profile],
  )
}
