/*
 * Draws a labelled section with an icon, a heading, one line of text and whatever children the
 * caller adds below. The title also serves as the section's accessible name.
 */
import type { ReactNode } from 'react'
import styles from './Announcement.module.css'

interface AnnouncementProps {
  readonly icon: ReactNode
  readonly title: string
  readonly description: string
  readonly children?: ReactNode
}

/** In place of a panel that has nothing to show yet. */
export function Announcement({ icon, title, description, children }: AnnouncementProps) {
  return (
    <section className={`${styles.announcement} qz-lamplight`} aria-label={title}>
      <span className={styles.icon}>{icon}</span>
      <h2>{title}</h2>
      <p>{description}</p>
      {children}
    </section>
  )
}
