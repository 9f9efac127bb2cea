import { useCallback, useState } from 'react'
import type { BackgroundConfig } from '../../../bridge/records/style'
import { BackgroundOverlay, BackgroundPicture, GlassPanel, pictureKey } from '../background'

interface BackdropProps {
  readonly background: BackgroundConfig | null
  readonly toUrl: (path: string) => string
}

/** What lies behind the page. The old picture stays under the new one until that can be seen, so nothing flashes. */
export function Backdrop({ background, toUrl }: BackdropProps) {
  const [shown, setShown] = useState(background)
  const onReady = useCallback(() => setShown(background), [background])
  const pictures = pictureKey(shown) === pictureKey(background) ? [background] : [shown, background]
  return (
    <>
      {pictures.map((picture) => (
        <BackgroundPicture
          key={pictureKey(picture)}
          background={picture}
          toUrl={toUrl}
          onReady={picture === background ? onReady : undefined}
        />
      ))}
      <BackgroundOverlay background={background} />
      <GlassPanel background={background} />
    </>
  )
}
