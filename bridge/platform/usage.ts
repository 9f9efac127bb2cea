import { array, maxLength, pipe, regex, string, unknown } from 'valibot'
import { post } from './route'

const shortText = pipe(string(), maxLength(100))

/** What the program counts of itself, by devices without names. */
export const usage = {
  report: post(
    '/api/events',
    {
      deviceId: pipe(string(), regex(/^[0-9a-f]{32}$/)),
      appVersion: shortText,
      platform: shortText,
      language: shortText,
      events: pipe(array(unknown()), maxLength(50)),
    },
    // Strangers send these, too.
    100 * 1024,
  ),
}
