/*
 * Shows the running order as rows, or three ways to fill it while it is empty. The program store
 * holds the data: the list selects the items, the current index and the item on air from it and
 * hands rows plain values. Hooks choose which indices are drawn, and spacers stand in for the
 * rest. In batch mode a header counts the selection and switches between selecting everything and
 * clearing. The template browser and the import dialog sit beside the list, so they outlast the
 * change from empty to filled.
 */
import { FolderOpenOutlined, ImportOutlined, ProfileOutlined } from '@ant-design/icons'
import { Button, Empty } from 'antd'
import { type CSSProperties, Fragment, type RefObject, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { getIdOnAir } from '../../program/hall'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { useFileState } from '../files/file-state'
import { useFileOperations } from '../files/use-file-operations'
import { Later } from '../startup/Later'
import { createListedItems } from './listed-items'
import styles from './ProgramList.module.css'
import { ProgramRow } from './ProgramRow'
import { useAddedInSight } from './use-added-in-sight'
import { useProgramImport } from './use-program-import'
import { useReordering } from './use-reordering'
import { useRowsInSight } from './use-rows-in-sight'

/** The running order: what the service brings, from top to bottom. */
export function ProgramList() {
  // The selector gives a boolean, so this component is drawn again when the program becomes empty
  // or filled, not with each edit of an item.
  const isEmpty = useProgramStore((state) => state.program.length === 0)
  const [isBrowsing, setBrowsing] = useState(false)
  const { startImport, isReading, importDialog } = useProgramImport()
  return (
    <>
      {isEmpty ? (
        <EmptyProgram
          isReading={isReading}
          onImport={startImport}
          onBrowseTemplates={() => setBrowsing(true)}
        />
      ) : (
        <RunningOrder />
      )}
      <Later part="TemplateBrowserModal" open={isBrowsing} onClose={() => setBrowsing(false)} />
      {importDialog}
    </>
  )
}

interface EmptyProgramProps {
  /**
   * Turns the import button into a loading one while a file is read. Opening a program has a
   * loading state of its own, taken from the file store.
   */
  readonly isReading: boolean
  readonly onImport: () => void
  readonly onBrowseTemplates: () => void
}

function EmptyProgram({ isReading, onImport, onBrowseTemplates }: EmptyProgramProps) {
  const { t } = useTranslation('program')
  const { handleLoad } = useFileOperations()
  const loading = useFileState((state) => state.loading)
  return (
    <div className={styles.empty}>
      <Empty
        image={Empty.PRESENTED_IMAGE_SIMPLE}
        className={styles.emptyPicture}
        description={t('list.emptyTitle')}
      />
      <p>{t('list.emptyHint')}</p>
      <div className={styles.ways}>
        <Button
          type="primary"
          size="large"
          block
          icon={<FolderOpenOutlined aria-hidden />}
          loading={loading}
          onClick={handleLoad}
        >
          {t('list.openProgram')}
        </Button>
        <Button
          size="large"
          block
          icon={<ImportOutlined aria-hidden />}
          loading={isReading}
          onClick={onImport}
        >
          {t('list.importProgram')}
        </Button>
        <Button size="large" block icon={<ProfileOutlined aria-hidden />} onClick={onBrowseTemplates}>
          {t('list.useTemplate')}
        </Button>
      </div>
    </div>
  )
}

function RunningOrder() {
  const { t } = useTranslation(['program', 'common'])
  // useState calls createListedItems once, on the first render, and keeps the selector it returns.
  // The store is thus asked with the same function on each draw, and a list mounted anew gets a
  // new one.
  const items = useProgramStore(useState(createListedItems)[0])
  const currentIndex = useProgramStore((state) => state.currentIndex)
  const editingSlideId = useProgramStore((state) => state.editingSlideId)
  const idOnAir = useProgramStore(getIdOnAir)
  const batchSelectMode = useProgramStore((state) => state.batchSelectMode)
  const selectedSlideIds = useProgramStore((state) => state.selectedSlideIds)
  const activeProfile = useProgramStore((state) => state.getActiveProfile())
  // Taken without a subscription because it is called while drawing. The rows learn its answer
  // whenever one of the subscribed values above causes a draw.
  const { hasProfileSlideOverride } = useProgramStore.getState()
  const { draggedIndex, dropPlace, dragHandlers } = useReordering()
  const order = useRef<HTMLFieldSetElement>(null)
  useCurrentInSight(order)
  const addedIndex = useAddedInSight(order, items)
  // Holds indices into items, not the items themselves. They have to be in ascending order, since
  // the spacers are worked out from the distance between neighbours.
  const drawn = useRowsInSight(order, items, currentIndex, draggedIndex, addedIndex)

  return (
    // A disabled group switches off the buttons of all rows without drawing the rows anew.
    <fieldset ref={order} className={styles.order} disabled={editingSlideId !== null} {...dragHandlers}>
      {batchSelectMode && <BatchHeader />}
      <ol
        className={styles.rows}
        aria-label={t('title')}
        data-projecting={idOnAir !== undefined || undefined}
      >
        {drawn.map((index, nth) => {
          // The spacer before a row covers the gap since the last drawn index, with -1 standing
          // for "none yet". With 10 items and drawn as [0, 5, 6], the gaps are 0, 4 and 0, and the
          // closing spacer gets 10 - 1 - 6 = 3, so 3 rows and 7 left out make 10. If nothing is
          // drawn, the closing spacer counts all 10.
          const slide = items[index]
          return (
            <Fragment key={slide.id}>
              <LeftOut count={index - (drawn[nth - 1] ?? -1) - 1} />
              <ProgramRow
                t={t}
                index={index}
                count={items.length}
                id={slide.id}
                type={slide.type}
                title={slide.title}
                isPlaceholder={slide.placeholder === true}
                isCurrent={index === currentIndex && !batchSelectMode}
                isEdited={slide.id === editingSlideId}
                isOnAir={slide.id === idOnAir}
                isSelected={batchSelectMode ? selectedSlideIds.has(slide.id) : undefined}
                overridingProfile={
                  activeProfile && hasProfileSlideOverride(activeProfile.id, slide.id)
                    ? activeProfile.name
                    : undefined
                }
                isDragged={index === draggedIndex}
                isDropTarget={index === dropPlace}
              />
            </Fragment>
          )
        })}
        <LeftOut count={items.length - 1 - (drawn.at(-1) ?? -1)} />
      </ol>
      <div className={styles.end} data-drop-place="end" data-drop-target={dropPlace === 'end'} />
    </fieldset>
  )
}

/** The room of items that aren't drawn. */
function LeftOut({ count }: { readonly count: number }) {
  // Neighbouring rows give a count of 0, and then no element is put between them. Otherwise the
  // count goes to the stylesheet as a custom property, so one element takes the place of many.
  if (count === 0) return null
  return (
    <li
      className={styles.leftOut}
      aria-hidden
      data-left-out={count}
      style={{ '--count': count } as CSSProperties}
    />
  )
}

/** A smaller window still shows the current item. */
function useCurrentInSight(order: RefObject<HTMLElement | null>): void {
  // The observer also reports once when it starts, so the current item is brought into sight on
  // mounting as well as on later changes of size.
  useEffect(() => {
    const panel = order.current?.parentElement
    if (!panel) return
    // The current row is looked up at each call, so the observer needn't be renewed when another
    // item becomes current. In batch mode no row has aria-current, and nothing scrolls.
    const show = () => panel.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
    const observer = new ResizeObserver(show)
    observer.observe(panel)
    return () => observer.disconnect()
  }, [order])
}

/** A selected item may have been deleted since. */
const countSelectedItems = ({ program, selectedSlideIds }: ProgramState) =>
  program.filter((slide) => selectedSlideIds.has(slide.id)).length

function BatchHeader() {
  const { t } = useTranslation('program')
  const count = useProgramStore(countSelectedItems)
  const total = useProgramStore((state) => state.program.length)
  const { selectAllSlides, clearSelection } = useProgramStore.getState()
  // Only ids still in the program are counted. With three ids selected, one of them deleted, and
  // five items left, count is 2 and the button offers to select all. The size of the set would
  // give 3. The case 0 of 0 doesn't come up, as an empty program shows no list.
  const isAllSelected = count >= total
  return (
    <div className={styles.batch}>
      <span aria-live="polite">{t('batch.selected', { count })}</span>
      <Button size="small" onClick={isAllSelected ? clearSelection : selectAllSlides}>
        {t(isAllSelected ? 'batch.deselectAll' : 'batch.selectAll')}
      </Button>
    </div>
  )
}
