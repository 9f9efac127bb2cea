/*
 * Shows the outputs as a strip of tabs and carries out what is picked on them. The program store
 * holds the list and the chosen id, where null means the built-in output, which is not in the list
 * and has a fixed tab in front. Choosing and copying go straight to the store, while editing opens
 * a dialog and deleting asks first. Those two keep their state in hooks that return an opener and
 * an element, and the elements are rendered beside the strip, not inside a tab that may disappear.
 */
import { PlusOutlined } from '@ant-design/icons'
import { DndContext } from '@dnd-kit/core'
import { horizontalListSortingStrategy, SortableContext } from '@dnd-kit/sortable'
import { Modal, Tooltip } from 'antd'
import { useEffect, useRef, useState, type WheelEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_OUTPUT, type ProjectionProfile } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { walkTabs } from '../../ui/input/walk-tabs'
import { DraggedCopy } from '../../ui/sorting'
import { Later } from '../startup/Later'
import styles from './ProfileManager.module.css'
import { lookForDisplays, useProjectorStore } from './projector-store'
import { FrameBadge, SortableProfileTab } from './SortableProfileTab'
import { useTabSorting } from './use-tab-sorting'

/** A wheel turns up and down, the strip runs sideways. */
function scrollSideways({ currentTarget, deltaX, deltaY }: WheelEvent) {
  // A movement that already has a sideways part is left to the browser; adding deltaY to it would
  // move the strip twice.
  if (!deltaX) currentTarget.scrollLeft += deltaY
}

/** An output that was just made or copied may lie beyond the edge of the strip. */
function useShownWhenNew(profiles: readonly ProjectionProfile[]) {
  const strip = useRef<HTMLDivElement>(null)
  // Starts with the first list, so that nothing counts as new when the strip appears.
  const known = useRef(profiles)
  useEffect(() => {
    const isNew = ({ id }: ProjectionProfile) => !known.current.some((profile) => profile.id === id)
    const added = profiles.filter(isNew)
    // Must come before the return below. Otherwise outputs that arrived several at once would
    // still count as new at the next change.
    known.current = profiles
    // Only a single newcomer is scrolled to; when a whole list is replaced there is no one tab to
    // show. If [A, B] becomes [A, C, B], C has index 1 and its tab is child 2 of the strip.
    if (added.length !== 1) return
    // The built-in output's tab comes first.
    const tab = strip.current?.children[profiles.indexOf(added[0]) + 1]
    tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [profiles])
  return strip
}

/** The outputs as tabs: the chosen one is previewed above and styled below. */
export function ProfileManager() {
  const { t } = useTranslation('editor')
  const profiles = useProgramStore((state) => state.profiles)
  const activeProfileId = useProgramStore((state) => state.activeProfileId)
  // Read once without subscribing: these are actions, and the component need not render again for
  // them.
  const { setActiveProfile, duplicateProfile } = useProgramStore.getState()
  const strip = useShownWhenNew(profiles)
  const sorting = useTabSorting()
  const { openDialog, dialog } = useProfileDialog()
  const { askToDelete, question } = useDeleteQuestion()

  return (
    <>
      <div ref={strip} className={styles.strip} role="tablist" onWheel={scrollSideways} onKeyDown={walkTabs}>
        <div className={styles.tab} data-active={activeProfileId === null}>
          <button
            type="button"
            role="tab"
            aria-selected={activeProfileId === null}
            className={styles.choose}
            onClick={() => setActiveProfile(null)}
          >
            {t('profile.default')}
            <FrameBadge outputId={DEFAULT_OUTPUT} />
          </button>
        </div>
        <DndContext {...sorting}>
          <SortableContext items={profiles.map(({ id }) => id)} strategy={horizontalListSortingStrategy}>
            {profiles.map((profile) => (
              <SortableProfileTab
                key={profile.id}
                profile={profile}
                isActive={profile.id === activeProfileId}
                onSelect={() => setActiveProfile(profile.id)}
                onEdit={() => openDialog(profile)}
                onDuplicate={() => duplicateProfile(profile.id)}
                onDelete={() => askToDelete(profile)}
              />
            ))}
          </SortableContext>
          <DraggedCopy />
        </DndContext>
        <Tooltip title={t('profile.addTooltip')}>
          <button
            type="button"
            className={styles.add}
            aria-label={t('profile.addTooltip')}
            onClick={() => openDialog(null)}
          >
            <PlusOutlined />
          </button>
        </Tooltip>
      </div>
      {dialog}
      {question}
    </>
  )
}

/**
 * State of the edit dialog. The number serves as its React key, so raising it throws the old form
 * away together with whatever was typed there.
 */
interface Opening {
  /** counts up, so that each opening starts with a form of its own */
  readonly number: number
  /**
   * Null stands for an output that is yet to be made.
   */
  readonly profile: ProjectionProfile | null
  readonly isOpen: boolean
}

function useProfileDialog() {
  // Number 0 means never opened, and until the first opening no dialog is rendered at all.
  const [opening, setOpening] = useState<Opening>({ number: 0, profile: null, isOpen: false })
  // Known already: a dialog that grows would move its buttons from under the hand.
  const displays = useProjectorStore((state) => state.availableDisplays)

  const openDialog = (profile: ProjectionProfile | null) => {
    setOpening(({ number }) => ({ number: number + 1, profile, isOpen: true }))
    // Not awaited: the dialog opens with the displays known so far, and the list is updated when
    // the answer arrives.
    void lookForDisplays()
  }
  // Only isOpen changes. The number and the profile stay, so the same form is still mounted while
  // it closes; closing number 3 keeps it at 3, and the next opening makes it 4.
  const close = () => setOpening((last) => ({ ...last, isOpen: false }))

  const dialog = opening.number > 0 && (
    <Later
      part="ProfileDialog"
      key={opening.number}
      profile={opening.profile}
      displays={displays}
      isOpen={opening.isOpen}
      onClose={close}
    />
  )
  return { openDialog, dialog }
}

function useDeleteQuestion() {
  const { t } = useTranslation(['editor', 'common'])
  // Kept apart from isOpen and not reset on closing, so that the name does not vanish from the
  // question while it closes.
  const [profile, setProfile] = useState<ProjectionProfile | null>(null)
  const [isOpen, setOpen] = useState(false)
  // Escape counts as cancel: it closes the question and removes nothing.
  useEscapeToClose(isOpen, () => setOpen(false), ESCAPE_PRIORITY.MODAL)
  const askToDelete = (asked: ProjectionProfile) => {
    setProfile(asked)
    setOpen(true)
  }
  // The only way to the removal; cancel and Escape just close. It uses the output that was asked
  // about, whichever is chosen by then.
  const confirm = () => {
    if (profile) useProgramStore.getState().removeProfile(profile.id)
    setOpen(false)
  }
  const question = profile && (
    <Modal
      centered
      width={400}
      open={isOpen}
      title={t('editor:profile.deleteConfirm')}
      okText={t('common:delete')}
      okButtonProps={{ danger: true, autoFocus: true }}
      destroyOnHidden
      cancelText={t('common:cancel')}
      onOk={confirm}
      onCancel={() => setOpen(false)}
    >
      {profile.name}
    </Modal>
  )
  return { askToDelete, question }
}
