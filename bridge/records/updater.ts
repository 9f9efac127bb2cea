/**
 * Read-only data about an offered version and the progress of its download.
 */
export interface UpdateInfo {
  readonly version: string
  readonly releaseDate?: string
  /**
   * can be missing or null; check for both
   */
  readonly releaseNotes?: string | null
}

export interface UpdateDownloadProgress {
  /** 0 to 100, with fractions */
  readonly percent: number
  readonly bytesPerSecond: number
  /** bytes */
  readonly transferred: number
  readonly total: number
}
