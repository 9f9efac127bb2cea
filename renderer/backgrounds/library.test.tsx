// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  BackgroundImportProgress,
  BackgroundResource,
  DownloadProgress,
  SlideStyle,
} from '../../bridge/records'
import { BackgroundTab } from '../editor/style/BackgroundTab'
import { DEFAULT_STYLE } from '../program/style'
import { useNetworkStore } from '../system/network-store'
import { button, closeEditor, press, show } from '../ui/form.fixture'
import { ResourceImporter } from './ResourceImporter'
import { useBackgrounds } from './use-backgrounds'

/**
 * Later fields win, so `more` can replace a default such as `source` or `localPath`. Without
 * metadata the tile goes by its file name, so the id 'lake' is looked for as 'lake.jpg'.
 */
const background = (id: string, more: Partial<BackgroundResource> = {}) =>
  ({
    id,
    type: 'image',
    filename: `${id}.jpg`,
    localPath: `image/${id}.jpg`,
    source: 'builtin',
    isFavorite: false,
    createdAt: 1,
    updatedAt: 1,
    ...more,
  }) as BackgroundResource

/**
 * What the next load will bring. Assigning it changes nothing on screen by itself; a test then has
 * to call `tellOfChange` or report a download as 'done' to make the hook read it again.
 */
let listed: BackgroundResource[]
/**
 * Set once the shown component has subscribed, so it can be called only after `show`.
 */
let tellDownload: (progress: DownloadProgress) => void
let tellOfChange: () => void
const onChange = vi.fn<(style: SlideStyle) => void>()
/**
 * Shared by all tests. Clearing the mocks forgets their calls but keeps the answers given here.
 */
const bridge = {
  getResourcePath: async () => '/res',
  getUserResourcePath: async () => '/user',
  getBackgroundResources: vi.fn(async () => listed),
  // Read only when loading the library fails; it differs from `listed` so that a test can tell
  // which of the two is on screen.
  getBackgroundImages: async () => ['image/hill.jpg'],
  getBackgroundVideos: async () => [],
  setResourceFavorite: vi.fn(async () => false),
  syncDownloadResource: vi.fn(async (id: string) => id),
  onSyncDownloadProgress: (listener: typeof tellDownload) => {
    tellDownload = listener
    return () => {}
  },
  onSyncCatalogUpdated: (listener: typeof tellOfChange) => {
    tellOfChange = listener
    return () => {}
  },
  onEscape: () => {},
  selectBackgroundFile: async () => '/photos/cross.png',
  onBackgroundImportProgress: vi.fn((listener: (progress: BackgroundImportProgress) => void) => {
    listener({ stage: 'copy', message: '正在复制文件...', percent: 30 })
    return () => {}
  }),
  importBackgroundImage: vi.fn(async () => background('own')),
}

/**
 * Runs the real hook beneath the real tab, so the tests cover loading, downloads and choosing
 * together, with only the bridge replaced.
 */
function Tab({ value = DEFAULT_STYLE }: { readonly value?: SlideStyle }) {
  return <BackgroundTab value={value} onChange={onChange} library={useBackgrounds()} onImport={() => {}} />
}

/**
 * Labels of the tiles in the order of the page, 'None' included. The heart buttons are told apart
 * by their label alone, so a new wording there has to be followed here.
 */
const names = () =>
  [...document.querySelectorAll('[aria-pressed][aria-label]')]
    .map((tile) => tile.getAttribute('aria-label'))
    .filter((name) => name !== 'Favorite' && name !== 'Remove favorite')

/**
 * It has no `resourceId` and a full Windows path, so it can be matched to 'image/lake.jpg' by path
 * only. The blur is there to show that a newly chosen picture does not inherit it.
 */
const picture: SlideStyle = {
  ...DEFAULT_STYLE,
  background: { type: 'image', path: 'C:\\other\\image\\lake.jpg', blur: 9 },
}

// The scroll mock is made anew for each test, so its count starts at zero; the default list must
// be set before `show`, as the first load starts on mounting.
beforeEach(() => {
  vi.stubGlobal('church', bridge)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  useNetworkStore.setState({ online: true })
  Element.prototype.scrollIntoView = vi.fn()
  listed = [background('lake'), background('hill', { metadata: { nameZh: '山' } as never })]
})
// Closing comes first, so that calls made while unmounting are forgotten, too.
afterEach(async () => {
  await closeEditor()
  vi.clearAllMocks()
})

test('the background in use is marked, also when it came from another computer; a new one starts plain', async () => {
  await show(<Tab value={picture} />)
  expect(names()).toEqual(['None', 'lake.jpg', '山'])
  expect(button('lake.jpg')?.getAttribute('aria-pressed')).toBe('true')
  expect(Element.prototype.scrollIntoView).toHaveBeenCalledOnce()

  await press('山')
  // No blur here: the 9 of the old background must be gone, while the rest of the style stays.
  const chosen = { type: 'image', path: 'image/hill.jpg', resourceId: 'hill' }
  expect(onChange).toHaveBeenLastCalledWith({ ...picture, background: chosen })
  await press('None')
  // `value` is still `picture`, since the mocked `onChange` feeds nothing back; that is why both
  // calls are compared with the same style.
  expect(onChange).toHaveBeenLastCalledWith({ ...picture, background: null })
})

test('the first choice stays in sight, and a double click makes no second one', async () => {
  const emptied = { ...DEFAULT_STYLE, background: { type: 'image', path: '' } } as const
  await show(<Tab value={emptied} />)
  await show(<Tab value={picture} />)
  // Counted over both renders together.
  expect(Element.prototype.scrollIntoView).toHaveBeenCalledOnce()
  // The tile that has come under the pointer by now.
  button('山')?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  // A `detail` of 2 is how the browser tells the second click of a double click from a single one.
  expect(onChange).not.toHaveBeenCalled()
})

test('when the library fails, what ships can still be chosen', async () => {
  bridge.getBackgroundResources.mockRejectedValueOnce(new Error('spoilt'))
  await show(<Tab value={picture} />)
  // The shipped file is a bare path without metadata, so the hill appears as 'hill.jpg' and not as
  // '山'.
  expect(names()).toEqual(['None', 'hill.jpg'])
})

test('without a network an empty library says why', async () => {
  listed = []
  useNetworkStore.setState({ online: false, serverReachable: false })
  await show(<Tab value={picture} />)
  expect(document.body.textContent).toContain('Network required to load background resources')
})

test('a favourite that could not be stored goes back', async () => {
  await show(<Tab value={picture} />)
  await press('Favorite')
  // The bridge answers false, which counts as not stored: the hook has set the heart at once, then
  // takes it back and throws the failure that is shown.
  expect(bridge.setResourceFavorite).toHaveBeenCalledWith('lake', true)
  expect(document.body.textContent).toContain('Failed to update favorite')
  expect(button('Remove favorite')).toBeUndefined()
})

test('a picture in the cloud is fetched unasked, once, and can be chosen when it is here', async () => {
  listed = [background('cloud', { source: 'cloud', downloadStatus: 'available', localPath: '' })]
  await show(<Tab value={picture} />)
  // Each finished request asks for a reload that still lists the picture as 'available'; the
  // hook's record of fetched ids is what prevents a second request.
  expect(bridge.syncDownloadResource.mock.calls).toEqual([['cloud']])
  await press('cloud.jpg')
  // The file has no local path yet, so the click can only be remembered.
  expect(onChange).not.toHaveBeenCalled()

  const progress = { taskId: 'cloud', bytesDownloaded: 0, totalBytes: 0 }
  // Progress may be fractional and is shown rounded: 41.6 becomes 42%.
  await act(async () => tellDownload({ ...progress, status: 'downloading', progress: 41.6 }))
  expect(document.body.textContent).toContain('42%')
  await act(async () => tellDownload({ ...progress, status: 'error', progress: 0 }))
  expect(document.body.textContent).not.toContain('42%')
  // The first attempt failed; the operator can try again.
  await press('cloud.jpg')
  // One request was made unasked and one by the click after the failure; the click during the
  // running download added none.
  expect(bridge.syncDownloadResource).toHaveBeenCalledTimes(2)

  // It was clicked: that is the choice, for as long as the same item is styled.
  listed = [background('cloud', { source: 'cloud', downloadStatus: 'downloaded', localPath: '/c/cloud.jpg' })]
  // The list has to be replaced before 'done' is told, as that triggers the reload. The reload
  // waits 100 ms for others, hence the `waitFor` below.
  await act(async () => tellDownload({ ...progress, status: 'done', progress: 100 }))
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce())
  expect(onChange.mock.lastCall?.[0].background).toMatchObject({ path: '/c/cloud.jpg' })
  expect(button('cloud.jpg')?.parentElement?.textContent).not.toContain('%')
})

test('a choice whose download has failed is over, also when another try brings the picture', async () => {
  listed = [background('cloud', { source: 'cloud', downloadStatus: 'available', localPath: '' })]
  await show(<Tab value={picture} />)
  await press('cloud.jpg')
  const progress = { taskId: 'cloud', bytesDownloaded: 0, totalBytes: 0 }
  await act(async () => tellDownload({ ...progress, status: 'error', progress: 0 }))
  listed = [background('cloud', { source: 'cloud', downloadStatus: 'downloaded', localPath: '/c/cloud.jpg' })]
  await act(async () => tellDownload({ ...progress, status: 'done', progress: 100 }))
  // Waits until the reloaded list is drawn. Checked straight after 'done', the absence of a call
  // would prove nothing, because the picture would not have arrived yet.
  await vi.waitFor(() => expect(button('cloud.jpg')?.parentElement?.textContent).toContain('云端'))
  expect(onChange).not.toHaveBeenCalled()
})

test('the list follows what others do to the library, also to one that was on its way', async () => {
  listed = [background('cloud', { source: 'cloud', downloadStatus: 'available', localPath: '' })]
  await show(<Tab value={picture} />)
  // The entry starts at 0 before the first progress message comes.
  expect(button('cloud.jpg')?.parentElement?.textContent).toContain('0%')
  // With 'cloud' gone from the list, the hook drops its progress and forgets that it was fetched,
  // which makes the second request below possible.
  listed = [background('hill')]
  await act(async () => tellOfChange())
  await vi.waitFor(() => expect(names()).toEqual(['None', 'hill.jpg']))
  listed = [background('cloud', { source: 'cloud', downloadStatus: 'available', localPath: '' })]
  await act(async () => tellOfChange())
  await vi.waitFor(() => expect(bridge.syncDownloadResource).toHaveBeenCalledTimes(2))
})

// Each row holds the end of the title, the error the import throws, if any, and the text to be
// shown.
test.each([
  ['reaches the library', undefined, 'Import successful'],
  ['says why it failed', new Error('磁盘空间不足'), 'Import failed: 磁盘空间不足'],
])('a chosen file %s', async (_name, failure, text) => {
  vi.stubGlobal('Image', ReadablePicture)
  if (failure) bridge.importBackgroundImage.mockRejectedValueOnce(failure)
  const onImported = vi.fn()
  await show(<ResourceImporter open onClose={() => {}} onImported={onImported} />)
  // A double click opens one dialog.
  await act(async () => {
    // Both clicks fall into one `act`, before the promise of the file dialog can settle.
    for (let click = 0; click < 2; click++) button('Select File')?.click()
  })
  await vi.waitFor(() => expect(document.body.textContent).toContain(text))
  expect(bridge.importBackgroundImage.mock.calls).toEqual([['/photos/cross.png']])
  // A failed import has called the bridge as well, but must not be announced as imported.
  expect(onImported).toHaveBeenCalledTimes(failure ? 0 : 1)
  vi.unstubAllGlobals()
})

/**
 * Stands in for `Image` and reports every address as loaded without decoding anything. The event
 * waits for a microtask, so a listener added right after setting `src` still hears it.
 */
class ReadablePicture extends EventTarget {
  set src(_address: string) {
    queueMicrotask(() => this.dispatchEvent(new Event('load')))
  }
  removeAttribute() {}
}
