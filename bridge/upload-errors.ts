// What an upload's raw error text gives away. The queue decides by it, and screens explain it.

export const NETWORK_ERRORS = [
  'ECONNRESET',
  'ETIMEDOUT',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ECONNREFUSED',
  'socket hang up',
  'fetch failed',
  // the same from a page
  'failed to fetch',
  'network',
  'timeout',
  'temporarily unavailable',
]

/** The platform has recorded this version already. */
export const RECORDED_TWICE = ['duplicate key value', 'file_versions_file_id_version_key']

/** Whether one of the words stands in the text, in large or small letters. */
export function containsAny(text: string, words: readonly string[]): boolean {
  const lower = text.toLowerCase()
  return words.some((word) => lower.includes(word.toLowerCase()))
}
