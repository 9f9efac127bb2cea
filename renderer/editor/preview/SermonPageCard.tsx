/*
 * Draws one page of a sermon as a small card, with a menu for its design. Images and tables are
 * drawn as the real page and scaled down; other kinds are reduced to a few plain lines, since
 * their letters would be too small. The card keeps no state: a click goes to gotoSermonPage, the
 * menu to the programme store. The proportions come from the shown canvas, so cards follow the
 * chosen output. Where points are revealed one by one, those still to come are marked.
 */
import { BgColorsOutlined, CloseOutlined } from '@ant-design/icons'
import { memo, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { SermonProjectionSlide } from '../../../bridge/records/program'
import type { PartialSlideStyle, SlideStyle } from '../../../bridge/records/style'
import { useProgramStore } from '../../program/store'
import { CanvasContext } from '../../slides/canvas'
import { CardMenu } from './CardMenu'
import card from './card.module.css'
import { useShownCanvas } from './displayed'
import { gotoSermonPage } from './pick-page'
import { SermonPage } from './SermonPage'
import styles from './SermonPageCard.module.css'
import { layerSectionStyles } from './section-style'
import { getSermonProjectionMeta } from './sermon-meta'
import { buildSermonThumbData, toPlainText } from './sermon-page'

/** px, as wide as the style sheet makes the card */
const CARD_WIDTH = 140

interface SermonPageCardProps {
  readonly slideId: string
  readonly sermonTitle: string
  readonly index: number
  readonly page: SermonProjectionSlide
  /** what the active output has of its own for this page */
  readonly override: PartialSlideStyle | undefined
  readonly baseStyle: SlideStyle
  readonly isCurrent: boolean
  /**
   * Undefined means that no count applies, as for pages that aren't on, and then no point is
   * marked as waiting.
   */
  readonly revealedCount: number | undefined
  /** false while the sermon is being made or edited: there is nothing to do with the card then */
  readonly isAtHand: boolean
  readonly isDesigning: boolean
}

/** One page of a sermon in small, with its kind and the marks that tell it apart. */
export const SermonPageCard = memo(function SermonPageCard(props: SermonPageCardProps) {
  // The props are also kept whole, since the miniature or the words below take the same set.
  const { slideId, index, page, isCurrent, isAtHand, isDesigning } = props
  const { t } = useTranslation('editor')
  const { label, color } = getSermonProjectionMeta(page.projectionType, t)
  // Read without subscribing: the card needs only the actions and should not redraw with each
  // change in the store.
  const { startDesigningSection, stopDesigningSection } = useProgramStore.getState()
  return (
    <div className={styles.place} data-hidden={page.hidden || undefined}>
      <button
        type="button"
        className={`${card.card} ${styles.page}`}
        title={describePage(page, label)}
        aria-label={`${index + 1} ${describePage(page, label)}`}
        aria-current={isCurrent || undefined}
        disabled={!isAtHand}
        onClick={() => {
          // Index is the page's place among the sermon's pages, counted from 0; the number on the
          // card is one higher.
          gotoSermonPage({ id: slideId }, index)
        }}
      >
        {page.projectionType === 'image' || page.projectionType === 'table' ? (
          <Miniature {...props} />
        ) : (
          <Words {...props} />
        )}
        <span className={styles.kindBar} style={{ background: color }} />
        <span className={card.number}>{index + 1}</span>
        <span className={styles.kind} style={{ color }}>
          {label}
        </span>
      </button>
      <span className={styles.corner}>
        {page.style && <span className={styles.styled}>🎨</span>}
        {isAtHand && (
          <CardMenu
            items={[
              {
                key: 'design',
                icon: <BgColorsOutlined aria-hidden />,
                label: t('preview.designStyle'),
                onClick: () => startDesigningSection(index),
              },
              {
                key: 'exit',
                icon: <CloseOutlined aria-hidden />,
                label: t('preview.exitDesign'),
                disabled: !isDesigning,
                onClick: stopDesigningSection,
              },
            ]}
          />
        )}
      </span>
    </div>
  )
})

/** In small, the letters of the page itself can't be read. */
function Words({ page, revealedCount = page.items?.length }: SermonPageCardProps) {
  const { width, height } = useShownCanvas()
  // Stripping the markup is tied to the page object, so revealing another point changes the marks
  // below without working out the lines again.
  const lines = useMemo(() => describeWords(page), [page])
  const shown = page.projectionType === 'points' ? revealedCount : undefined
  return (
    <span className={styles.frame} style={{ aspectRatio: `${width} / ${height}` }} aria-hidden>
      <span className={styles.words}>
        <span className={styles.menuRoom} />
        {lines.map((line, index) => (
          <span key={index} data-waiting={(shown !== undefined && index >= shown) || undefined}>
            {line}
          </span>
        ))}
      </span>
    </span>
  )
}

/** As many as a card has room for. */
function describeWords({ projectionType, title, content, items }: SermonProjectionSlide): string[] {
  const isHeading = projectionType === 'title' || projectionType === 'heading'
  // A heading is known by its title, other pages by their content; either falls back to the other
  // when empty.
  const text = isHeading ? title || content : content || title
  // Items go before running text, one line for each, which lets the reveal count be compared with
  // the line's index. Without text and items this gives one empty line.
  const lines = items?.length && !isHeading ? items : (text ?? '').split('\n')
  // Beside the card's own number, those of verses would be taken for more of it.
  const withoutNumbers = (line: string) => line.replace(/<sup\b.*?<\/sup>/g, '')
  // A line is cut to 200 characters, markup included, before it is cleaned, so a very long
  // paragraph costs little for a card that shows just its beginning.
  return lines.slice(0, 4).map((line) => toPlainText(withoutNumbers(line.slice(0, 200))))
}

function Miniature({ page, sermonTitle, override, baseStyle, revealedCount }: SermonPageCardProps) {
  const canvas = useShownCanvas()
  const { width, height } = canvas
  // The override of the active output goes over the page's own style, and the data is built again
  // only when one of its sources changes, since drawing a full page is the costly part of a card.
  const data = useMemo(() => {
    const pageStyle = layerSectionStyles(page.style, override)
    return buildSermonThumbData({ page, sermonTitle, pageStyle, baseStyle, revealedCount })
  }, [page, sermonTitle, override, baseStyle, revealedCount])
  // The page is laid out at full canvas size and then shrunk, so its lines break as on the
  // screens. For a canvas of 1920 by 1080 the scale is 140 / 1920, about 0.073, and the page
  // becomes 140 by about 79 px. The shift is written after the scale and so works in canvas
  // pixels: half of 1080 is 540, or about 39 px on the card.
  return (
    <span className={styles.frame} style={{ aspectRatio: `${width} / ${height}` }} aria-hidden>
      <span
        className={styles.canvas}
        style={{ width, height, transform: `scale(${CARD_WIDTH / width}) translateY(-50%)` }}
      >
        <CanvasContext value={canvas}>
          <SermonPage data={data} />
        </CanvasContext>
      </span>
    </span>
  )
}

function describePage({ title, content }: SermonProjectionSlide, label: string): string {
  // A title is used whole; content is cleaned first and then cut to 30 characters, so tags don't
  // use up the room. With neither, the label and its colon remain.
  const words = title ? toPlainText(title) : toPlainText(content ?? '').slice(0, 30)
  return `${label}: ${words}`
}
