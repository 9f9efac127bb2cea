/** The groups of books, in the order of the canon. */
export const BOOK_CATEGORIES = [
  { key: 'ot-pentateuch', range: [1, 5], color: '#ff6b6b' },
  { key: 'ot-history', range: [6, 17], color: '#feca57' },
  { key: 'ot-poetry', range: [18, 22], color: '#48dbfb' },
  { key: 'ot-major', range: [23, 27], color: '#ff9ff3' },
  { key: 'ot-minor', range: [28, 39], color: '#ffa502' },
  { key: 'nt-gospels', range: [40, 43], color: '#1dd1a1' },
  { key: 'nt-history', range: [44, 44], color: '#10ac84' },
  { key: 'nt-paul', range: [45, 57], color: '#5f27cd' },
  { key: 'nt-general', range: [58, 65], color: '#00d2d3' },
  { key: 'nt-prophecy', range: [66, 66], color: '#ff6348' },
] as const

/**
 * Both ends belong to a range, and the ranges run from 1 to 66 without gap or overlap, so the
 * first fit is the sole one: 44 gives '#10ac84'. Numbers outside, such as 0 or 67, give undefined.
 */
export const getBookColor = (bookNumber: number) =>
  BOOK_CATEGORIES.find(({ range: [first, last] }) => first <= bookNumber && bookNumber <= last)?.color
