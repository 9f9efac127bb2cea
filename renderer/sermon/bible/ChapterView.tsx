/*
 * Shows one chapter, lets verses be chosen with the mouse, and copies, inserts or sends them to
 * the assistant. useChapter loads the verses, useVerseGesture turns presses and movements into a
 * set of verse numbers, and getSelectedVerseInfo makes of both the passage that the footer and all
 * actions share. Each hook keeps its state together with the thing it belongs to, so a new chapter
 * needs no reset. This relies on the verses array staying the same object between renders.
 */
import { ArrowLeftOutlined, DownOutlined } from '@ant-design/icons'
import { App, Button, Popover, Spin } from 'antd'
import { type MouseEvent, useEffect, useRef, useState } from 'react'
import type { BibleBook, ScriptureVerse } from '../../../bridge/records'
import { verseLabel, verseNumbers } from '../../program/verse-numbers'
import { bibleAPI } from '../../system/bible'
import { Popup } from '../blocks/Popup'
import type { Place } from '../blocks/slash-command'
import styles from './ChapterView.module.css'
import { buildPrompt, CONTEXT_MENU_ITEMS } from './prompts'
import { extendSelection, type Gesture, getSelectedVerseInfo, NO_VERSES } from './verse-selection'

interface ChapterViewProps {
  readonly version: string
  readonly book: BibleBook
  onInsertVerse(reference: string, verseText: string): void
  onSendToAI(prompt: string): void
  onBack(): void
}

/** A chapter whose verses are chosen by pointing at them. */
export function ChapterView({ version, book, onInsertVerse, onSendToAI, onBack }: ChapterViewProps) {
  const { message } = App.useApp()
  // Stays as it is when the version changes, so the same chapter can be compared.
  const [chapter, setChapter] = useState(1)
  const { verses, isLoading } = useChapter(version, book.BookName, chapter)
  const { selection, setSelection, press, enter } = useVerseGesture(verses)
  const [menu, setMenu] = useState<Place | null>(null)
  // Worked out anew at each render and falsy when there is nothing to quote; the footer and the
  // handlers all test it.
  const passage = getSelectedVerseInfo(book.BookName, chapter, verses, selection)

  // every is true for an empty list, so without the test of the length a chapter still loading
  // would count as wholly chosen.
  const isWhole = verses.length > 0 && verses.every(({ Verse }) => selection.has(Verse))
  const wholeText = isWhole ? '取消全选' : '全选'
  const toggleWhole = () => setSelection(isWhole ? NO_VERSES : new Set(verses.map(({ Verse }) => Verse)))

  // Leaves the verses chosen, whereas insert clears them.
  const copy = () => {
    if (!passage) return
    navigator.clipboard.writeText(`${passage.reference}\n${passage.verseText}`).then(
      () => message.success('经文已复制'),
      (error) => console.warn('[sermon] not copied:', error),
    )
  }
  const insert = () => {
    if (passage) onInsertVerse(passage.reference, passage.verseText)
    setSelection(NO_VERSES)
  }
  // With nothing chosen the browser's own menu opens, as its default isn't prevented.
  const openMenu = (event: MouseEvent) => {
    if (!passage) return
    event.preventDefault()
    setMenu({ top: event.clientY, left: event.clientX })
  }
  // Closes the menu before the passage is sent; the verses stay chosen, so another question can
  // follow.
  const ask = (item: (typeof CONTEXT_MENU_ITEMS)[number]) => {
    setMenu(null)
    if (passage) onSendToAI(buildPrompt(item, passage))
  }

  return (
    <>
      <div className={styles.place}>
        <Button
          type="text"
          size="small"
          icon={<ArrowLeftOutlined aria-hidden />}
          aria-label="返回书卷"
          onClick={onBack}
        />
        <h3>{book.BookName}</h3>
        <ChapterPicker
          key={book.BookNumber}
          count={book.ChapterCount}
          chapter={chapter}
          onChoose={setChapter}
        />
        <Button
          type="link"
          size="small"
          title={wholeText}
          disabled={verses.length === 0}
          onClick={toggleWhole}
        >
          {wholeText}
        </Button>
      </div>
      {isLoading ? (
        <Spin size="small" className={styles.waiting} />
      ) : (
        <>
          <ol className={styles.verses} onContextMenu={openMenu}>
            {verses.map((verse) => (
              <li
                key={verse.Verse}
                data-selected={selection.has(verse.Verse) || undefined}
                onMouseDown={(event) => press(event, verse.Verse)}
                onMouseEnter={() => enter(verse.Verse)}
              >
                <span>{verseLabel(verse)}</span>
                {verse.Scripture}
              </li>
            ))}
          </ol>
          {passage && (
            <footer className={styles.bar}>
              <span>{`已选 ${verseNumbers(verses.filter(({ Verse }) => selection.has(Verse))).length} 节`}</span>
              <Button type="text" size="small" onClick={() => setSelection(NO_VERSES)}>
                清除
              </Button>
              <Button size="small" onClick={copy}>
                复制
              </Button>
              <Button type="primary" size="small" onClick={insert}>
                插入经文
              </Button>
            </footer>
          )}
        </>
      )}
      {menu && (
        <Popup label="经文研究" place={menu} onClose={() => setMenu(null)}>
          <div className={styles.menu} role="menu" onContextMenu={(event) => event.preventDefault()}>
            {CONTEXT_MENU_ITEMS.map((item) => (
              <button key={item.key} type="button" role="menuitem" onClick={() => ask(item)}>
                {item.label}
              </button>
            ))}
          </div>
        </Popup>
      )}
    </>
  )
}

function useChapter(version: string, book: string, chapter: number) {
  // Names the chapter in one string. JSON keeps the parts apart, so two different chapters can't
  // give the same one.
  const wanted = JSON.stringify([version, book, chapter])
  // The verses with the chapter they were asked for, set in one step so the two can't disagree.
  const [loaded, setLoaded] = useState<{
    readonly place: string
    readonly verses: readonly ScriptureVerse[]
  }>()
  useEffect(() => {
    // Guards against late answers. If chapter 3 is chosen and then 4 before 3 has arrived, the
    // cleanup for 3 sets its flag to false and its verses are ignored.
    let isCurrent = true
    const take = (verses: readonly ScriptureVerse[]) => {
      if (isCurrent) setLoaded({ place: wanted, verses })
    }
    // A chapter that can't be read shows as one without verses.
    bibleAPI.getChapterVerses(version, book, chapter).then(take, () => take([]))
    return () => {
      isCurrent = false
    }
  }, [version, book, chapter, wanted])
  // Derived, not stored: the first render after a change already counts as loading, and the old
  // verses don't show under the new chapter.
  const isLoading = loaded?.place !== wanted
  return { verses: isLoading ? NO_CHAPTER : loaded.verses, isLoading }
}

/**
 * One shared array, because useVerseGesture compares verses by identity. A new [] at each render
 * would look like another chapter each time.
 */
const NO_CHAPTER: readonly ScriptureVerse[] = []

/** Verses are chosen with one press after another, or by drawing over them. Another chapter begins with none. */
function useVerseGesture(verses: readonly ScriptureVerse[]) {
  // The selection remembers which verses array it was made on.
  const [selected, setSelected] = useState({ verses, selection: NO_VERSES })
  const gesture = useRef<Gesture | null>(null)
  // Another array means another chapter, whose verse numbers would wrongly match the old ones; the
  // old selection then counts as none, without an effect to clear it.
  const selection = selected.verses === verses ? selected.selection : NO_VERSES
  const setSelection = (selection: ReadonlySet<number>) => setSelected({ verses, selection })

  useEffect(() => {
    const end = () => {
      gesture.current = null
    }
    // Listens on the window, since the button may be released outside the list. Otherwise the
    // gesture would go on, and mere pointing would change the selection.
    addEventListener('mouseup', end)
    return () => removeEventListener('mouseup', end)
  }, [])

  // Without a pressed button there is no gesture, and passing over a verse does nothing.
  const enter = (verse: number) => {
    if (gesture.current) setSelection(extendSelection(selection, gesture.current, verse))
  }
  const press = (event: MouseEvent, verse: number) => {
    // The right button must leave the selection alone, as the context menu works on it.
    if (event.button !== 0) return
    // Else the text would be selected.
    event.preventDefault()
    // The first verse decides for the whole gesture: pressed while unchosen it adds, pressed while
    // chosen it takes away. With 3 to 7 chosen, drawing from 6 to 4 leaves 3 and 7.
    gesture.current = { start: verse, isAdding: !selection.has(verse) }
    // Applies the gesture to its first verse, so a press without movement switches that verse. It
    // has to come after the gesture is set, which enter reads.
    enter(verse)
  }
  return { selection, setSelection, press, enter }
}

interface ChapterPickerProps {
  readonly count: number
  readonly chapter: number
  onChoose(chapter: number): void
}

function ChapterPicker({ count, chapter, onChoose }: ChapterPickerProps) {
  const [isOpen, setOpen] = useState(false)
  // Chapters count from 1: a count of 3 gives 1, 2, 3.
  const chapters = Array.from({ length: count }, (_, index) => index + 1)
  const grid = (
    <div className={styles.chapters}>
      {chapters.map((number) => (
        <button
          key={number}
          type="button"
          aria-current={number === chapter || undefined}
          onClick={() => {
            onChoose(number)
            setOpen(false)
          }}
        >
          {number}
        </button>
      ))}
    </div>
  )
  return (
    <Popover
      trigger="click"
      placement="bottomLeft"
      arrow={false}
      content={grid}
      open={isOpen}
      onOpenChange={setOpen}
    >
      <Button size="small">
        {`第 ${chapter} 章`} <DownOutlined aria-hidden />
      </Button>
    </Popover>
  )
}
