import { type CSSProperties, useState } from 'react'
import { inkOn } from '../../program/contrast'
import styles from './account.module.css'
import { getInitials, nameOf, nameToColor } from './initials'

interface AvatarDisplayProps {
  readonly displayName?: string | null
  readonly email?: string | null
  readonly avatarUrl?: string | null
  /** whose colour it is, when the letters aren't those of the name */
  readonly colorName?: string | null
  /** px */
  readonly size: number
  readonly style?: CSSProperties
}

/** A person's picture, or their initials while there is none that loads. A new address is tried afresh. */
export function AvatarDisplay(props: AvatarDisplayProps) {
  return <Face key={props.avatarUrl} {...props} />
}

function Face({ displayName, email, avatarUrl, colorName = displayName, size, style }: AvatarDisplayProps) {
  const [hasFailed, setFailed] = useState(false)
  const box = { width: size, height: size, fontSize: size * 0.4, ...style }
  if (avatarUrl && !hasFailed) {
    return (
      <img
        className={styles.face}
        style={box}
        src={avatarUrl}
        alt=""
        draggable={false}
        onError={() => setFailed(true)}
      />
    )
  }
  const background = nameToColor(nameOf(colorName, email))
  return (
    <span className={styles.face} style={{ ...box, background, color: inkOn(background) }}>
      {getInitials(displayName, email)}
    </span>
  )
}
