/*
 * Draws the projection pages as a list of cards and reports clicks, hiding and deleting by the
 * page's place in the whole list. The caller's handlers are bundled into one lasting function, the
 * list mounts and numbers the cards in its current range, and a card is redrawn when the
 * comparison of its props finds a difference. Titles, points and tables go in as sanitised HTML; a
 * table is also recoloured and shrunk to its box once it is in the DOM.
 */
import { CloseOutlined, EyeInvisibleOutlined, EyeOutlined } from '@ant-design/icons'
import { type CSSProperties, type MouseEvent, memo, useLayoutEffect, useRef } from 'react'
import type { SermonProjectionSlide } from '../../../bridge/records/program'
import { sanitizeHtml } from '../../manuscript/markdown-html'
import {
  getProjectionTypeColor,
  getProjectionTypeLabel,
  getSlidePreviewText,
} from '../../manuscript/page-kinds'
import { inkOn } from '../../program/contrast'
import { useNewest } from '../../ui/use-newest'
import { isPinned } from '../sermon-pages'
import { useCardsInSight } from './cards-in-sight'
import styles from './ProjectionPreview.module.css'

/**
 * A card draws this many points and counts the rest: five points give three lines and "+2".
 */
const SHOWN_ITEMS = 3

interface ProjectionPreviewProps {
  readonly slides: readonly SermonProjectionSlide[]
  /** the page of the text in which the cursor stands */
  readonly activeIndex: number | null
  /** These get the place of a page in the whole list, hidden ones counted. */
  onSlideClick?(index: number): void
  onToggleHidden?(index: number): void
  onDeleteSlide?(index: number): void
}

/** The pages that the sermon makes, as a service will step through them. */
export function ProjectionPreview({ slides, activeIndex, ...actions }: ProjectionPreviewProps) {
  const newest = useNewest(actions)
  // useRef keeps the function of the first render, so new handlers from the caller don't make
  // every card look changed. It reads newest.current when it is called and so reaches the current
  // handlers, which needs useNewest to give the same ref at each render. An action without a
  // handler does nothing.
  const { current: act } = useRef<PageCardProps['onAct']>((action, index) => newest.current[action]?.(index))
  // The hooks have to stay above this return: React needs them called in the same order whether or
  // not there are pages.
  if (slides.length === 0) {
    return (
      <section className={`${styles.empty} qz-lamplight`} aria-label="投影预览">
        <h2>投影预览</h2>
        <p>写入讲章内容后，投影页将自动生成</p>
      </section>
    )
  }
  const shown = slides.filter(({ hidden }) => !hidden).length
  return (
    <section className={styles.preview} aria-label="投影预览">
      <header>
        <h2>投影预览</h2>
        <span className={styles.count}>{`${shown}/${slides.length}`}</span>
      </header>
      <PageList
        slides={slides}
        activeIndex={activeIndex}
        canHide={actions.onToggleHidden !== undefined}
        canDelete={actions.onDeleteSlide !== undefined}
        onAct={act}
      />
    </section>
  )
}

interface PageListProps extends Pick<ProjectionPreviewProps, 'slides' | 'activeIndex'> {
  readonly canHide: boolean
  readonly canDelete: boolean
  readonly onAct: PageCardProps['onAct']
}

/** A long sermon has hundreds of pages, and each key press draws a new picture: only those in sight are there. */
function PageList({ slides, activeIndex, canHide, canDelete, onAct }: PageListProps) {
  const list = useRef<HTMLOListElement>(null)
  const { first, end, paddingTop, paddingBottom } = useCardsInSight(list, slides.length, activeIndex)
  // Counts on from the visible pages before the range, so a card's number doesn't depend on the
  // scroll position. With pages shown, hidden, shown, shown and first = 2, it starts at 1, and the
  // cards at places 2 and 3 get the numbers 2 and 3.
  let number = slides.slice(0, first).filter(({ hidden }) => !hidden).length
  return (
    <ol ref={list} className={styles.pages} style={{ paddingTop, paddingBottom }}>
      {slides.slice(first, end).map((page, place) => (
        <PageCard
          key={first + place}
          page={page}
          index={first + place}
          count={slides.length}
          number={page.hidden ? null : ++number}
          isActive={first + place === activeIndex}
          canHide={canHide}
          canDelete={canDelete && isPinned(page)}
          onAct={onAct}
        />
      ))}
    </ol>
  )
}

interface PageCardProps {
  readonly page: SermonProjectionSlide
  readonly index: number
  readonly count: number
  /** null for a hidden page, which isn't counted */
  readonly number: number | null
  readonly isActive: boolean
  readonly canHide: boolean
  readonly canDelete: boolean
  onAct(action: 'onSlideClick' | 'onToggleHidden' | 'onDeleteSlide', index: number): void
}

const PageCard = memo(function PageCard(props: PageCardProps) {
  const { page, index, count, number, isActive, canHide, canDelete, onAct } = props
  const { projectionType, hidden } = page
  // Hands the kind's colour to the stylesheet as a custom property; the cast is there because
  // CSSProperties doesn't list such names.
  const color = { '--kind': getProjectionTypeColor(projectionType) } as CSSProperties
  const hideText = hidden ? '显示此投影页' : '隐藏此投影页'
  const press = (action: 'onToggleHidden' | 'onDeleteSlide') => (event: MouseEvent) => {
    // Without this the click would rise to the li and be reported as onSlideClick, too.
    event.stopPropagation()
    onAct(action, index)
  }
  // The body button has no handler of its own: its click, also one made with the keyboard, rises
  // to the li, which reports the page.
  return (
    <li
      className={styles.card}
      aria-posinset={index + 1}
      aria-setsize={count}
      style={color}
      data-hidden={hidden || undefined}
      aria-current={isActive || undefined}
      onClick={() => onAct('onSlideClick', index)}
    >
      <button
        type="button"
        className={styles.body}
        aria-label={`${number ?? '–'} ${getSlidePreviewText(page)}`}
      >
        <PageBody page={page} />
      </button>
      <span className={styles.number}>{number ?? '–'}</span>
      <span className={styles.kind}>{getProjectionTypeLabel(projectionType)}</span>
      {canHide && (
        <button
          type="button"
          className={styles.hide}
          title={hideText}
          aria-label={hideText}
          onClick={press('onToggleHidden')}
        >
          {hidden ? <EyeInvisibleOutlined aria-hidden /> : <EyeOutlined aria-hidden />}
        </button>
      )}
      {canDelete && (
        <button
          type="button"
          className={styles.delete}
          title="删除此投影页"
          aria-label="删除此投影页"
          onClick={press('onDeleteSlide')}
        >
          <CloseOutlined aria-hidden />
        </button>
      )}
    </li>
  )
}, looksSame)

/** A page's place changes with every letter before it; its card doesn't. */
function looksSame(before: PageCardProps, after: PageCardProps): boolean {
  const { page: old, ...rest } = before
  const { page, ...next } = after
  // Props other than the page are compared by identity, which is why onAct has to stay the same
  // function. Of the page only the listed fields and the items count, so a change of pmPos alone
  // draws nothing. Whatever else a card begins to show from the page must be added here, or the
  // card keeps its old picture.
  return (
    Object.entries(rest).every(([name, value]) => value === next[name as keyof typeof next]) &&
    (['projectionType', 'title', 'content', 'imageCaption', 'hidden'] as const).every(
      (field) => old[field] === page[field],
    ) &&
    old.items?.join('\n') === page.items?.join('\n')
  )
}

/** Pages come from files and clouds of others: what they hold is cleaned wherever it is shown. */
const clean = (html: string) => ({ __html: sanitizeHtml(html) })

function PageBody({ page }: { readonly page: SermonProjectionSlide }) {
  const { projectionType, title, items = [], content } = page
  // The order decides: a table with content is drawn as a table even if it has a title, and a
  // title goes before the points. A page with neither that isn't of the points kind shows its
  // preview text, which React inserts as plain text.
  if (projectionType === 'table' && content) return <TablePreview html={content} />
  if (title) return <span dangerouslySetInnerHTML={clean(title)} />
  if (projectionType !== 'points') return <span>{getSlidePreviewText(page)}</span>
  return (
    <span className={styles.items}>
      {items.slice(0, SHOWN_ITEMS).map((item, index) => (
        <span key={index}>
          <i>•</i>
          <span dangerouslySetInnerHTML={clean(item)} />
        </span>
      ))}
      {items.length > SHOWN_ITEMS && <small>{`+${items.length - SHOWN_ITEMS}`}</small>}
    </span>
  )
}

/** Fonts and widths settle a moment after the table is there. */
const SETTLED_AFTER_MS = 50

/** A whole table, as small as it has to be. */
export function TablePreview({ html }: { readonly html: string }) {
  const box = useRef<HTMLSpanElement>(null)
  const content = clean(html)
  // A layout effect runs before the browser paints, so the table isn't seen at full size first.
  // The cleanup drops the later fit when the html changes or the preview goes away.
  useLayoutEffect(() => {
    inkCells(box.current)
    if (html) fitTable(box.current)
    const timer = setTimeout(() => fitTable(box.current), SETTLED_AFTER_MS)
    return () => clearTimeout(timer)
  }, [html])
  return (
    <span ref={box} className={styles.table}>
      <span dangerouslySetInnerHTML={content} />
    </span>
  )
}

/** The card's light text can't be read in a light cell. */
function inkCells(box: HTMLElement | null): void {
  for (const { style } of box?.querySelectorAll<HTMLElement>('td, th') ?? []) {
    // Reads inline styles only: a cell whose background comes from a stylesheet, or that has none,
    // keeps its colour.
    if (style.backgroundColor) style.color = inkOn(style.backgroundColor)
  }
}

function fitTable(box: HTMLElement | null): void {
  // This is the span around the inserted html, not the table element itself.
  const table = box?.firstElementChild as HTMLElement | null | undefined
  if (!box || !table) return
  table.style.transform = 'scale(1)'
  const { scrollWidth, scrollHeight } = table
  // Something without a size would lead to a division by zero below; it stays at scale(1).
  if (scrollWidth === 0 || scrollHeight === 0) return
  // The smaller ratio makes both directions fit, and the 1 keeps a small table from growing. A
  // table of 400 × 200 in a box of 200 × 150 gets min(0.5, 0.75, 1) = 0.5.
  const scale = Math.min(box.clientWidth / scrollWidth, box.clientHeight / scrollHeight, 1)
  table.style.transform = `scale(${scale})`
}
