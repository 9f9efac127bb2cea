/** How long a notice of something that went wrong stays: long enough to read a path, or to look back from the wall. */
export const FAILURE_SECONDS = 8
