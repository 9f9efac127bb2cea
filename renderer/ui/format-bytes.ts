const UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

/** A size as people read it: "46.1 KB". */
export function formatBytes(bytes: number): string {
  // A space without a limit.
  if (!Number.isFinite(bytes)) return '∞'
  const step = Math.min(UNITS.length - 1, Math.floor(Math.log2(Math.max(1, bytes)) / 10))
  return `${(bytes / 1024 ** step).toFixed(step === 0 ? 0 : 1)} ${UNITS[step]}`
}

/** How full a space is, in whole per cent; one without a quota is empty. */
export const percentOf = (used: number, quota: number) => (quota > 0 ? Math.round((used / quota) * 100) : 0)
