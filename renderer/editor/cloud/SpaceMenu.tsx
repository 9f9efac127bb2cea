/*
 * Shows the side menu for choosing a space: the user's own spaces, the team spaces with a button
 * to create a team, and the storage use of the current one. The lists and the current id both live
 * in the auth store. A click on an entry writes the id there, and the highlight and the storage
 * bar follow from the store's change, so no selection is passed between the components here. Going
 * back and creating a team are left to the parent through its callbacks.
 */
import { ArrowLeftOutlined, CloudOutlined, PlusOutlined, TeamOutlined, UserOutlined } from '@ant-design/icons'
import { Progress } from 'antd'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { SpaceInfo } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { nameOfSpace } from '../../cloud/space-name'
import { formatBytes, percentOf } from '../../ui/format-bytes'
import { IconButton } from '../../ui/IconButton'
import styles from './SpaceMenu.module.css'

interface SpaceMenuProps {
  readonly onBack: () => void
  readonly onCreateTeam: () => void
}

export function SpaceMenu({ onBack, onCreateTeam }: SpaceMenuProps) {
  const { t } = useTranslation('common')
  // The selector returns the object the store holds and the lists are taken out of it afterwards.
  // A selector that built a new object would give a different result on each call.
  const { personal, team } = useAuthStore((state) => state.spaces)
  const currentSpaceId = useAuthStore((state) => state.currentSpaceId)
  // Stays undefined while the current id is in neither list, for example when both are still
  // empty. The menu then has no storage footer.
  const chosen = [...personal, ...team].find(({ id }) => id === currentSpaceId)
  return (
    <aside className={styles.menu}>
      <header className={styles.header}>
        <IconButton
          label={t('titleBar.backToEditor')}
          icon={<ArrowLeftOutlined aria-hidden />}
          onClick={onBack}
        />
        <CloudOutlined aria-hidden />
        <h2>{t('spaces.title')}</h2>
      </header>
      <nav className={styles.groups} aria-label={t('spaces.title')}>
        <SpaceGroup icon={<UserOutlined aria-hidden />} title={t('mySpace')} spaces={personal} />
        <SpaceGroup
          icon={<TeamOutlined aria-hidden />}
          title={t('spaces.teams')}
          spaces={team}
          action={
            <IconButton
              label={t('team.createTeam')}
              icon={<PlusOutlined aria-hidden />}
              onClick={onCreateTeam}
            />
          }
        />
      </nav>
      {chosen && <StorageUse {...chosen} />}
    </aside>
  )
}

interface SpaceGroupProps {
  readonly icon: ReactNode
  readonly title: string
  readonly spaces: readonly SpaceInfo[]
  /**
   * Stands beside the group's title. The group of personal spaces passes none.
   */
  readonly action?: ReactNode
}

function SpaceGroup({ icon, title, spaces, action }: SpaceGroupProps) {
  const currentSpaceId = useAuthStore((state) => state.currentSpaceId)
  // Read without subscribing, since only the function is needed here and not a value that has to
  // redraw the group.
  const { setCurrentSpace } = useAuthStore.getState()
  return (
    <section>
      <div className={styles.groupTitle}>
        {icon}
        <h3>{title}</h3>
        {action}
      </div>
      {spaces.map((space) => (
        <button
          key={space.id}
          type="button"
          className={styles.entry}
          aria-current={space.id === currentSpaceId}
          onClick={() => setCurrentSpace(space.id)}
        >
          {nameOfSpace(space)}
        </button>
      ))}
    </section>
  )
}

/**
 * Takes the space's own fields as props, which is why the menu can spread the chosen space into
 * it. The fixed "normal" status keeps the bar from switching to the kit's success look once the
 * space is 100 percent full.
 */
function StorageUse({ storageUsedBytes, storageQuotaBytes }: SpaceInfo) {
  const { t } = useTranslation('common')
  return (
    <footer className={styles.storage}>
      <span>{t('spaces.storageUse')}</span>
      <span>{`${formatBytes(storageUsedBytes)} / ${formatBytes(storageQuotaBytes)}`}</span>
      <Progress
        size="small"
        showInfo={false}
        status="normal"
        aria-label={t('spaces.storageUse')}
        percent={percentOf(storageUsedBytes, storageQuotaBytes)}
      />
    </footer>
  )
}
