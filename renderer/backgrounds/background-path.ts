/** The form in which background paths are compared: they reach us with either slash, doubled ones and any case. */
export function normalizeBackgroundPath(path?: string | null): string {
  return (path ?? '')
    .replace(/[\\/]+/g, '/')
    .replace(/\/$/, '')
    .toLowerCase()
}

/** Whether two paths mean the same background; one of them may be the end of the other. */
export function isSameBackground(one?: string | null, other?: string | null): boolean {
  const first = normalizeBackgroundPath(one)
  const second = normalizeBackgroundPath(other)
  if (first === second) return true
  return Boolean(first && second) && (first.endsWith(`/${second}`) || second.endsWith(`/${first}`))
}
