// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { closeEditor, show } from '../ui/form.fixture'
import { useSmallPicture } from './small-picture'

afterEach(closeEditor)

/** Everything is in sight. */
class Everywhere {
  constructor(private readonly report: (entries: readonly { readonly isIntersecting: boolean }[]) => void) {}
  observe() {
    // Answers inside `observe()` itself, so the hook's callback runs during its effect, with no
    // scrolling or layout needed.
    this.report([{ isIntersecting: true }])
  }
  disconnect() {}
}

const Picture = () => <img alt="" {...useSmallPicture('file:///photos/camp.jpg')} />

test('a photo appears in every place that shows it small', async () => {
  // Both globals must stand before the first render: the effect builds the observer as soon as the
  // picture is mounted.
  vi.stubGlobal('IntersectionObserver', Everywhere)
  vi.stubGlobal('files', { getSmallPicture: async () => '/small/camp.webp' })
  await show(
    <>
      <Picture />
      <Picture />
    </>,
  )
  // Compares only the last part of each address, whatever `toFileUrl` puts before it.
  const names = () => [...document.querySelectorAll('img')].map(({ src }) => src.split('/').at(-1))
  await vi.waitFor(() => expect(names()).toEqual(['camp.webp', 'camp.webp']))
})
