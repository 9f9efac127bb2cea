/**
 * Invisible, and written as a character reference, whose "&" and ";" let emphasis begin and end beside it anywhere. The
 * reader takes it out again.
 */
export const SEPARATOR = '\u200b'
export const WRITTEN_SEPARATOR = '&#8203;'
