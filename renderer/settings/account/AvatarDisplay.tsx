/*
 * Shows a person as a picture, or as a coloured circle with one letter. Both forms share the same
 * box, so swapping them doesn't move the layout. An address that fails to load stays failed until
 * the address itself changes.
 */
import { type CSSProperties, useState } from 'react'
import { inkOn } from '../../program/contrast'
import { useWebPicture } from '../../system/web-picture'
import styles from './account.module.css'
import { getInitial, nameOf, nameToColor } from './initials'

interface AvatarDisplayProps {
  readonly displayName?: string | null
  readonly email?: string | null
  readonly avatarUrl?: string | null
  /** px */
  readonly size: number
  readonly style?: CSSProperties
}

/** A person's picture, or their first letter while there is none that loads. A new address is tried afresh. */
export function AvatarDisplay(props: AvatarDisplayProps) {
  // The key makes a new Face for a new address, which resets hasFailed.
  return <Face key={props.avatarUrl} {...props} />
}

function Face({ displayName, email, avatarUrl, size, style }: AvatarDisplayProps) {
  const [hasFailed, setFailed] = useState(false)
  const picture = useWebPicture(avatarUrl)
  // The letter takes 40% of the size, 38.4 px at 96. The caller's style comes last and wins.
  const box = { width: size, height: size, fontSize: size * 0.4, ...style }
  if (picture && !hasFailed) {
    return (
      <img
        className={styles.face}
        style={box}
        src={picture}
        alt=""
        draggable={false}
        onError={() => setFailed(true)}
      />
    )
  }
  const background = nameToColor(nameOf(displayName, email))
  return (
    <span className={styles.face} style={{ ...box, background, color: inkOn(background) }}>
      {getInitial(displayName, email)}
    </span>
  )
}
