/*
 * Shows a Bible passage as a heading with a row of numbered chips below it, one for each frame
 * that has a label. Frames and the current position come from the entry of framesByProfile that
 * belongs to this output. A chip knows its index but not its slide: on a click it asks the store
 * for the displayed slide and passes that to gotoBibleFrame.
 */
import { memo } from 'react'
import type { BibleFrame, BibleSlide } from '../../../bridge/records/program'
import { getBibleMaxFrameCount } from '../../program/frame-states'
import { useProgramStore } from '../../program/store'
import styles from './BibleStrip.module.css'
import { getFrameLabel } from './bible-frame-label'
import { getDisplayedSlide, useOutputId } from './displayed'
import { NumberHint } from './NumberHint'
import { gotoBibleFrame } from './pick-page'
import strip from './strip.module.css'
import { useKeptInView } from './use-kept-in-view'

const noFrames: readonly BibleFrame[] = []

/** The screens of a passage by their verses. */
export function BibleStrip({ slide }: { readonly slide: BibleSlide }) {
  const outputId = useOutputId()
  const { frames = noFrames, currentFrame = 0 } = slide.framesByProfile?.[outputId] ?? {}
  const seenOutputs = useProgramStore((state) => state.seenOutputs)
  // The count takes in seenOutputs and not just this output, so the strip can appear while frames
  // is still empty, with a heading but no progress and no chips.
  const isMeasured = getBibleMaxFrameCount(slide, seenOutputs) > 0
  const row = useKeptInView(true, slide.id, currentFrame)
  if (!isMeasured) return null
  return (
    <footer className={strip.strip}>
      <header className={strip.heading}>
        <strong className={strip.title}>{slide.title}</strong>
        {/* Of the screens below: another output may need more of them. */}
        {frames.length > 0 && (
          <span className={strip.progress}>{`${currentFrame + 1} / ${frames.length}`}</span>
        )}
      </header>
      <div className={strip.row} ref={row}>
        {frames.map((frame, index) => {
          // The index is the place in frames, so a frame without a label leaves a gap instead of
          // shifting the rest: if the second of three has none, the chips read 1 and 3.
          const label = getFrameLabel(slide, frame)
          return (
            label && <FrameChip key={index} index={index} label={label} isCurrent={index === currentFrame} />
          )
        })}
      </div>
      <NumberHint />
    </footer>
  )
}

interface FrameChipProps {
  readonly index: number
  readonly label: string
  readonly isCurrent: boolean
}

const FrameChip = memo(function FrameChip({ index, label, isCurrent }: FrameChipProps) {
  return (
    <button
      type="button"
      className={styles.chip}
      title={label}
      aria-current={isCurrent || undefined}
      onClick={() => {
        // Read at the moment of the click, because the memoized chip isn't drawn again when just
        // the slide object changes.
        const slide = getDisplayedSlide(useProgramStore.getState())
        if (slide?.type === 'bible') gotoBibleFrame(slide, index)
      }}
    >
      <span className={styles.number}>{index + 1}</span>
      {label}
    </button>
  )
})
