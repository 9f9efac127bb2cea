/*
 * Drives Thumbnail with a fake browser whose screencast flag follows the start and stop calls.
 * Pictures are pushed in synchronously, so the tests count how many get through before a stop. The
 * last test uses a browser that refuses every call.
 */
import { expect, test, vi } from 'vitest'
import { Thumbnail } from './thumbnail'

/** A browser that sends what the page draws, one picture after the other, for as long as it is to. */
function openPage() {
  let isSending = false
  let redrawn = 0
  const thumbnail = new Thumbnail(
    async (method) => {
      if (method === 'Page.startScreencast') isSending = true
      if (method === 'Page.stopScreencast') isSending = false
      return {}
    },
    () => {
      redrawn += 1
    },
  )
  /** How many of them have left the browser. */
  const draw = (...pictures: string[]) => {
    const sent = pictures.findIndex((data) => {
      if (isSending) thumbnail.receive({ data: btoa(data), sessionId: 1 })
      // The stop call flips the flag before `receive` returns, so the picture that caused it still
      // counts.
      return !isSending
    })
    return sent < 0 ? pictures.length : sent + 1
  }
  return { thumbnail, draw, countRedrawn: () => redrawn }
}

// Sixty alike: the first answers `take`, the fourth unasked one after it reaches ALIKE_IN_MOTION,
// so five are sent.
test.each([
  ['stands still', ['one', 'one', 'one'], 3, 0],
  ['moves', ['one', 'two', 'three', 'four', 'five', 'six'], 2, 1],
  ['moves where the picture does not show it', Array(60).fill('one'), 5, 1],
])('a page that %s', async (_, pictures, sent, redrawn) => {
  const page = openPage()
  const first = page.thumbnail.take(320)
  expect(page.draw(...pictures)).toBe(sent)
  expect(page.countRedrawn()).toBe(redrawn)
  expect(String(await first)).toBe('one')
})

test('a page that was moving sends one picture for each that is asked for, until it stands', async () => {
  const page = openPage()
  void page.thumbnail.take(320)
  page.draw('one', 'two')
  const next = page.thumbnail.take(320)
  // Still counted as moving, so the picture that answers also stops the browser.
  expect(page.draw('three', 'four')).toBe(1)
  expect(String(await next)).toBe('three')
  void page.thumbnail.take(320)
  // Equal to the newest picture, the first clears the motion and sending goes on.
  expect(page.draw('three', 'three')).toBe(2)
  expect(String(await page.thumbnail.take(320))).toBe('three')
  expect(page.countRedrawn()).toBe(2)
})

test('a page that ends just then is one failure, and none that comes later', async () => {
  // Lets the five-second limit left in `take` expire at once.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const thumbnail = new Thumbnail(
    () => Promise.reject(new Error('The called page has ended')),
    () => {},
  )
  await expect(thumbnail.take(320)).rejects.toThrow('has ended')
  // Whatever nobody hears of fails the whole run.
  await vi.runAllTimersAsync()
  vi.useRealTimers()
})
