/*
 * Edits a countdown's settings and runs it. Two streams leave this form: onChange carries lasting
 * settings such as the duration, onStateChange carries the running state with its remaining time.
 * The state handed in is first completed and then checked against the clock, and the parts below
 * work with that corrected state. The duration fields and the play buttons keep no state of their
 * own, so what they show follows from the props.
 */
import { CaretRightOutlined, PauseOutlined, UndoOutlined } from '@ant-design/icons'
import { Button, Input } from 'antd'
import { useTranslation } from 'react-i18next'
import type { CountdownWidget, WidgetRuntimeState } from '../../../bridge/records/widgets'
import { DURATION_PRESETS } from '../../program/widget-tables'
import { getCountdownState, type WidgetChanges } from '../../program/widgets'
import { readRemainingTime, useRemainingTime } from '../../slides'
import { ToggleField } from '../../ui/controls'
import { Field } from '../../ui/Field'
import { NumberField } from '../../ui/NumberField'
import { Choice } from './settings'
import { WidgetPositionPicker } from './WidgetPositionPicker'
import styles from './widgets.module.css'

/**
 * Stands in for the last state once the time has run out: stopped, with nothing left.
 */
const OVER: WidgetRuntimeState = { isRunning: false, remainingTime: 0 }

/**
 * The state may be absent; getCountdownState then works one out from the widget. Changes are
 * partial, so each control reports just the properties it owns.
 */
interface CountdownWidgetConfigProps {
  readonly widget: CountdownWidget
  readonly state?: WidgetRuntimeState
  onChange(changes: WidgetChanges): void
  onStateChange(state: WidgetRuntimeState): void
}

/** How long a countdown takes and how it looks, and the buttons that run it. */
export function CountdownWidgetConfig({
  widget,
  state,
  onChange,
  onStateChange,
}: CountdownWidgetConfigProps) {
  const { t } = useTranslation('editor')
  const lastState = getCountdownState(widget, state)
  // The outputs count by themselves and never report back. One that has run out waits to be started anew.
  const seenState = useRemainingTime(lastState) > 0 ? lastState : OVER
  // Taken from the corrected state, not the last one. A countdown that ran out counts as stopped
  // although its stored state still says running, which unlocks the duration fields and brings
  // back the start button.
  const { isRunning } = seenState

  // Serves the presets and the three fields alike. With 300 chosen, a waiting countdown gets
  // duration 300 and 300 seconds remaining; a running one only gets the new duration, which counts
  // from its next reset or restart.
  const setDuration = (duration: number) => {
    onChange({ duration })
    // A running countdown goes on; a waiting one shows its new length at once.
    if (!isRunning) onStateChange({ isRunning: false, remainingTime: duration })
  }

  return (
    <>
      <Field isQuiet label={t('widget.countdownQuickSet')}>
        <div className={styles.presets}>
          {DURATION_PRESETS.map(({ key, seconds }) => (
            <Button
              key={key}
              size="small"
              type={seconds === widget.duration ? 'primary' : 'default'}
              aria-pressed={seconds === widget.duration}
              onClick={() => setDuration(seconds)}
            >
              {t(`widget.${key}`)}
            </Button>
          ))}
        </div>
      </Field>
      <DurationFields duration={widget.duration} disabled={isRunning} onChange={setDuration} />
      <Choice
        label={t('widget.countdownDisplayFormat')}
        value={widget.displayMode}
        options={[
          ['hms', t('widget.countdownHMS')],
          ['ms', t('widget.countdownMS')],
          ['seconds', t('widget.countdownSecondsOnly')],
        ]}
        onChange={(displayMode) => onChange({ displayMode })}
      />
      <ToggleField
        label={t('widget.countdownShowProgress')}
        checked={widget.showProgressBar}
        onChange={(showProgressBar) => onChange({ showProgressBar })}
      />
      <ToggleField
        label={t('widget.countdownShowEndMessage')}
        checked={widget.showEndMessage}
        onChange={(showEndMessage) => onChange({ showEndMessage })}
      />
      {widget.showEndMessage && (
        <Input
          aria-label={t('widget.countdownEndPlaceholder')}
          placeholder={t('widget.countdownEndPlaceholder')}
          value={widget.endMessage}
          onChange={(event) => onChange({ endMessage: event.target.value })}
        />
      )}
      <WidgetPositionPicker
        {...widget}
        onPositionChange={(position) => onChange({ position })}
        onOffsetChange={(offsetX, offsetY) => onChange({ offsetX, offsetY })}
      />
      <PlayControls widget={widget} state={seenState} onStateChange={onStateChange} />
    </>
  )
}

/**
 * The duration is in whole seconds. The fields are disabled while the countdown runs; the presets
 * stay usable.
 */
interface DurationFieldsProps {
  readonly duration: number
  readonly disabled: boolean
  onChange(duration: number): void
}

/**
 * Shows one number of seconds as hours, minutes and seconds, and puts it together again on each
 * change.
 */
function DurationFields({ duration, disabled, onChange }: DurationFieldsProps) {
  const { t } = useTranslation('editor')
  // 3725 seconds become 1, 2 and 5: 3725 / 3600 is 1, the remaining 125 / 60 is 2, and 5 are left
  // over.
  const parts = [Math.floor(duration / 3600), Math.floor((duration % 3600) / 60), duration % 60] as const
  // In the same order as the parts above, since a field finds its value by its index. The limits
  // allow at most 23:59:59, which is 86399 seconds.
  const fields = [
    { unit: t('widget.countdownHour'), max: 23 },
    { unit: t('widget.countdownMin'), max: 59 },
    { unit: t('widget.countdownSec'), max: 59 },
  ]
  const change = (part: number, value: number) => {
    // The with method copies the tuple and swaps a single part. Minutes set to 10 in 1:02:05 give
    // 3600 + 600 + 5 = 4205 seconds.
    const [hours, minutes, seconds] = parts.with(part, value)
    // Never less than a second: with all three parts at 0 the duration becomes 1, and the last
    // field shows it. A countdown of 0 would be over before it began.
    onChange(Math.max(1, hours * 3600 + minutes * 60 + seconds))
  }
  return (
    <Field isQuiet label={t('widget.countdownCustomDuration')}>
      <div className={styles.duration}>
        {fields.map(({ unit, max }, part) => (
          <span key={unit}>
            <NumberField
              isWhole
              min={0}
              max={max}
              disabled={disabled}
              aria-label={unit}
              value={parts[part]}
              emptyValue={0}
              onChange={(value) => change(part, value)}
            />
            {unit}
          </span>
        ))}
      </div>
    </Field>
  )
}

/**
 * Required, because the form above has already replaced an absent state.
 */
type PlayControlsProps = Required<Pick<CountdownWidgetConfigProps, 'widget' | 'state' | 'onStateChange'>>

/**
 * Each button sends a complete new state. Pause has to work out the time left at the click, since
 * the state holds the figure from when it was last set. Start goes on from that figure, and reset
 * stops with the full duration.
 */
function PlayControls({ widget, state, onStateChange }: PlayControlsProps) {
  const { t } = useTranslation('editor')
  const { isRunning, remainingTime } = state
  // At 0 there is nothing to go on from, so the start button becomes a restart and begins with the
  // widget's full duration.
  const isOver = remainingTime <= 0
  return (
    <div className={styles.play}>
      <Field isQuiet label={t('widget.countdownPlayControl')}>
        <div className={styles.pair}>
          {isRunning ? (
            <Button
              icon={<PauseOutlined aria-hidden />}
              onClick={() => onStateChange({ isRunning: false, remainingTime: readRemainingTime(state) })}
            >
              {t('widget.countdownPause')}
            </Button>
          ) : (
            <Button
              type="primary"
              icon={<CaretRightOutlined aria-hidden />}
              onClick={() =>
                onStateChange({ isRunning: true, remainingTime: isOver ? widget.duration : remainingTime })
              }
            >
              {t(isOver ? 'widget.countdownRestart' : 'widget.countdownStart')}
            </Button>
          )}
          <Button
            icon={<UndoOutlined aria-hidden />}
            onClick={() => onStateChange({ isRunning: false, remainingTime: widget.duration })}
          >
            {t('widget.countdownReset')}
          </Button>
        </div>
      </Field>
    </div>
  )
}
