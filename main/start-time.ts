const now = () => Date.now() - process.uptime() * 1000

const firstReading = now()

/**
 * When this run began, in ms since 1970. A computer may learn the right time only after its start, so the earlier
 * reading counts: no file of this run may look like one that an earlier run has left.
 */
export const getStartTime = () => Math.min(firstReading, now())
