/*
 * Shows the cloud's spaces and hands a file opened there to the editor. `loadSpaces` fills the
 * auth store through `useAnswer`, which contributes just the loading state and the failure; the
 * spaces themselves are read from the store. `ChosenSpace` looks up the current id there and draws
 * a team, a file list or an invitation. Opening a programme passes it to `takeOver` and then
 * leaves this view.
 */
import { PlusOutlined } from '@ant-design/icons'
import { Button, Empty, Spin } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { requireToken } from '../../cloud/ask-platform'
import { useAuthStore } from '../../cloud/auth'
import { NotLoaded } from '../../cloud/NotLoaded'
import { nameOfSpace } from '../../cloud/space-name'
import { useAnswer } from '../../cloud/use-answer'
import { takeOver } from '../files/take-over'
import { FileList } from './files/FileList'
import type { OpenInEditor } from './open/use-open-in-editor'
import styles from './SpaceBrowser.module.css'
import { SpaceMenu } from './SpaceMenu'
import { TeamNameDialog } from './TeamNameDialog'
import { TeamSpace } from './TeamSpace'
import { useTeamActions } from './use-team-actions'

/**
 * Used both as a selector and on a plain state. As it gives a boolean, a changed list redraws the
 * subscriber only when it becomes empty or stops being so.
 */
const hasSpaces = ({ spaces }: Pick<ReturnType<typeof useAuthStore.getState>, 'spaces'>) =>
  spaces.personal.length + spaces.team.length > 0

/**
 * Stays outside the component because `useAnswer` asks again whenever it gets another function;
 * one made at each drawing would load without end.
 */
async function loadSpaces(): Promise<true> {
  await useAuthStore.getState().loadSpaces()
  // Without a sign-in nothing was asked.
  if (!hasSpaces(useAuthStore.getState())) await requireToken()
  // Any value but undefined will do: `useAnswer` takes undefined as unanswered and would ask for
  // the sign-in itself.
  return true
}

/** The cloud view: the user's spaces at the left, the chosen one beside them. */
export function SpaceBrowser({ onBack }: { readonly onBack: () => void }) {
  const { t } = useTranslation('common')
  const { answer, failure, isLoading, load } = useAnswer(loadSpaces, t('spaces.loadFailed'))
  // What was known before is still good to look at.
  const isKnown = useAuthStore(hasSpaces)
  const [isCreating, setCreating] = useState(false)
  const { createTeam } = useTeamActions()

  // A ref, because `openInEditor` may be called long after the drawing it was made in, and a state
  // value would be the old one by then.
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  // Answers whether the programme was taken. The takeover is started but not awaited, so the view
  // changes at once; `filePath` is null because the programme comes from no file on the computer.
  const openInEditor: OpenInEditor = (program, cloudFile) => {
    // Whoever has gone back to the editor meanwhile, perhaps since the service began, goes on with what is there.
    if (!isShown.current) return false
    void takeOver({ program, filePath: null }, undefined, cloudFile)
    onBack()
    return true
  }

  // The spinner is for the very first load. With spaces known from before, they are shown at once,
  // and a failed refresh doesn't replace them.
  if (!answer && !failure && !isKnown) {
    return (
      <main className={styles.loading}>
        <Spin size="large" description={t('spaces.loading')} />
      </main>
    )
  }
  return (
    <main className={styles.browser}>
      <SpaceMenu onBack={onBack} onCreateTeam={() => setCreating(true)} />
      <section className={styles.space}>
        {failure && !isKnown ? (
          <NotLoaded failure={failure} isLoading={isLoading} onRetry={load} />
        ) : (
          <ChosenSpace onOpenInEditor={openInEditor} onCreateTeam={() => setCreating(true)} />
        )}
      </section>
      {isCreating && (
        <TeamNameDialog
          title={t('team.createTeam')}
          okText={t('team.create')}
          placeholder={t('team.namePlaceholder')}
          onConfirm={createTeam}
          onClose={() => setCreating(false)}
        />
      )}
    </main>
  )
}

interface ChosenSpaceProps {
  readonly onOpenInEditor: OpenInEditor
  readonly onCreateTeam: () => void
}

function ChosenSpace({ onOpenInEditor, onCreateTeam }: ChosenSpaceProps) {
  const { t } = useTranslation('common')
  const { personal, team } = useAuthStore((state) => state.spaces)
  const currentSpaceId = useAuthStore((state) => state.currentSpaceId)
  // The remembered id may be missing or belong to a space no longer listed. Both give undefined
  // and end at the invitation below.
  const space = [...personal, ...team].find(({ id }) => id === currentSpaceId)

  // The key mounts the view anew for another space, so no state of the last one carries over.
  if (space?.type === 'team') return <TeamSpace key={space.id} {...{ space, onOpenInEditor }} />
  if (space) {
    return (
      <>
        <h1 className={styles.name}>{nameOfSpace(space)}</h1>
        <FileList key={space.id} spaceId={space.id} onOpenInEditor={onOpenInEditor} />
      </>
    )
  }
  // With teams at hand the person is asked to choose; without one, they are offered to create it.
  return (
    <div className={`${styles.nothing} qz-lamplight`}>
      {team.length > 0 ? (
        <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={t('spaces.choose')} />
      ) : (
        <Empty
          image={Empty.PRESENTED_IMAGE_SIMPLE}
          description={
            <>
              {t('spaces.noTeam')}
              <div className={styles.hint}>{t('spaces.noTeamHint')}</div>
            </>
          }
        >
          <Button type="primary" icon={<PlusOutlined aria-hidden />} onClick={onCreateTeam}>
            {t('team.createTeam')}
          </Button>
        </Empty>
      )}
    </div>
  )
}
