/*
 * Draws a sermon's headings as an ordered list and makes a button of each heading that has a page.
 * The headings are matched to the slides by their plain words, and the list reads the resulting
 * page numbers by position. A click passes the sermon's id and the page index on; the page marked
 * as current comes from the sermon itself.
 */
import type { CSSProperties } from 'react'
import { toPlainWords } from '../../../bridge/plain-words'
import type { SermonProjectionSlide, SermonSlide } from '../../../bridge/records/program'
import type { OutlineEntry } from '../../manuscript/parse-manuscript'
import { unescapeHtml } from '../../program/scripture-html'
import { leafToSermonPage } from '../preview/pick-page'
import styles from './SermonOutline.module.css'

interface SermonOutlineProps {
  readonly sermon: SermonSlide
  readonly outline: readonly OutlineEntry[]
}

/** The headings of a sermon. One that has a page of its own brings it up. */
export function SermonOutline({ sermon, outline }: SermonOutlineProps) {
  const { id, projectionSlides, currentProjectionIndex = 0 } = sermon
  const pageIndexes = findHeadingPages(outline, projectionSlides)
  return (
    <ol className={styles.outline}>
      {outline.map(({ line, level, text }, index) => {
        const pageIndex = pageIndexes[index]
        // The top level 1 gives an indent of 0.
        const indent = { '--indent': level - 1 } as CSSProperties
        return (
          <li key={line} style={indent}>
            {pageIndex < 0 ? (
              <span className={styles.row}>{text}</span>
            ) : (
              <button
                type="button"
                className={styles.row}
                aria-current={pageIndex === currentProjectionIndex || undefined}
                onClick={() => leafToSermonPage({ id }, pageIndex)}
              >
                <span className={styles.number}>{pageIndex + 1}</span>
                {text}
              </button>
            )}
          </li>
        )
      })}
    </ol>
  )
}

/**
 * Which page each heading has, -1 for none. They stand in the same order. Whoever reads both from their end passes over the
 * pages of the preacher's notes.
 */
function findHeadingPages(
  outline: readonly OutlineEntry[],
  pages: readonly SermonProjectionSlide[],
): readonly number[] {
  // Exclusive upper bound of the search, lowered to each page found so that a page serves one
  // heading at most. With pages [A, note, A] and headings [A, A], the last heading gets page 2 and
  // the first gets 0.
  let end = pages.length
  return outline
    .toReversed()
    .map(({ text }) => {
      const words = toPlainWords(text.replace(/&#\d+;/g, ''))
      // Tags go before the entities are decoded, so an escaped "<" in a title isn't taken for the
      // start of a tag.
      const isIts = ({ projectionType, title = '' }: SermonProjectionSlide) =>
        projectionType === 'heading' && toPlainWords(unescapeHtml(title.replace(/<[^>]*>/g, ''))) === words
      const place = pages.findLastIndex((page, index) => index < end && isIts(page))
      // A heading without a page leaves the bound alone, so those before it can still be found.
      if (place >= 0) end = place
      return place
    })
    .toReversed()
}
