// @vitest-environment happy-dom
import { App } from 'antd'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { I18nextProvider } from 'react-i18next'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

/**
 * Replaced by the callback that the code under test registers through onEscape. Calling it plays
 * the Escape key, which doesn't come as a keydown here.
 */
let pressEscape = () => {}
/**
 * What the bridge returns, by method name; a name without an entry resolves to null.
 */
const answers: Record<string, unknown> = {}
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// This has to be in place before the dynamic imports below, since modules may read the bridge
// while they load. Static imports would be hoisted above it.
vi.stubGlobal(
  'church',
  new Proxy({} as Record<string, unknown>, {
    get: (_, name: string) => {
      if (name === 'platform') return 'linux'
      if (name === 'systemLanguage') return 'zh-CN'
      // Whatever other name is asked for yields a function, so no method needs to be listed. Each
      // call resolves to its entry in answers.
      return (argument: unknown) => {
        if (name === 'onEscape') pressEscape = argument as () => void
        return Promise.resolve(answers[name] ?? null)
      }
    },
  }),
)

const { default: i18n } = await import('../../texts')
const { held, notice, openProgram, sermon, song } = await import('../../program/samples.fixture')
const { createPlaceholderSlide } = await import('../../program/records')
const { ProgramList } = await import('./ProgramList')
const { useSermonWindow } = await import('../sermons/sermon-window')
const { readLaterParts } = await import('../startup/Later')
await readLaterParts()

/**
 * Three items with the ids a, b and c; the expected orders below are spelled with these letters.
 */
const program = [song('a', ['1', '2']), notice('b'), song('c', ['1'])]
const order = () => held().program.map(({ id }) => id)

let close = () => {}
beforeEach(() => {
  openProgram({ program })
  // The root hangs in the document itself, because elements outside it can't take the focus and
  // the helpers search the whole document.
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  act(() =>
    root.render(
      <I18nextProvider i18n={i18n}>
        <App>
          <ProgramList />
        </App>
      </I18nextProvider>,
    ),
  )
  // Emptying the body also removes what menus and dialogs have put there outside the root.
  close = () => {
    act(() => root.unmount())
    document.body.replaceChildren()
  }
})
afterEach(() => close())

/**
 * The exclamation mark only quiets the compiler. A missing element still comes back as null, which
 * several tests expect.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!
const row = (position: number) => find(`li[data-drop-place="${position}"]`)
const title = (position: number) => row(position).querySelector<HTMLElement>('[title]')!
/**
 * The label is Chinese because the bridge reports zh-CN as the system language.
 */
const projectButton = (position: number) => row(position).querySelector<HTMLElement>('[aria-label="投影"]')!
const field = () => find('li input') as HTMLInputElement

/**
 * The fields are laid over a plain Event, so key, altKey or dataTransfer can be given without the
 * browser's special event classes. The event bubbles, as React listens at the root.
 */
const send = (target: Element, type: string, fields: object = {}) =>
  act(() => {
    target.dispatchEvent(Object.assign(new Event(type, { bubbles: true, cancelable: true }), fields))
  })
const click = (target: HTMLElement) => act(() => target.click())
const doubleClick = (target: Element) => send(target, 'dblclick')
const press = (target: Element, key: string, fields: object = {}) =>
  send(target, 'keydown', { key, ...fields })
/**
 * Setting the value without an event is enough: the field is uncontrolled and its text is read
 * from the element when it settles.
 */
const write = (text: string) => {
  field().value = text
}

describe('an item', () => {
  test.each([
    ['is edited', { editingSlideId: 'a' }],
    ['is created', { creationDraft: notice('new') }],
  ])('waits while another one %s', (_, state) => {
    act(() => openProgram({ program, ...state }))
    click(row(1))
    doubleClick(row(1))
    doubleClick(title(1))
    click(projectButton(1))
    // The state is spread last and overrides the null before it: the first row expects
    // editingSlideId to be still a, the second expects null along with its draft.
    expect(held()).toMatchObject({ currentIndex: 0, editingSlideId: null, ...state })
    expect(field()).toBeNull()
  })

  // The placeholder stands at position 1, so an index that stays 0 shows that the press was turned
  // down, and the message says why.
  test('is not projected before it has content', () => {
    act(() =>
      openProgram({ program: [program[0], { ...createPlaceholderSlide('lyrics', 'Hymn'), id: 'p' }] }),
    )
    click(projectButton(1))
    expect(held().currentIndex).toBe(0)
    expect(document.body.textContent).toContain('该节目尚未填充内容')
  })

  test('leaves no hint behind when something was chosen from its menu', () => {
    send(row(0), 'contextmenu')
    const choice = find('[role="menuitem"]')
    // A page hears of the pointer over a menu wherever the menu was written down.
    send(choice, 'pointerover')
    click(choice)
    expect(held().editingSlideId).toBe('a')
    expect(find('[role="tooltip"]')).toBeNull()
  })

  test('is copied with what the preacher still writes into it', async () => {
    act(() => openProgram({ program: [sermon('s', [])] }))
    // The sermon window is marked as open on this very item, so that copying has to fetch the
    // unsaved text first.
    useSermonWindow.setState({ isOpen: true, slideId: 's' })
    vi.stubGlobal('workingCopy', {
      saveSermon: async () => held().updateSlide('s', { manuscript: 'The last word' }),
    })
    send(row(0), 'contextmenu')
    // The copy command is the second entry of the menu; a new order of entries breaks this lookup.
    const copy = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')][1]
    await act(async () => {
      copy.click()
      // Saving is asynchronous, so the copy appears only after it. Looking at once would find one
      // item.
      await vi.waitFor(() => expect(order()).toHaveLength(2))
    })
    expect(held().program[1]).toMatchObject({ manuscript: 'The last word' })
    // The store outlives the test, and an open window would leak into the next ones.
    useSermonWindow.setState({ isOpen: false, slideId: null })
  })

  // The clicks tick b, then c; the double click changes nothing, and the checkbox takes c away
  // again, which leaves b. A checkbox click that also reached the row would toggle twice and keep
  // c.
  test('is ticked and not shown in batch mode', () => {
    act(() => held().setBatchSelectMode(true))
    click(row(1))
    click(row(2))
    doubleClick(row(2))
    click(find('li[data-drop-place="2"] [type="checkbox"]'))
    expect([...held().selectedSlideIds]).toEqual(['b'])
    expect(held()).toMatchObject({ currentIndex: 0, editingSlideId: null })

    // Removing a ticked item must drop its tick too, so the count falls to 0.
    act(() => held().removeSlide('b'))
    expect(document.body.textContent).toContain('已选择 0 个节目')
  })

  // Each row gives the text typed, the way the field is left and the title expected. Notice b is
  // the old title, kept when the text is blank or forgotten.
  test.each([
    ['Enter takes the text without its edges', '  New  ', () => press(field(), 'Enter'), 'New'],
    ['leaving takes it too', 'New', () => send(field(), 'focusout'), 'New'],
    ['a blank text is no title', '  ', () => press(field(), 'Enter'), 'Notice b'],
    ['Escape forgets it', 'New', () => act(() => pressEscape()), 'Notice b'],
  ])('is renamed in place: %s', (_, text, finish, expected) => {
    doubleClick(title(1))
    write(text)
    finish()
    expect(title(1).textContent).toBe(expected)
    expect(field()).toBeNull()
    // The double click on the title must not also open the editor, as one on the row would.
    expect(held().editingSlideId).toBeNull()
  })

  test('moves by keyboard and takes the focus along', () => {
    row(0).focus()
    press(row(0), 'ArrowDown', { altKey: true })
    expect(order()).toEqual(['b', 'a', 'c'])
    // The moved item a now stands at position 1, and the focus has gone with it.
    expect(document.activeElement).toBe(row(1))
  })

  test('leaves the focus to the next one when it goes', () => {
    row(1).focus()
    act(() => held().removeSlide('b'))
    // With b gone, c has moved up to position 1 and gets the focus. Once c goes as well, nothing
    // follows, so the focus falls back to the item before.
    expect(document.activeElement).toBe(row(1))
    act(() => held().removeSlide('c'))
    expect(document.activeElement).toBe(row(0))
  })
})

describe('dragging', () => {
  const dataTransfer = {}
  /** As quick as it gets: a browser drops nothing on what hasn't accepted the drag when it came in. */
  const drop = (target: Element) => {
    const entered = Object.assign(new Event('dragenter', { bubbles: true, cancelable: true }), {
      dataTransfer,
    })
    // act applies the state changes of dragenter before the drop is sent.
    act(() => {
      target.dispatchEvent(entered)
    })
    // Preventing the default of dragenter is how a target accepts a drag; without that no drop is
    // sent, as in a browser.
    if (entered.defaultPrevented) send(target, 'drop', { dataTransfer })
  }

  // Starting from abc, a dropped on b gives bac, c dropped on a gives cab, and a dropped below the
  // end gives bca.
  test.each([
    ['down onto an item takes its place', 0, () => row(1), 'bac'],
    ['up onto an item takes its place', 2, () => row(0), 'cab'],
    ['below the last item makes it the last', 0, () => find('[data-drop-place="end"]'), 'bca'],
  ])('an item %s', (_, from, target, expected) => {
    send(row(from), 'dragstart', { dataTransfer })
    drop(target())
    expect(order().join('')).toBe(expected)
    // No row may keep its mark as dragged or as target once the drop is done.
    expect(document.querySelector('[data-dragged], li[data-drop-target]')).toBeNull()
  })

  // No dragstart went before, which is how a drag from outside the list looks to it.
  test('a file from outside changes nothing', () => {
    drop(row(1))
    expect(order()).toEqual(['a', 'b', 'c'])
  })
})

describe('importing from another file', () => {
  const button = (text: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(text))!
  // Each item in the import dialog is drawn as one section.
  const groups = () => [...document.querySelectorAll('section')]
  const startImport = async (items: readonly object[]) => {
    // The bridge answers loadProgram with this file, then the import button is pressed; the
    // asynchronous act lets the dialog appear before the test goes on.
    answers.loadProgram = { filePath: '/other.qz', program: { program: items } }
    await act(async () => button('导入其它流程单').click())
  }

  // All three start ticked. The clicks untick the first and second, then tick the first again, so
  // it joins the set last and yet is imported first. The second is of an unknown kind, which is
  // offered but left out here.
  test('appends the ticked items in the order of the file, with ids of their own', async () => {
    act(() => openProgram({ program: [], currentIndex: -1 }))
    await startImport([
      song('x', ['1', '2'], 1),
      { id: 'old', type: 'countdown', duration: 60 },
      { ...sermon('y', [{}, {}]), currentProjectionIndex: 1 },
    ])
    click(groups()[0])
    click(groups()[1])
    click(groups()[0])
    click(button('导入 (2)'))

    // The sermon was saved at projection index 1 and comes in at 0: imported items start from
    // their beginning.
    expect(held().program).toMatchObject([
      { type: 'lyrics', currentSection: 0 },
      { type: 'sermon', currentProjectionIndex: 0 },
    ])
    expect(order()).not.toContain('x')
    // Importing shows nothing and doesn't take over the other file's path, but it does count as an
    // unsaved change.
    expect(held()).toMatchObject({ currentIndex: -1, currentFilePath: null, isDirty: true })
  })

  // The first item is sound and the second has no sections; one bad item is enough that none is
  // offered.
  test('refuses a damaged file whole', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    act(() => openProgram({ program: [], currentIndex: -1 }))
    await startImport([notice('x'), { id: 'y', type: 'lyrics', title: 'No sections' }])
    expect(groups()).toHaveLength(0)
    expect(document.body.textContent).toContain('加载失败')
  })
})
