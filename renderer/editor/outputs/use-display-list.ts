import { useTranslation } from 'react-i18next'
import { type DisplayInfo, nameDisplay } from '../../../bridge/records'

/** A display as every list of them shows it. */
interface ListedDisplay {
  readonly display: DisplayInfo
  /** the one that the display itself shows when they are to be told apart */
  readonly number: number
  /** says which one the operator works on; empty for all others */
  readonly note: string
  readonly label: string
  /** with its size and the note */
  readonly name: string
}

/** The displays to choose from, those for the congregation first. */
export function useDisplayList(displays: readonly DisplayInfo[]): readonly ListedDisplay[] {
  const { t } = useTranslation('common')
  const operatorsLast = displays.toSorted((one, other) => Number(one.isOperators) - Number(other.isOperators))
  return operatorsLast.map((display) => {
    const { bounds, isOperators, isPrimary } = display
    const number = displays.indexOf(display) + 1
    const ownText = t(isPrimary ? 'titleBar.mainDisplay' : 'titleBar.numberedDisplay', { number })
    const label = display.label === nameDisplay(isPrimary, number) ? ownText : display.label
    const note = isOperators ? t('titleBar.operatorDisplay') : ''
    const sized = t('titleBar.displayLabel', { label, width: bounds.width, height: bounds.height })
    return { display, number, note, label, name: note ? `${sized} ${note}` : sized }
  })
}
