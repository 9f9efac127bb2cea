/*
 * Edits what one section has of its own, laid over the style of its item. Text, layout and
 * transition are merged for display, and a change to them writes back just the touched fields of
 * that part. The background tab works differently: it gets the item's background and the section's
 * style apart and returns a whole section style. Reset hands over undefined, which leaves the
 * section with nothing of its own.
 */
import { Button } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { PartialSlideStyle, SlideStyle, StylePart } from '../../../bridge/records/style'
import type { Side } from '../../program/margins'
import { DEFAULT_LAYOUT, DEFAULT_TEXT_STYLE, DEFAULT_TRANSITION } from '../../program/style'
import { AmountField } from '../../ui/controls'
import { AlignmentFields } from './AlignmentFields'
import { MessageBar } from './MessageBar'
import { PanelTabs } from './PanelTabs'
import { SectionBackground, type SectionBackgroundProps } from './SectionBackground'
import styles from './SectionStyle.module.css'
import { TextFields } from './TextFields'
import { TransitionFields } from './TransitionFields'
import tabStyles from './tabs.module.css'

/**
 * The component gathers these three in its rest props, under the name library, and spreads them on
 * to the background tab. That name therefore stands for an object holding all three, not for the
 * library alone.
 */
interface SectionStyleProps extends Pick<SectionBackgroundProps, 'library' | 'browsing' | 'onBrowse'> {
  /** the whole style of the item, from which the section inherits */
  readonly value: SlideStyle
  /**
   * Counts from zero; the heading adds one, so index 0 is shown as 1.
   */
  readonly index: number
  /** what the section has of its own */
  readonly sectionStyle: PartialSlideStyle | undefined
  onChange?(style: PartialSlideStyle | undefined): void
  onExit(): void
}

const SIDES: readonly Side[] = ['Top', 'Bottom', 'Left', 'Right']

/** The style of one lyrics section or sermon page. Only what is touched here stops following the item. */
export function SectionStyle({
  value,
  index,
  sectionStyle,
  onChange,
  onExit,
  ...library
}: SectionStyleProps) {
  const { t } = useTranslation(['editor', 'common'])
  // Apart from the tab chosen for the whole item, and back at the background whenever this
  // component is mounted anew.
  const [tab, setTab] = useState<StylePart>('background')

  // Later spreads win: first the item's text, or the defaults if it has none, then the section's
  // own fields. An item with size 60 and a section with just a colour give size 60 in that colour.
  // The merge goes one level deep, so a section's textShadow replaces the item's shadow entirely.
  const text = { ...(value.text ?? DEFAULT_TEXT_STYLE), ...sectionStyle?.text }
  const layout = { ...(value.layout ?? DEFAULT_LAYOUT), ...sectionStyle?.layout }
  const transition = { ...(value.transition ?? DEFAULT_TRANSITION), ...sectionStyle?.transition }
  /** Lays changed fields over those that the section already has of its own. */
  const change =
    <Part extends 'text' | 'layout' | 'transition'>(part: Part) =>
    (changes: PartialSlideStyle[Part]) =>
      onChange?.({ ...sectionStyle, [part]: { ...sectionStyle?.[part], ...changes } })

  // The fields get the merged values, but change() builds on sectionStyle alone; writing the
  // merged object back would cut every field off from the item. A section with { text: { color } }
  // that gets { fontSize: 60 } becomes { text: { color, fontSize: 60 } }, and its other parts stay
  // as they are.
  return (
    <div className={styles.section}>
      <header className={styles.header}>
        <h3>{t('stylePanel.sectionStyleTitle', { index: index + 1 })}</h3>
        <Button size="small" onClick={() => onChange?.(undefined)}>
          {t('common:reset')}
        </Button>
        <Button size="small" type="primary" onClick={onExit}>
          {t('common:done')}
        </Button>
      </header>
      <MessageBar tone="info" text={t('stylePanel.overrideInheritHint')} />
      <PanelTabs tab={tab} onTabChange={setTab}>
        {tab === 'background' ? (
          <SectionBackground
            inherited={value.background}
            sectionStyle={sectionStyle}
            onChange={(style) => onChange?.(style)}
            {...library}
          />
        ) : (
          <div className={tabStyles.page}>
            <div className={tabStyles.fields}>
              {tab === 'text' && (
                <>
                  <AlignmentFields layout={layout} onChange={change('layout')} />
                  <TextFields isSection text={text} onChange={change('text')} />
                </>
              )}
              {tab === 'layout' &&
                SIDES.map((side) => (
                  <AmountField
                    key={side}
                    label={t(`stylePanel.padding${side}`)}
                    min={0}
                    max={200}
                    unit="px"
                    value={layout[`padding${side}`]}
                    usual={0}
                    typed={{ emptyValue: 0 }}
                    onChange={(distance) => change('layout')({ [`padding${side}`]: distance })}
                  />
                ))}
              {tab === 'transition' && (
                <TransitionFields isSection transition={transition} onChange={change('transition')} />
              )}
            </div>
          </div>
        )}
      </PanelTabs>
    </div>
  )
}
