import type { Dayjs } from 'dayjs'

/** As the platform writes days. */
export const asDate = (day: Dayjs) => day.format('YYYY-MM-DD')
