import i18n from 'i18next'

/** Names in a row, parted as the language of the page does it. */
export const listNames = (names: readonly string[]): string =>
  names.join(i18n.language === 'en' ? ', ' : '、')
