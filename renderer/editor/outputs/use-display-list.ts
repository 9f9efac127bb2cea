import { useTranslation } from 'react-i18next'
import type { DisplayInfo } from '../../../bridge/records'

/** A display as every list of them shows it. */
interface ListedDisplay {
  readonly display: DisplayInfo
  /** the one that the display itself shows when they are to be told apart */
  readonly number: number
  /** says which one the operator works on; empty for all others */
  readonly note: string
  readonly name: string
}

/** The displays to choose from, those for the congregation first. */
export function useDisplayList(displays: readonly DisplayInfo[]): readonly ListedDisplay[] {
  const { t } = useTranslation('common')
  const operatorsLast = displays.toSorted((one, other) => Number(one.isOperators) - Number(other.isOperators))
  return operatorsLast.map((display) => {
    const { label, bounds, isOperators } = display
    const note = isOperators ? t('titleBar.operatorDisplay') : ''
    const sized = t('titleBar.displayLabel', { label, width: bounds.width, height: bounds.height })
    return { display, number: displays.indexOf(display) + 1, note, name: note ? `${sized} ${note}` : sized }
  })
}
