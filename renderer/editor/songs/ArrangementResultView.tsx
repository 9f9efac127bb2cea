/*
 * Shows the state of a song proposal: the steps while it is being made, the error if that failed,
 * and then the slots with their songs. What it draws comes from the program store, and ticks,
 * discarding and adding go back there as actions, so the cards hold no state of their own.
 * Cancelling and retrying go through the arranging module instead. Progress goes before a result,
 * so the store has to clear the progress before the songs can appear.
 */
import { CheckOutlined } from '@ant-design/icons'
import { Button, Checkbox, Collapse, Spin } from 'antd'
import { useTranslation } from 'react-i18next'
import type { ArrangementProgress, ArrangementResult, ArrangementSlot } from '../../../bridge/records'
import { useProgramStore } from '../../program/store'
import { ArrangedSongRow } from './ArrangedSongRow'
import styles from './ArrangementResultView.module.css'
import { arrangeAgain, cancelArrangement } from './arrange-songs'
import { STEP_LABELS } from './song-selection'

/** Stands in the place of the lyrics while songs are proposed and until the proposal is taken or dropped. */
export function ArrangementResultView() {
  // Progress and result are selected one by one, so changes elsewhere in the store don't render
  // this again.
  const progress = useProgramStore((state) => state.arrangementProgress)
  const result = useProgramStore((state) => state.arrangementResult)
  if (progress) return <ProgressCard progress={progress} />
  // Without a result, its empty value is returned and nothing is drawn.
  return result && <ResultCard result={result} />
}

/**
 * The header with the cancel button stays in both cases below, so a failed run can be left as well
 * as repeated.
 */
function ProgressCard({ progress }: { readonly progress: ArrangementProgress }) {
  const { t } = useTranslation(['editor', 'common'])
  return (
    <section className={styles.card} aria-label={t('arrangement.title')}>
      <header className={styles.header}>
        <h2>{t('arrangement.title')}</h2>
        <Button type="text" size="small" onClick={cancelArrangement}>
          {t('common:cancel')}
        </Button>
      </header>
      <ArrangementProgressView progress={progress} />
    </section>
  )
}

/**
 * An error takes the place of the whole list of steps, whatever had been completed by then.
 */
function ArrangementProgressView({ progress }: { readonly progress: ArrangementProgress }) {
  const { t } = useTranslation(['editor', 'common'])
  const { currentStep, completedSteps, error } = progress
  if (error) {
    return (
      <div className={styles.failure}>
        <p role="alert">{t('arrangement.failed', { error })}</p>
        <Button size="small" onClick={arrangeAgain}>
          {t('common:retry')}
        </Button>
      </div>
    )
  }
  // The type admits only keys of STEP_LABELS. Those keys also give the list below its rows and
  // their order, so a step added there shows up here.
  const label = (step: keyof typeof STEP_LABELS) => t(`arrangement.${STEP_LABELS[step]}`)
  return (
    <div className={styles.progress}>
      <Spin size="large" />
      <ol>
        {(Object.keys(STEP_LABELS) as (keyof typeof STEP_LABELS)[]).map((step) => {
          const isDone = completedSteps.includes(step)
          // Done wins over active: a step that is both completed and current gets the tick and
          // loses aria-current. A step that is neither has no data-state at all.
          const state = isDone ? 'done' : step === currentStep ? 'active' : undefined
          return (
            <li key={step} data-state={state} aria-current={state === 'active' ? 'step' : undefined}>
              {isDone && <CheckOutlined aria-hidden />} {label(step)}
            </li>
          )
        })}
      </ol>
      <p role="status">{t('arrangement.processing', { step: label(currentStep) })}</p>
    </div>
  )
}

function ResultCard({ result }: { readonly result: ArrangementResult }) {
  const { t } = useTranslation(['editor', 'common'])
  // Read once without subscribing, as only the actions are needed; new content arrives through the
  // result prop.
  const { applyArrangementAsSlides, clearArrangement } = useProgramStore.getState()
  const title = t('arrangement.titleWithTemplate', { name: result.templateName })
  // Unticked slots stay on show but don't count. With none ticked, the button for adding is
  // disabled.
  const checked = result.slots.filter((slot) => slot.checked)
  // Counts songs, not slots, and leaves the alternatives out: ticked slots with 3 and 2 songs
  // beside an unticked one with 4 give 5.
  const count = checked.reduce((sum, { songs }) => sum + songs.length, 0)
  return (
    <section className={styles.card} aria-label={title}>
      <header className={styles.header}>
        <h2>{title}</h2>
        <Button type="text" size="small" onClick={clearArrangement}>
          {t('common:close')}
        </Button>
      </header>
      <div className={styles.result}>
        {result.overallNarrative && <p className={styles.narrative}>{result.overallNarrative}</p>}
        {result.slots.map((slot) => (
          <SlotCard key={slot.slotId} slot={slot} />
        ))}
      </div>
      <footer className={styles.footer}>
        <Button type="primary" disabled={checked.length === 0} onClick={applyArrangementAsSlides}>
          {t('arrangement.addToProgram', { count })}
        </Button>
        <Button onClick={clearArrangement}>{t('common:discard')}</Button>
      </footer>
    </section>
  )
}

/**
 * The tick applies to the whole slot, not to single songs. Alternatives use the same row without
 * canReplace, so they can be read but not swapped. The keys join song id and position, which keeps
 * them distinct when a song occurs twice in one list; a song with another id gets a new row, with
 * its lyrics and search folded.
 */
function SlotCard({ slot }: { readonly slot: ArrangementSlot }) {
  const { t } = useTranslation('editor')
  const { slotId, slotName, songs, alternatives, checked } = slot
  return (
    <section className={styles.slot} data-checked={checked} aria-label={slotName}>
      <header>
        <Checkbox checked={checked} onChange={() => useProgramStore.getState().toggleArrangementSlot(slotId)}>
          {slotName}
        </Checkbox>
        <small>{t('arrangement.songCount', { count: songs.length })}</small>
      </header>
      {songs.map((song, index) => (
        <ArrangedSongRow key={`${song.songId}-${index}`} song={song} slotId={slotId} canReplace />
      ))}
      {alternatives.length > 0 && (
        <Collapse
          ghost
          className={styles.alternatives}
          items={[
            {
              key: 'alternatives',
              label: t('arrangement.alternativeCount', { count: alternatives.length }),
              children: alternatives.map((song, index) => (
                <ArrangedSongRow key={`${song.songId}-${index}`} song={song} slotId={slotId} />
              )),
            },
          ]}
        />
      )}
    </section>
  )
}
