/*
 * Shows the verses of a chapter and lets them be chosen by click, drag or keyboard. The selection
 * belongs to the parent, and changes go out through `onSelect`. A press on a row decides whether
 * the drag takes verses or leaves them out, the rows entered afterwards follow that decision, and
 * a mouseup anywhere in the window ends it. The drag lives in a ref, so starting or ending it
 * draws nothing by itself.
 */
import { Button, Spin } from 'antd'
import { type Dispatch, memo, type SetStateAction, useCallback, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { ScriptureVerse } from '../../bridge/records'
import { renderScriptureHtml } from '../program/scripture-html'
import { verseLabel, verseNumbers } from '../program/verse-numbers'
import { sanitiseMarkup } from '../slides/sanitise'
import { Tick } from '../ui/Tick'
import styles from './BibleSelector.module.css'
import { BackLink, NoVerses, PanelHeader } from './ChoiceTabs'

interface VerseTabProps {
  /** the chapter's name */
  readonly place: string
  readonly verses: readonly ScriptureVerse[]
  readonly isLoading: boolean
  /** why there are no verses, if that is known */
  readonly emptyText?: string
  /** verse numbers */
  readonly selection: ReadonlySet<number>
  /** verse numbers being typed */
  readonly typed: string
  /**
   * Is given either a whole new set or a function of the current one, as a React state setter
   * accepts.
   */
  readonly onSelect: Dispatch<SetStateAction<ReadonlySet<number>>>
  readonly onBack: () => void
}

export function VerseTab({
  place,
  verses,
  isLoading,
  emptyText,
  selection,
  typed,
  onSelect,
  onBack,
}: VerseTabProps) {
  const { t } = useTranslation('editor')
  // `every` is true for an empty list as well, but the button that depends on this is drawn only
  // when there are verses.
  const hasAll = verses.every(({ Verse }) => selection.has(Verse))
  // Counts verse numbers, not rows: the selection knows a joined row 29-30 by its first number,
  // 29, yet the row counts as two. Selected numbers that no row here begins with are left out.
  const selectedCount = verseNumbers(verses.filter(({ Verse }) => selection.has(Verse))).length
  // The spinner stands in only while there is nothing to show; verses that are already here stay
  // visible during loading.
  return (
    <div className={styles.panel}>
      <PanelHeader
        title={
          <>
            {place}
            {verses.length > 0 && (
              <small> {t('bibleSelector.totalVerses', { count: verseNumbers(verses).length })}</small>
            )}
          </>
        }
      >
        <BackLink text={t('bibleSelector.backToChapters')} onClick={onBack} />
        {verses.length > 0 && (
          <Button
            type="link"
            size="small"
            onClick={() => onSelect(new Set(hasAll ? [] : verses.map(({ Verse }) => Verse)))}
          >
            {t(hasAll ? 'bibleSelector.deselectAll' : 'bibleSelector.selectAll')}
          </Button>
        )}
        <span>{t('bibleSelector.selectedVerses', { count: selectedCount })}</span>
      </PanelHeader>
      {typed && (
        <div className={styles.typed} role="status">
          {t('bibleSelector.verseInputHint', { input: typed })}
        </div>
      )}
      {isLoading && verses.length === 0 ? (
        <Spin className={styles.waiting} description={t('bibleSelector.loadingVerses')} />
      ) : verses.length === 0 ? (
        <NoVerses text={emptyText} />
      ) : (
        <VerseList verses={verses} selection={selection} onSelect={onSelect} />
      )}
    </div>
  )
}

function VerseList({
  verses,
  selection,
  onSelect,
}: Pick<VerseTabProps, 'verses' | 'selection' | 'onSelect'>) {
  const list = useRef<HTMLDivElement>(null)
  /** While the mouse is held down: whether the verses it passes are taken or left out. */
  const dragTakes = useRef<boolean | null>(null)

  // Listens on the window because the button may be released outside the list. Otherwise the drag
  // would go on when the pointer came back.
  useEffect(() => {
    const endDrag = () => {
      dragTakes.current = null
    }
    window.addEventListener('mouseup', endDrag)
    return () => window.removeEventListener('mouseup', endDrag)
  }, [])

  // Verses chosen elsewhere, by typing or by a search, may lie far down.
  useEffect(() => {
    // Scrolling during a drag would move other rows under the pointer, and these would be marked
    // as well.
    if (dragTakes.current !== null || selection.size === 0 || verses.length === 0) return
    list.current?.querySelector('[data-selected]')?.scrollIntoView({ block: 'center' })
  }, [selection, verses])

  // Works from the current set, so that several rows passed before the next drawing add up. The
  // set is copied because React takes the same object for no change. Marking a verse twice does no
  // harm.
  const mark = useCallback(
    (verse: number, isTaken: boolean) =>
      onSelect((current) => {
        const next = new Set(current)
        if (isTaken) next.add(verse)
        else next.delete(verse)
        return next
      }),
    [onSelect],
  )
  // The first row decides for the whole drag: pressing an unselected 4 and moving to 6 takes 4, 5
  // and 6, and 5 stays selected if it was so before.
  const press = useCallback(
    (verse: number, wasSelected: boolean) => {
      dragTakes.current = !wasSelected
      mark(verse, !wasSelected)
    },
    [mark],
  )
  const pass = useCallback(
    (verse: number) => {
      // Compared with null because false is a drag, too: one that leaves verses out.
      if (dragTakes.current !== null) mark(verse, dragTakes.current)
    },
    [mark],
  )
  return (
    <div ref={list} className={styles.list}>
      {verses.map((verse) => (
        <VerseRow
          key={verse.Verse}
          verse={verse}
          isSelected={selection.has(verse.Verse)}
          onPress={press}
          onPass={pass}
          onToggle={mark}
        />
      ))}
    </div>
  )
}

interface VerseRowProps {
  readonly verse: ScriptureVerse
  readonly isSelected: boolean
  readonly onPress: (verse: number, wasSelected: boolean) => void
  readonly onPass: (verse: number) => void
  readonly onToggle: (verse: number, isTaken: boolean) => void
}

/** A chapter has up to 176 of them; a drag redraws only those it changes. */
const VerseRow = memo(function VerseRow({ verse, isSelected, onPress, onPass, onToggle }: VerseRowProps) {
  const { Verse, Scripture } = verse
  return (
    <div
      className={styles.row}
      data-selected={isSelected || undefined}
      onMouseDown={(event) => {
        if (event.button !== 0) return
        // The focus would stay in the search box or go to the checkbox, and typed numbers with it.
        event.preventDefault()
        // With the default prevented, the browser doesn't move the focus by itself, so an input
        // has to give it up here.
        if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
        onPress(Verse, isSelected)
      }}
      onMouseEnter={() => onPass(Verse)}
    >
      <Tick
        readOnly
        checked={isSelected}
        aria-label={verseLabel(verse)}
        // The mouse has done its work when it was pressed; this is for the keyboard.
        onClick={(event) => {
          // `detail` counts mouse clicks and is 0 for a click made with the keyboard. Without this
          // check a mouse click would undo itself: the press selects the verse, the row is redrawn
          // as selected, and the click would toggle it back.
          if (event.detail === 0) onToggle(Verse, !isSelected)
        }}
      />
      <b className={styles.number}>{verseLabel(verse)}</b>
      <span dangerouslySetInnerHTML={{ __html: sanitiseMarkup(renderScriptureHtml(Scripture)) }} />
    </div>
  )
})
