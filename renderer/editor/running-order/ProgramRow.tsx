/*
 * Draws one item of the running order and carries out what the user does with it: select, edit,
 * rename, move, project, duplicate, insert and delete. Handlers read the program store when they
 * run, and most first ask whether an item is being written or changed. Menu, rename field and
 * insert field are local state of the row. Two effects tie the row to the keyboard: one follows
 * the current item, the other passes the focus on when the row goes. The row is memoised, so its
 * props have to stay plain values that compare equal when nothing changed.
 */
import { DesktopOutlined, MoreOutlined } from '@ant-design/icons'
import { App, Tooltip } from 'antd'
import type { TFunction } from 'i18next'
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import type { SlideType } from '../../../bridge/records/program'
import { getTypeIcon } from '../../program/item-kinds'
import { useProgramStore } from '../../program/store'
import { getGlobalNumberBuffer } from '../../ui/input/digit-buffer'
import { isTyping } from '../../ui/input/is-typing'
import { Tick } from '../../ui/Tick'
import { forgetTypedTitle, noteTypedTitle } from '../items/typed-title'
import { isProjecting, projectSoon } from '../outputs/on-air'
import { takeNewestWords } from '../sermons/sermon-saves'
import { InlineField } from './InlineField'
import { isBusy } from './is-busy'
import { kindLabel } from './kind-label'
import styles from './ProgramRow.module.css'
import { RowMenu } from './RowMenu'

interface ProgramRowProps {
  /**
   * Handed down by the list, so that rows needn't subscribe to the translations themselves.
   */
  readonly t: TFunction<['program', 'common']>
  /**
   * Counts from 0. The number shown and aria-posinset add 1, while the store calls and
   * data-drop-place use it as it is.
   */
  readonly index: number
  /** how many items there are */
  readonly count: number
  readonly id: string
  readonly type: SlideType
  readonly title: string
  readonly isPlaceholder: boolean
  readonly isCurrent: boolean
  readonly isEdited: boolean
  /** The hall sees it. */
  readonly isOnAir: boolean
  /** undefined outside batch mode */
  readonly isSelected?: boolean
  /** the name of the active output when it has a look of its own for this item */
  readonly overridingProfile?: string
  readonly isDragged: boolean
  readonly isDropTarget: boolean
}

/**
 * The row itself answers to clicks, so a click on a control inside it would also select the item
 * if it went on upwards.
 */
const stop = (event: SyntheticEvent) => event.stopPropagation()
/**
 * Reads the store at the moment of the call. A handler therefore sees the program as it is now and
 * not as it was when the row was last drawn.
 */
const programme = () => useProgramStore.getState()

/** One item. It takes plain values, so that a step through a long service draws two rows and not hundreds. */
export const ProgramRow = memo(function ProgramRow(props: ProgramRowProps) {
  const { t, index, id, type, title, isPlaceholder, isCurrent, isEdited, isOnAir, isSelected } = props
  const { message } = App.useApp()
  const row = useRef<HTMLLIElement>(null)
  const moreButton = useRef<HTMLButtonElement>(null)
  const [isRenaming, setRenaming] = useState(false)
  const [isMenuOpen, setMenuOpen] = useState(false)
  // The kind picked in the menu for a new item. While it is set, a field for the title stands
  // below this row; null means there is none.
  const [newType, setNewType] = useState<SlideType | null>(null)
  // false still means batch mode, with this item not ticked. Only undefined means that the mode is
  // off, so a test for truth would be wrong here.
  const isBatch = isSelected !== undefined
  useFollowCurrent(row, isCurrent)
  usePassOnFocus(row)

  const select = () => {
    if (isBatch) programme().toggleSlideSelection(id)
    else if (!isBusy()) programme().setCurrentIndex(index)
  }
  const edit = () => {
    if (!isBusy()) programme().startEditing(id)
  }
  const rename = () => {
    if (!isBusy()) setRenaming(true)
  }
  // The order matters: a placeholder is turned down before the current index changes, so the list
  // stays where it was. The index is set before projectSoon is called. If nothing is projecting,
  // the item still becomes the current one and a message tells why no output shows it.
  const project = () => {
    if (isBusy()) return
    if (isPlaceholder) {
      message.warning(t('list.placeholderNotFilled'))
      return
    }
    programme().setCurrentIndex(index)
    if (isProjecting()) projectSoon()
    else message.info(t('list.nothingOpen'))
  }
  // Other kinds are duplicated at once. A sermon first waits for takeNewestWords, and no copy is
  // made if that gives a falsy answer.
  const duplicate = async () => {
    if (type !== 'sermon' || (await takeNewestWords())) programme().duplicateSlide(id)
  }
  const remove = () => {
    if (!isBusy()) programme().removeSlide(id)
  }
  const move = (by: 1 | -1) => {
    const target = index + by
    // The test with "in" asks whether the array has that index, which covers both ends. In a
    // program of 10, moving item 0 up gives -1 and moving item 9 down gives 10; neither exists, so
    // nothing happens.
    if (isBusy() || isBatch || !(target in programme().program)) return
    // flushSync has the new order in the document before the next line runs. Without it, the
    // scroll could go by the row's old place.
    flushSync(() => programme().moveSlide(index, target))
    row.current?.scrollIntoView({ block: 'nearest' })
  }
  const closeMenu = () => {
    setMenuOpen(false)
    // The menu took the focus, so the keyboard goes back to the button that opened it, without
    // scrolling the list.
    moreButton.current?.focus({ preventScroll: true })
  }

  const handleKey = (event: KeyboardEvent) => {
    // Keys pressed in the title field or on a button bubble up to the row. They belong to that
    // control, so only keys pressed on the row itself count.
    if (event.target !== event.currentTarget) return
    if (event.key === 'F2') rename()
    // Digits typed before Enter are a jump to a page.
    else if (event.key === 'Enter' && !getGlobalNumberBuffer()) select()
    else if (event.altKey && event.key === 'ArrowUp') move(-1)
    else if (event.altKey && event.key === 'ArrowDown') move(1)
    else return
    // Reached only for a key handled above. Other keys left through the return and go on to
    // whoever else listens, digits among them.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <>
      <li
        ref={row}
        className={styles.row}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: every item has to be reached by keyboard, and a button can't hold its buttons
        tabIndex={0}
        draggable={!isBatch && !isRenaming}
        aria-current={isCurrent || undefined}
        aria-posinset={index + 1}
        aria-setsize={props.count}
        data-drop-place={index}
        data-kind={type}
        data-placeholder={isPlaceholder || undefined}
        data-edited={isEdited || undefined}
        data-on-air={isOnAir || undefined}
        data-selected={isSelected || undefined}
        data-dragged={props.isDragged || undefined}
        data-drop-target={props.isDropTarget || undefined}
        onClick={select}
        onDoubleClick={isBatch ? undefined : edit}
        onContextMenu={(event) => {
          // The browser's own menu is held back in either case, but the row's menu stays shut
          // while an item is edited.
          event.preventDefault()
          if (!programme().editingSlideId) setMenuOpen(true)
        }}
        onKeyDown={handleKey}
      >
        {isBatch ? (
          <Tick
            aria-label={title}
            checked={isSelected}
            onClick={stop}
            onChange={() => programme().toggleSlideSelection(id)}
          />
        ) : (
          <span className={styles.position}>{index + 1}</span>
        )}
        <span className={styles.icon} aria-hidden="true">
          {getTypeIcon(type)}
        </span>
        <div className={styles.text}>
          <div className={styles.titleLine}>
            {isRenaming ? (
              <InlineField
                className={styles.rename}
                label={t('common:edit')}
                initialText={title}
                whenLeft="confirm"
                returnFocusTo={row}
                onType={(text) => noteTypedTitle(id, text)}
                onConfirm={(text) => programme().renameSlide(id, text)}
                onClose={() => {
                  // onType notes the unfinished title as it is typed; once the field closes, that
                  // note has to go.
                  forgetTypedTitle()
                  setRenaming(false)
                }}
              />
            ) : (
              <span
                className={styles.title}
                title={title}
                onDoubleClick={(event) => {
                  // Without this the double click would reach the row as well and open the item
                  // for editing instead of only renaming it.
                  event.stopPropagation()
                  rename()
                }}
              >
                {title}
              </span>
            )}
            {props.overridingProfile !== undefined && (
              <OverrideMark label={t('list.profileOverride', { name: props.overridingProfile })} />
            )}
          </div>
          <div className={styles.kindLine}>
            <span className={styles.kind}>
              {kindLabel(t, type)}
              {isEdited && ` - ${t('list.editing')}`}
            </span>
            {isOnAir && <span className={styles.onAir}>{t('common:titleBar.projecting')}</span>}
            {isPlaceholder && <span className={styles.pending}>{t('list.placeholderTag')}</span>}
          </div>
        </div>
        <div className={styles.buttons} onClick={stop} onDoubleClick={stop} onContextMenu={stop}>
          <span className={styles.hinted}>
            <Hinted hint={t('common:action')}>
              <button
                ref={moreButton}
                type="button"
                className={styles.more}
                aria-label={t('common:action')}
                aria-haspopup="menu"
                aria-expanded={isMenuOpen}
                onClick={() => setMenuOpen(true)}
              >
                <MoreOutlined />
              </button>
            </Hinted>
            {isMenuOpen && (
              <RowMenu
                isPlaceholder={isPlaceholder}
                onEdit={edit}
                onDuplicate={duplicate}
                onInsert={setNewType}
                onDelete={remove}
                onClose={closeMenu}
              />
            )}
          </span>
          <Hinted hint={t('list.project')}>
            <button type="button" className={styles.project} aria-label={t('list.project')} onClick={project}>
              <DesktopOutlined />
            </button>
          </Hinted>
        </div>
      </li>
      {newType && (
        <li className={styles.insert} data-drop-place={index}>
          <InlineField
            key={newType}
            label={t('list.insertPlaceholder', { type: kindLabel(t, newType) })}
            placeholder={t('list.insertPlaceholder', { type: kindLabel(t, newType) })}
            whenLeft="cancel"
            returnFocusTo={row}
            onConfirm={(text) => programme().insertPlaceholderSlide(newType, text, index)}
            onClose={() => setNewType(null)}
          />
        </li>
      )}
    </>
  )
})

/** Keeps the current item in sight, and the keyboard's place with it when that was in the list. */
function useFollowCurrent(row: { readonly current: HTMLElement | null }, isCurrent: boolean) {
  useEffect(() => {
    const element = row.current
    if (!isCurrent || !element) return
    element.scrollIntoView({ block: 'nearest' })
    const focused = document.activeElement
    // True only if the focus is inside this list but in a different row. If the user steps from
    // item 3 to item 4 with the focus on row 3, it moves to row 4. A focus elsewhere in the window
    // is left alone, and so is a text field in use.
    const isInAnotherRow = element.parentElement?.contains(focused) && !element.contains(focused)
    if (isInAnotherRow && !isTyping()) element.focus({ preventScroll: true })
  }, [row, isCurrent])
}

/** A row that goes while it has the keyboard leaves it to the next: after a deletion, and when an item is undone. */
function usePassOnFocus(row: { readonly current: HTMLElement | null }) {
  // It has to be a layout effect: its cleanup runs while the row is still in the document. The
  // cleanup of a plain effect would come after the removal, when the focus is already lost and
  // there are no siblings to find.
  useLayoutEffect(() => {
    // Kept in a variable because React empties the ref when the row goes.
    const element = row.current
    return () => {
      if (!element?.contains(document.activeElement)) return
      // The last element in the list has no next sibling, so the one before it is taken.
      const neighbour = element.nextElementSibling ?? element.previousElementSibling
      if (neighbour instanceof HTMLElement) neighbour.focus({ preventScroll: true })
    }
  }, [row])
}

/** A tooltip that is only made when it's pointed at: the list has hundreds of them. */
function Hinted({ hint, children }: { readonly hint: string; readonly children: ReactNode }) {
  // The tooltip is mounted already open and removed when the pointer leaves, so this state alone
  // decides whether it exists.
  const [isPointedAt, setPointedAt] = useState(false)
  return (
    <span
      className={styles.hinted}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
    >
      {children}
      {isPointedAt && (
        // It lies over the buttons of the row above, which must stay within reach.
        <Tooltip open title={hint} placement="topRight" styles={{ root: { pointerEvents: 'none' } }}>
          <span className={styles.anchor} />
        </Tooltip>
      )}
    </span>
  )
}

/**
 * The mark has no text and its hint needs a pointer, so the label is also given to assistive
 * technology.
 */
function OverrideMark({ label }: { readonly label: string }) {
  return (
    <Hinted hint={label}>
      <span className={styles.override} role="img" aria-label={label} />
    </Hinted>
  )
}
