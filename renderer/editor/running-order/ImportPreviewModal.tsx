/*
 * Lets the operator choose items out of another programme file and hands the chosen ones on. The
 * dialog keeps a set of ticked positions, starts it full at each opening, and on confirmation
 * filters the file's items by it. Each item is drawn by a memoized group that holds no state of
 * its own: it gets its tick from the dialog and reports clicks by position. Positions serve as
 * identity throughout, so the list must not be reordered while the dialog is open.
 */
import { Button, Checkbox, Empty, Modal } from 'antd'
import { memo, useCallback, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProgramDocument, Slide } from '../../../bridge/records/program'
import { getTypeConfig } from '../../program/item-kinds'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import styles from './ImportPreviewModal.module.css'
import { ImportThumbnails } from './ImportThumbnails'
import { kindLabel } from './kind-label'

interface ImportPreviewModalProps {
  readonly open: boolean
  readonly program: ProgramDocument | null
  /** Gets the ticked items in the order of the file. */
  readonly onImport: (slides: readonly Slide[]) => void
  readonly onCancel: () => void
}

/**
 * One shared array, not a new one at each drawing: the comparison of shown and toShow goes by
 * identity, and a fresh empty array would differ every time and make the dialog draw itself
 * without end.
 */
const NOTHING: readonly Slide[] = []
/**
 * Takes the positions, not the items: three items give the set of 0, 1 and 2.
 */
const everyPosition = (slides: readonly Slide[]): ReadonlySet<number> => new Set(slides.keys())

/** Shows what another programme file holds and asks which items to take. */
export function ImportPreviewModal({ open, program, onImport, onCancel }: ImportPreviewModalProps) {
  const { t } = useTranslation(['program', 'common'])
  const slides = program?.program ?? NOTHING
  const [ticked, setTicked] = useState(() => everyPosition(slides))
  const [shown, setShown] = useState<readonly Slide[] | null>(null)
  // Each opening starts with everything ticked, whatever was chosen the last time.
  const toShow = open ? slides : null
  // State is set while drawing, so React starts over before children see the old ticks. Storing
  // toShow first is what ends the loop. Closing turns it to null, so opening the same file again
  // counts as a change; so does another file arriving while the dialog is open.
  if (shown !== toShow) {
    setShown(toShow)
    setTicked(everyPosition(slides))
  }

  useEscapeToClose(open, onCancel, ESCAPE_PRIORITY.MODAL)

  // The function stays the same across drawings, or the memo around each group would never hold
  // and one tick would redraw all thumbnails.
  const toggle = useCallback(
    (position: number) =>
      setTicked((before) => {
        const after = new Set(before)
        // delete answers false when the position wasn't there, and only then is it added: from 0
        // and 2, toggling 2 leaves 0, while toggling 1 gives all three. It works on a copy,
        // because React ignores a set it already holds.
        if (!after.delete(position)) after.add(position)
        return after
      }),
    [],
  )

  // Confirming filters the items instead of walking through the set, so ticking 2 before 0 still
  // hands on item 0 first.
  return (
    <Modal
      open={open}
      width={800}
      centered
      destroyOnHidden
      title={t('importPreview.title')}
      okText={t('importPreview.import', { count: ticked.size })}
      okButtonProps={{ disabled: ticked.size === 0 }}
      cancelText={t('common:cancel')}
      onOk={() => onImport(slides.filter((_, position) => ticked.has(position)))}
      onCancel={onCancel}
    >
      {slides.length === 0 ? (
        <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={t('importPreview.empty')} />
      ) : (
        <>
          <div className={styles.bar}>
            <Button size="small" onClick={() => setTicked(everyPosition(slides))}>
              {t('batch.selectAll')}
            </Button>
            <Button size="small" onClick={() => setTicked(new Set())}>
              {t('batch.deselectAll')}
            </Button>
            <span>{t('importPreview.total', { count: slides.length })}</span>
          </div>
          <div className={styles.groups}>
            {slides.map((slide, position) => (
              <ImportGroup
                key={position}
                slide={slide}
                position={position}
                isTicked={ticked.has(position)}
                onToggle={toggle}
              />
            ))}
          </div>
        </>
      )}
    </Modal>
  )
}

interface ImportGroupProps {
  readonly slide: Slide
  readonly position: number
  readonly isTicked: boolean
  readonly onToggle: (position: number) => void
}

const ImportGroup = memo(function ImportGroup({ slide, position, isTicked, onToggle }: ImportGroupProps) {
  const { t } = useTranslation(['program', 'common'])
  const { icon, color } = getTypeConfig(slide.type)
  // The whole section toggles on a click. The checkbox keeps its own click from rising, or one
  // press would toggle twice and change nothing.
  return (
    <section className={styles.group} data-ticked={isTicked} onClick={() => onToggle(position)}>
      <header>
        <Checkbox
          aria-label={slide.title}
          checked={isTicked}
          onClick={(event) => event.stopPropagation()}
          onChange={() => onToggle(position)}
        />
        <span style={{ color }} aria-hidden="true">
          {icon}
        </span>
        <span className={styles.title} title={slide.title}>
          {slide.title}
        </span>
        <small style={{ color: `color-mix(in srgb, ${color} 50%, var(--qz-text))` }}>
          {kindLabel(t, slide.type)}
        </small>
        <small>#{position + 1}</small>
      </header>
      <ImportThumbnails slide={slide} />
    </section>
  )
})
