// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ImageSlide, ImportedBackground } from '../../../bridge/records'
import { hallAt } from '../../program/hall'
import { held, openProgram } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { button, closeEditor, field, press, show, type } from '../../ui/form.fixture'
import { readDrafts } from './form-drafts'
import { ImageEditor } from './ImageEditor'
import { toExternalImagePage } from './picture-files'

const outing: ImageSlide = {
  id: 'outing',
  type: 'image',
  title: 'Outing',
  pages: ['a.jpg', 'b.jpg'].map((name, index) => toExternalImagePage(`/elsewhere/${name}`, index)),
  currentPage: 1,
  placeholder: true,
}

const copyOf = (path: string) => ({ id: `user:${path}`, localPath: `user:${path}` }) as ImportedBackground
const bridge = {
  onEscape: () => {},
  getResourcePath: async () => '',
  getUserResourcePath: async () => '',
  selectImageFiles: vi.fn(async () => ['/new/tea.jpg', '/new/cake.jpg']),
  importBackgroundImage: vi.fn(async (path: string) => copyOf(path)),
  importClipboardImage: vi.fn(async ({ fileName }: { fileName: string }) => copyOf(fileName)),
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.stubGlobal('church', bridge)
  openProgram({ program: [outing] })
})
afterEach(closeEditor)

function Pictures() {
  return (
    <ImageEditor editingSlide={useProgramStore((state) => state.getEditingSlide()) as ImageSlide | null} />
  )
}

const shownPages = () => (held().creationDraft as ImageSlide | null)?.pages.map(({ imageUrl }) => imageUrl)

async function paste(
  types: readonly string[],
  names: readonly string[],
  target: EventTarget = document.body,
) {
  const items = names.map((name) => ({
    type: 'image/png',
    getAsFile: () => new File(['picture'], name),
  }))
  const event = new Event('paste', { bubbles: true, cancelable: true })
  await act(async () => target.dispatchEvent(Object.assign(event, { clipboardData: { types, items } })))
  return event.defaultPrevented
}

test('an import that fails half-way adds nothing and says why', async () => {
  await show(<Pictures />)
  bridge.importBackgroundImage.mockImplementationOnce(async (path) => copyOf(path))
  bridge.importBackgroundImage.mockRejectedValueOnce(new Error('The disk is full'))
  await press('Select Images')
  expect(document.body.textContent).toContain('The disk is full')
  expect(held().creationDraft).toBeNull()
  await press('Select Images')
  expect(held().creationDraft).toMatchObject({ title: 'tea', currentPage: 0 })
  await press('Add to Program')
  expect(held().program[1]).toMatchObject({ title: 'tea', pages: [{ index: 0 }, { index: 1 }] })
  expect(field('Image show title')?.value).toBe('')
})

test('pictures on their way when another item is opened wait in their own form', async () => {
  const copies: ((copy: ImportedBackground) => void)[] = []
  bridge.importBackgroundImage.mockImplementationOnce(() => new Promise((resolve) => copies.push(resolve)))
  await show(<Pictures />)
  await press('Select Images')
  await act(async () => held().startEditing('outing'))
  await act(async () => copies[0](copyOf('late')))
  expect(shownPages()).toEqual(['/elsewhere/a.jpg', '/elsewhere/b.jpg'])
  await press('Cancel')
  expect(held().creationDraft).toMatchObject({ title: 'tea', pages: [{}, {}] })

  // Given up, a form waits for nothing.
  bridge.importBackgroundImage.mockImplementationOnce(() => new Promise((resolve) => copies.push(resolve)))
  await press('Select Images')
  await press('Cancel')
  await press('OK')
  await act(async () => copies[1](copyOf('later')))
  expect(held().creationDraft).toBeNull()
})

test('pasted pictures get a title with the time, and a text with its picture stays a text', async () => {
  await show(<Pictures />)
  const title = field('Image show title')!
  title.focus()
  expect(await paste(['text/plain', 'Files'], ['copy-of-the-text.png'], title)).toBe(false)
  expect(await paste(['Files'], ['one.png', ''], title)).toBe(true)
  expect(title.value).toMatch(/^Image Show \d\d:\d\d$/)
  expect(shownPages()).toEqual(['user:one.png', expect.stringMatching(/^user:pasted-image-\d+-1\.png$/)])
})

test('an external picture is replaced by another external one, and the item stops being a placeholder', async () => {
  await show(<Pictures />)
  await act(async () => held().startEditing('outing'))
  await press('Replace Current')
  expect(bridge.importBackgroundImage).not.toHaveBeenCalled()
  await type('Image show title', ' ')
  expect(button('Done')?.disabled).toBe(true)
  await type('Image show title', ' Tea ')
  await press('Done')
  expect(held().program[0]).toMatchObject({
    title: 'Tea',
    pages: [{ imageUrl: '/elsewhere/a.jpg' }, { imageUrl: '/new/tea.jpg', storageMode: 'external' }],
    currentPage: 1,
    placeholder: false,
  })
  expect(held().creationDraft).toBeNull()
})

test('a thumbnail that is clicked in the form turns no page of the item, watched or not', async () => {
  const finishAtFirst = async () => {
    await act(async () => held().startEditing('outing'))
    await act(async () => document.querySelector<HTMLElement>('[alt="Image 1"]')!.click())
    expect(document.body.textContent).toContain('1 / 2')
    expect(readDrafts().hasLooseWords).toBe(false)
    await act(async () => held().stopEditing())
    await act(async () => held().startEditing('outing'))
    expect(document.body.textContent).not.toContain('left these changes unfinished')
    await press('Done')
    return (held().program[0] as ImageSlide).currentPage
  }
  await show(<Pictures />)
  held().setWatchers({ isProjecting: true })
  held().setHall(hallAt(held()))
  expect(await finishAtFirst()).toBe(1)
  held().setWatchers({ isProjecting: false })
  expect(await finishAtFirst()).toBe(1)
})

test('external pictures come from where they were, or from the programme’s own copy', async () => {
  const moved = { ...outing.pages[1], imageUrl: '/opened/b.png' }
  openProgram({ program: [{ ...outing, pages: [outing.pages[0], moved] }] })
  bridge.importBackgroundImage.mockImplementation(async (path) => {
    if (path === moved.sourcePath) throw new Error('No such file')
    return copyOf(path)
  })
  await show(<Pictures />)
  await act(async () => held().startEditing('outing'))
  await press('Select All')
  await press('Import Selected External (2)')
  expect((held().creationDraft as ImageSlide).pages).toMatchObject([
    { imageUrl: 'user:/elsewhere/a.jpg', sourcePath: '/elsewhere/a.jpg', storageMode: 'managed' },
    { imageUrl: 'user:/opened/b.png', sourcePath: '/opened/b.png', storageMode: 'managed' },
  ])
})
