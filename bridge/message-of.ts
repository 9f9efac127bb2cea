/** What an error says, or `otherwise` when it says nothing. */
export function messageOf(error: unknown, otherwise = ''): string {
  const message = error instanceof Error ? error.message : String(error ?? '')
  return message || otherwise
}
