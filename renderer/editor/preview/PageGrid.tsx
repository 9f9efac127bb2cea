/*
 * Draws the pages of a slide deck, a PDF or a picture set as a grid of clickable cards, under a
 * heading that counts the current page. The current page is read through getPlace and a click goes
 * out through gotoPage, so the grid keeps no page state of its own. Cards are memoised and take
 * plain values instead of the slide, which lets React skip those whose values stay the same. The
 * current card also carries the preview widgets, fitted to its size. A card's picture ends as an
 * image, a placeholder or a sign with the page's name, depending on its address and on whether it
 * loaded.
 */
import { FileUnknownOutlined } from '@ant-design/icons'
import { Empty } from 'antd'
import { memo, type ReactNode, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_STYLE } from '../../../bridge/records/defaults'
import { getPlace } from '../../program/cursors'
import { useProgramStore } from '../../program/store'
import { useFileUrl } from '../../system/resource-folders'
import { useSmallPicture } from '../../system/small-picture'
import { isProjecting } from '../outputs/on-air'
import { PreviewWidgets } from './CanvasLayers'
import { CardGrid } from './CardGrid'
import card from './card.module.css'
import { fitCanvas } from './DesignCanvas'
import { useShownCanvas } from './displayed'
import { EmptyPage } from './EmptyPage'
import { NumberHint } from './NumberHint'
import styles from './PageGrid.module.css'
import { gotoPage, type PagedSlide } from './pick-page'
import { useContentSize } from './use-content-size'
import { useKeptInView } from './use-kept-in-view'

/** What differs between slide decks, PDF files and picture sets. */
export const PAGE_KINDS = {
  ppt: { noPages: 'preview.pptNoPages', attribute: 'data-ppt-page', pageName: 'PPT' },
  pdf: { noPages: 'preview.pdfNoPages', attribute: 'data-pdf-page', pageName: 'PDF' },
  image: { noPages: 'preview.imageNoPages', attribute: 'data-image-page', pageName: '图片' },
} as const

/** All pages of a document; a click puts one on the screens. */
export function PageGrid({ slide }: { readonly slide: PagedSlide }) {
  const { t } = useTranslation('editor')
  // Either state turns the cards off: while an item is being changed or newly made, its pages can
  // be looked at but a click sends nothing out.
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  const isNew = useProgramStore((state) => state.creationDraft !== null)
  const kind = PAGE_KINDS[slide.type]
  const pages = slide.pages ?? []
  const currentPage = getPlace(slide)
  const grid = useKeptInView(!isEditing, slide.id, currentPage)
  useMissingNotice(slide, currentPage)
  // The return stands after the hooks because React needs the same hooks in the same order at
  // every render, and the pages may come or go while this is mounted. The heading below can then
  // count on at least one page: place 0 of 12 reads "1 / 12".
  if (pages.length === 0) return <EmptyPage isOnPicture text={t(kind.noPages)} />
  return (
    <>
      <header className={card.heading}>
        <strong className={card.title}>{slide.title}</strong>
        <span className={card.progress}>{`${currentPage + 1} / ${pages.length}`}</span>
      </header>
      <CardGrid list={grid} slideId={slide.id} count={pages.length} currentIndex={currentPage} shape={16 / 9}>
        {(position) => {
          // Position counts along the array, while index is stored with the page. The number, the
          // mark and the click go by index, so a page has to carry the number that getPlace counts
          // by. An empty thumbnailUrl falls through to the full picture, which ?? would not do.
          const { index, thumbnailUrl, imageUrl } = pages[position]
          return (
            <PageThumbnail
              slideId={slide.id}
              type={slide.type}
              index={index}
              path={thumbnailUrl || imageUrl}
              isCurrent={index === currentPage}
              isSelectable={!isEditing && !isNew}
            />
          )
        }}
      </CardGrid>
      <NumberHint />
    </>
  )
}

/** A picture that is shown from a memory stick may be gone, and here its thumbnail would still look well. */
function useMissingNotice(slide: PagedSlide, currentPage: number): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: said when the page comes up, not with each edit
  useEffect(() => {
    // Slide decks and PDF files leave here at once. So does a set without pages or a place past
    // its end, since the optional steps then give undefined, which isn't 'external'.
    if (slide.type !== 'image' || slide.pages?.[currentPage]?.storageMode !== 'external' || !isProjecting())
      return
    workingCopy.tellMissingMedia({
      program: [slide],
      defaultStyle: DEFAULT_STYLE,
      profiles: [],
      displayAssignments: {},
    })
  }, [slide.id, currentPage])
}

interface PageThumbnailProps {
  readonly slideId: string
  readonly type: PagedSlide['type']
  readonly index: number
  readonly path: string
  readonly isCurrent: boolean
  /** false for an item that isn't in the programme yet, or is being changed */
  readonly isSelectable: boolean
}

/**
 * It takes the slide's id and not the slide: an edit that makes a new slide object would otherwise
 * redraw the whole grid, although path and index are unchanged.
 */
const PageThumbnail = memo(function PageThumbnail({
  slideId,
  type,
  index,
  path,
  isCurrent,
  isSelectable,
}: PageThumbnailProps) {
  const { attribute, pageName } = PAGE_KINDS[type]
  const show = () => {
    // Looked up at the click, so gotoPage gets the slide as the store holds it by then, not as it
    // was when the card was drawn. If the item has left the programme meanwhile, nothing happens.
    const slide = useProgramStore.getState().program.find((candidate) => candidate.id === slideId)
    if (slide) gotoPage(slide as PagedSlide, index)
  }
  // The attribute's name depends on the kind and its value counts from 0: the third page of a PDF
  // has data-pdf-page 2, while the card reads 3.
  return (
    <button
      type="button"
      className={`${card.card} ${styles.page}`}
      aria-current={isCurrent || undefined}
      disabled={!isSelectable}
      onClick={show}
      {...{ [attribute]: index }}
    >
      <span className={`${card.number} ${styles.number}`} aria-hidden>
        {index + 1}
      </span>
      <PagePicture path={path} name={`${pageName} ${index + 1}`} />
      {isCurrent && <WidgetsOnCard />}
    </button>
  )
})

/** A picture fills the screen, so on its card they stand where people see them. */
function WidgetsOnCard() {
  const card = useRef<HTMLSpanElement>(null)
  const canvas = useShownCanvas()
  const { canvasScale, canvasOffsetX, canvasOffsetY } = fitCanvas(canvas, useContentSize(card))
  // The inner span keeps the full width and height of the canvas and is shrunk as a whole by zoom,
  // so the widgets can be laid out as on the canvas. A scale of 0 is replaced by 1.
  const place = { left: canvasOffsetX, top: canvasOffsetY, ...canvas, zoom: canvasScale || 1 }
  return (
    <span ref={card} className={styles.widgets} inert>
      <span style={place}>
        <PreviewWidgets />
      </span>
    </span>
  )
}

interface PagePictureProps {
  readonly path: string
  readonly name: string
  /** for a page that has no file here */
  readonly placeholder?: ReactNode
}

/** A page's picture, whole; its name where the file can't be shown. */
export function PagePicture({ path, name, placeholder }: PagePictureProps) {
  const url = useFileUrl()(path)
  const small = useSmallPicture(url)
  // Holds the address that failed, not just a flag. When the path changes, the two no longer
  // match, and the new picture gets its try without any reset.
  const [failedUrl, setFailedUrl] = useState<string>()
  // Without an address there is nothing to load or to fail. A placeholder of null counts as none,
  // because of ??, and gives the empty picture too.
  if (!url) {
    return (
      placeholder ?? (
        <Empty className={styles.placeholder} image={Empty.PRESENTED_IMAGE_SIMPLE} description={false} />
      )
    )
  }
  if (failedUrl === url) {
    return (
      <span className={styles.missing} role="img" aria-label={name}>
        <FileUnknownOutlined />
        {name}
      </span>
    )
  }
  return (
    <img
      {...small}
      className={styles.picture}
      alt={name}
      draggable={false}
      onError={() => setFailedUrl(url)}
    />
  )
}
