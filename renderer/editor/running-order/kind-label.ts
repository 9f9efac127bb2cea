import type { TFunction } from 'i18next'
import type { SlideType } from '../../../bridge/records/program'
import { insertTypes } from '../../program/item-kinds'

/** A programme written by a later version may hold kinds without a name here. */
export function kindLabel(t: TFunction<['program', 'common']>, type: SlideType): string {
  return insertTypes.includes(type) ? t(`types.${type}`) : type
}
