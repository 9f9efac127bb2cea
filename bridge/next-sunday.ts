/** Year, month and day, as people here see them. */
export function nameDay(date: Date): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

/** The date of the service being prepared; on a Sunday that is the next one. */
export const getNextSundayDateString = (today = new Date()): string =>
  nameDay(new Date(today.getFullYear(), today.getMonth(), today.getDate() + 7 - today.getDay()))
