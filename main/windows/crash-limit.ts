const IN_A_ROW_MS = 60_000
const MAX_IN_A_ROW = 3

/** Tells an accident from a page that can't run: bringing that one back for ever would only make the screen flicker. */
export class CrashLimit {
  private crashes = 0
  private lastCrash = 0

  /** Counts a crash; false when the page has crashed too often in a row to try again. */
  allowsAnotherTry(now = Date.now()): boolean {
    this.crashes = now - this.lastCrash < IN_A_ROW_MS ? this.crashes + 1 : 1
    this.lastCrash = now
    return this.crashes <= MAX_IN_A_ROW
  }
}
