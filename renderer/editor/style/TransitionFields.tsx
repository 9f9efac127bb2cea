/*
 * Fields for switching a page transition on and setting its type, duration and easing. The caller
 * holds the transition, and a change goes out as the one field that was touched. An item picks its
 * duration on a slider with named marks, a section in an amount field with typed entry. Both label
 * records serve as the source of their option lists too.
 */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type { TransitionEasing, TransitionStyle, TransitionType } from '../../../bridge/records/style'
import { AmountField, SelectField, SliderField, ToggleField } from '../../ui/controls'
import styles from './tabs.module.css'

interface TransitionFieldsProps {
  readonly transition: TransitionStyle
  /** A single section's transition may last longer and is set by number. */
  readonly isSection?: boolean
  /** at the end of the first line */
  readonly aside?: ReactNode
  /**
   * Switching off sends just { enabled: false }, so type, duration and easing stay as they were
   * for when it is switched on again.
   */
  onChange(changes: Partial<TransitionStyle>): void
}

/** How a page comes in. */
export function TransitionFields({ transition, isSection = false, aside, onChange }: TransitionFieldsProps) {
  const { t } = useTranslation('editor')
  const { enabled, type, duration, easing } = transition

  // The Record type makes the compiler ask for a label as soon as a transition type is added. The
  // order of the keys is the order in the list.
  const types: Readonly<Record<TransitionType, string>> = {
    fade: t('stylePanel.transitionFade'),
    'slide-left': t('stylePanel.transitionSlideLeft'),
    'slide-right': t('stylePanel.transitionSlideRight'),
    'slide-up': t('stylePanel.transitionSlideUp'),
    'slide-down': t('stylePanel.transitionSlideDown'),
    'zoom-in': t('stylePanel.transitionZoomIn'),
    'zoom-out': t('stylePanel.transitionZoomOut'),
    none: t('stylePanel.none'),
  }
  const easings: Readonly<Record<TransitionEasing, string>> = {
    'ease-out': t('stylePanel.easingEaseOut'),
    'ease-in': t('stylePanel.easingEaseIn'),
    'ease-in-out': t('stylePanel.easingEaseInOut'),
    ease: t('stylePanel.easingEase'),
    linear: t('stylePanel.easingLinear'),
  }
  // Names the duration in both forms. The item's slider runs from 100 to 1000 in steps of 50. The
  // section's field starts at 0, but its handler replaces a 0 with 250 before passing it on, so 0
  // is not stored from there.
  const durationLabel = t('stylePanel.transitionDuration')

  return (
    <>
      <div className={styles.lead}>
        <ToggleField
          label={t('stylePanel.enableTransition')}
          checked={enabled}
          onChange={(enabled) => onChange({ enabled })}
        />
        {aside}
      </div>
      {enabled && (
        <>
          <SelectField
            label={t('stylePanel.transitionType')}
            value={type}
            options={optionsOf(types)}
            onChange={(type) => onChange({ type })}
          />
          {isSection ? (
            <AmountField
              label={durationLabel}
              min={0}
              max={RANGES.transition.max}
              step={50}
              unit="ms"
              value={duration}
              usual={250}
              typed={{ emptyValue: 250 }}
              onChange={(duration) => onChange({ duration: duration || 250 })}
            />
          ) : (
            <SliderField
              label={durationLabel}
              min={100}
              max={1000}
              step={50}
              marks={{
                100: t('stylePanel.durationFast'),
                250: ' ',
                500: t('stylePanel.durationMedium'),
                750: ' ',
                1000: t('stylePanel.durationSlow'),
              }}
              value={duration}
              text={`${duration}ms`}
              onChange={(duration) => onChange({ duration })}
            />
          )}
          <SelectField
            label={t('stylePanel.easingFunction')}
            value={easing}
            options={optionsOf(easings)}
            onChange={(easing) => onChange({ easing })}
          />
        </>
      )}
    </>
  )
}

/**
 * Turns a label record into options for a select, in the order the keys are written: fade comes
 * first as { value: 'fade', label: … }. Object.keys is typed as plain strings, so the cast
 * restores the union, and onChange then gets the exact type.
 */
function optionsOf<Value extends string>(labels: Readonly<Record<Value, string>>) {
  return (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }))
}
