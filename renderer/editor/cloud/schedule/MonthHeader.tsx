/*
 * Draws the line above a calendar: a choice of year and month and, where a view is given, the
 * switch between the two views. It keeps no state; each choice goes out through a callback, and
 * the owner hands the new value back.
 */
import { Segmented } from 'antd'
import type { Dayjs } from 'dayjs'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Select } from '../../../ui/popups'
import styles from './schedule.module.css'

type View = 'month' | 'year'

interface MonthHeaderProps {
  readonly value: Dayjs
  /** absent where only months are shown */
  readonly view?: View
  /** tools at the start of the line */
  readonly children?: ReactNode
  onChange(value: Dayjs): void
  /**
   * Needed only along with view, as the switch isn't drawn without it.
   */
  onViewChange?(view: View): void
}

const YEARS_AROUND = 10

/** Chooses the month of a calendar. */
export function MonthHeader({ value, view, children, onChange, onViewChange }: MonthHeaderProps) {
  const { i18n } = useTranslation()
  const format = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(i18n.language, options)
  // Runs from ten years before the value to nine after it: 2025 offers 2015 to 2034. The list
  // moves along with each choice, so years further off can be reached in steps.
  const years = Array.from({ length: 2 * YEARS_AROUND }, (_, index) => value.year() - YEARS_AROUND + index)
  const year = format({ year: 'numeric' })
  const month = format({ month: 'short' })
  // Day.js keeps the day within the new month: from 31 January, choosing February gives its last
  // day and not one in March.
  return (
    <header className={styles.header}>
      {children}
      <Select
        className={styles.monthChoice}
        value={value.year()}
        options={years.map((number) => ({ value: number, label: year.format(new Date(number, 5, 1)) }))}
        onChange={(chosen) => onChange(value.year(chosen))}
      />
      {view !== 'year' && (
        <Select
          value={value.month()}
          options={Array.from({ length: 12 }, (_, number) => ({
            value: number,
            label: month.format(new Date(2026, number, 1)),
          }))}
          onChange={(chosen) => onChange(value.month(chosen))}
        />
      )}
      {view && (
        <Segmented<View>
          value={view}
          options={[
            { value: 'month', label: /^zh/.test(i18n.language) ? '月' : 'Month' },
            { value: 'year', label: /^zh/.test(i18n.language) ? '年' : 'Year' },
          ]}
          onChange={onViewChange}
        />
      )}
    </header>
  )
}
