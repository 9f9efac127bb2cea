import { useState } from 'react'
import { useSmallPicture } from '../system/small-picture'
import { useWebPicture } from '../system/web-picture'
import styles from './ThumbnailImage.module.css'

interface ThumbnailImageProps {
  /** may be empty */
  readonly src: string
  readonly alt: string
  readonly width: number
  readonly height: number
  onFailed?(): void
}

/** A small picture that fades in when it is there; until then the place shimmers. */
export function ThumbnailImage(props: ThumbnailImageProps) {
  // A new address starts anew, whatever became of the one before.
  return <Thumbnail key={props.src} {...props} />
}

function Thumbnail({ src, alt, width, height, onFailed }: ThumbnailImageProps) {
  const [state, setState] = useState<'loading' | 'loaded' | 'error'>(src ? 'loading' : 'error')
  const picture = useWebPicture(src)
  const small = useSmallPicture(picture)
  return (
    <span className={styles.box} style={{ width, height }} data-state={state}>
      {picture && (
        <img
          {...small}
          alt={alt}
          decoding="async"
          draggable={false}
          // Not for what holds its place until then.
          onLoad={({ currentTarget }) => currentTarget.naturalWidth > 1 && setState('loaded')}
          onError={() => {
            setState('error')
            onFailed?.()
          }}
        />
      )}
    </span>
  )
}
