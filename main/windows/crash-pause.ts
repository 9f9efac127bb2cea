const IN_A_ROW_MS = 60_000
const QUICK_RETURNS = 3
const PAUSE_MS = 5000

/**
 * How long a crashed page stays away. It always returns: a system short of memory ends pages again and again, and the
 * next slide may well be one that can be shown. One that can't run at all mustn't make the screen flicker, though.
 */
export class CrashPause {
  private crashes = 0
  private lastCrash = 0

  /** Counts a crash, and answers with the milliseconds to wait beyond the usual. */
  next(now = Date.now()): number {
    this.crashes = now - this.lastCrash < IN_A_ROW_MS ? this.crashes + 1 : 1
    this.lastCrash = now
    return this.crashes <= QUICK_RETURNS ? 0 : PAUSE_MS
  }
}
