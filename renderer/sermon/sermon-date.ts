import { getNextSundayDateString, nameDay } from '../../bridge/next-sunday'

/** A day as the templates have it, not in somebody's own words. */
const DAY = /^\d{4}-\d\d-\d\d$/

export const isDay = (date = ''): boolean => DAY.test(date)

/** The date of a sermon that is begun where another one stood, or where a template has waited since: its day has passed. */
export const renewDate = (date = ''): string =>
  isDay(date) && date < nameDay(new Date()) ? getNextSundayDateString() : date
