import { useState } from 'react'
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
  return (
    <span className={styles.box} style={{ width, height }} data-state={state}>
      {picture && (
        <img
          src={picture}
          alt={alt}
          loading="lazy"
          decoding="async"
          draggable={false}
          onLoad={() => setState('loaded')}
          onError={() => {
            setState('error')
            onFailed?.()
          }}
        />
      )}
    </span>
  )
}
