import { useMemo } from 'react'
import { useFontFaces } from '../fonts/font-faces'
import { type Display, LastGoodDisplay, LiveCanvas } from '../slides/live'
import { useFirstUrl, useLoadedResourceFolders } from '../system/resource-folders'
import { useProjection } from './use-projection'
import { useProjectorTurns } from './use-projector-keys'

export function SlideDisplay() {
  const { display, onEntered, onExited } = useProjection()
  const toUrl = useFirstUrl()
  const addresses = useMemo(() => ({ toUrl }), [toUrl])
  useLoadedResourceFolders()
  useProjectorTurns()
  useFontFaces(display.current?.data.style?.text?.fontFamily)

  const draw = (shown: Display) => {
    if (!shown.current) return <div className="slide-display empty" />
    return (
      <div className="slide-display visible">
        <LiveCanvas
          display={shown}
          size={shown.canvas}
          addresses={addresses}
          onEntered={onEntered}
          onExited={onExited}
        />
      </div>
    )
  }
  return <LastGoodDisplay display={display} draw={draw} />
}
