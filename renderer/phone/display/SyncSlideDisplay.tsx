/*
 * Draws the page that is being projected, at the canvas size of the profile this phone follows.
 * Pages arrive through watchProjection, which feeds changeDisplay, and LastGoodDisplay gets both
 * the display and the function that draws it. The canvas reports back through onEntered and
 * onExited. A film that fails in the current layer puts a hint over the picture.
 */
import { type SyntheticEvent, useLayoutEffect, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { BUILT_IN_CANVAS } from '../../program/canvas'
import { type Display, LastGoodDisplay, LiveCanvas, useDisplay } from '../../slides/live'
import { usePhone, useResourceBase } from '../phone-store'
import { startProjection, watchProjection } from '../projection'
import { convertResourceUrl, getFilmUrl } from '../resource-url'
import styles from './SyncSlideDisplay.module.css'

/** The same picture as on the wall, as large as it fits. */
export function SyncSlideDisplay() {
  const { t } = useTranslation('sync')
  const { display, changeDisplay, onEntered, onExited } = useDisplay(startProjection)
  // What watchProjection returns becomes the cleanup, so a new changeDisplay or an unmount ends
  // the old watch first.
  useLayoutEffect(() => watchProjection(changeDisplay), [changeDisplay])
  const [pageWithoutFilm, setPageWithoutFilm] = useState<number>()
  const canvas = useFollowedCanvas()
  const resourceBase = useResourceBase()
  // The object stays the same until the base changes, so a mere redraw hands the canvas no new
  // addresses.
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
  // Some films don't leave the computer, and some phones can't play what the wall does.
  const noteFailure = ({ target }: SyntheticEvent) => {
    // Errors of media don't bubble, hence the capturing handler below. Failed pictures, and films
    // in layers that aren't current, are ignored.
    if (target instanceof Element && target.matches('.video-layer.current > video'))
      setPageWithoutFilm(display.current?.id)
  }
  // The failure belongs to one page: if 7 failed, the hint goes as soon as 8 is current.
  const isWithoutFilm = display.current !== undefined && display.current.id === pageWithoutFilm
  return (
    <div className={styles.projection} data-on={display.current !== undefined} onErrorCapture={noteFailure}>
      <LastGoodDisplay display={display} draw={draw} />
      {isWithoutFilm && (
        <p className={styles.withoutFilm} role="status">
          {t('filmNotShown')}
        </p>
      )}
    </div>
  )
}

/** The profile tells its size, not the page: so the frame stands before the first page comes. */
function useFollowedCanvas() {
  // Without a match, as while the list is empty, the built-in size stands in.
  const profiles = usePhone((state) => state.profiles)
  const followed = usePhone((state) => state.choice.profileId)
  const profile = profiles.find(({ id }) => id === followed)
  return useMemo(
    () => (profile ? { width: profile.canvasWidth, height: profile.canvasHeight } : BUILT_IN_CANVAS),
    [profile],
  )
}
