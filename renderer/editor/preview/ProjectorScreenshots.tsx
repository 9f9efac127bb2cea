/*
 * Shows the latest pictures of the outputs as a row of tiles with a button to fetch them again. It
 * neither fetches nor keeps pictures: they come in as pairs of id and address, and the button only
 * calls back to the owner. Names are looked up among the profiles at each render, so a renamed
 * profile gets its new caption without new pictures.
 */
import { DesktopOutlined } from '@ant-design/icons'
import { Button } from 'antd'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import styles from './ProjectorScreenshots.module.css'
import type { Screenshots } from './use-projector-screenshots'

interface ProjectorScreenshotsProps {
  readonly screenshots: Screenshots
  readonly onRefresh: () => void
}

/** Small pictures of the running outputs, for an operator who can't see the screens. */
export function ProjectorScreenshots({ screenshots, onRefresh }: ProjectorScreenshotsProps) {
  const { t } = useTranslation(['editor', 'common'])
  const profiles = useProgramStore((state) => state.profiles)
  // Without pictures the whole panel goes, its refresh button too, so the first fetch has to start
  // elsewhere.
  if (screenshots.size === 0) return null
  return (
    <section className={styles.panel} aria-label={t('preview.projectorScreenshot')}>
      <header className={styles.header}>
        <DesktopOutlined />
        {t('preview.projectorScreenshot')}
        <Button type="text" size="small" className={styles.refresh} onClick={onRefresh}>
          {t('common:refresh')}
        </Button>
      </header>
      <div className={styles.tiles}>
        {[...screenshots].map(([id, picture]) => {
          // An id may have no profile. The caption then falls back to a general name, while the
          // alternative text uses the id, which still tells two such tiles apart.
          const name = profiles.find((profile) => profile.id === id)?.name
          return (
            <figure key={id} className={styles.tile}>
              <img src={picture} alt={t('preview.projectorScreenshotAlt', { name: name ?? id })} />
              <figcaption>{name ?? t('preview.projectorWindow')}</figcaption>
            </figure>
          )
        })}
      </div>
    </section>
  )
}
