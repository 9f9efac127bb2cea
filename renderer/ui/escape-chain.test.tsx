// @vitest-environment happy-dom
import { act, type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ESCAPE_PRIORITY, useEscapeHandler, useEscapeToClose } from './escape-chain'

/**
 * Does nothing until the first handler mounts. The chain registers its listener only once, so all
 * tests share the one captured here.
 */
let pressEscape: (isSecondHalf?: boolean) => void = () => {}
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.stubGlobal('church', {
  onEscape: (listener: () => void) => {
    pressEscape = listener
  },
})

/** Puts components on screen; the functions it returns exchange and remove them. */
function show(children: ReactNode) {
  const root = createRoot(document.createElement('div'))
  act(() => root.render(children))
  return {
    change: (next: ReactNode) => act(() => root.render(next)),
    // Unmounting matters: the handlers sit in a map shared by the whole module, and one left
    // behind would answer in the next test.
    remove: () => act(() => root.unmount()),
  }
}

const closed: string[] = []
// Emptied in place, as the components hold on to this very array.
beforeEach(() => closed.splice(0))

function Layer({ name, priority, isOpen = true }: { name: string; priority: number; isOpen?: boolean }) {
  // push returns the new length, so an open layer notes its name and answers true. A closed one
  // answers false and the press goes on to the next.
  useEscapeHandler(name, () => isOpen && closed.push(name) > 0, priority)
  return null
}

function Popup({ name, priority }: { name: string; priority: number }) {
  const [isOpen, setOpen] = useState(true)
  const close = () => {
    closed.push(name)
    setOpen(false)
  }
  // Unlike Layer, it closes itself through state, so a second press depends on that state having
  // been drawn.
  useEscapeToClose(isOpen, close, priority)
  return null
}

describe('Escape', () => {
  const layers = (open: string[]) => (
    <>
      <Layer name="projector" priority={ESCAPE_PRIORITY.PROJECTOR} isOpen={open.includes('projector')} />
      <Layer
        name="search text"
        priority={ESCAPE_PRIORITY.INPUT_BUFFER}
        isOpen={open.includes('search text')}
      />
      <Layer name="dialog" priority={ESCAPE_PRIORITY.MODAL} isOpen={open.includes('dialog')} />
    </>
  )

  test('closes the innermost thing only', () => {
    // They mount with priorities 100, 5 and 20, so the order of closing can't come from the order
    // of mounting.
    const screen = show(layers(['projector', 'dialog', 'search text']))
    pressEscape()
    screen.change(layers(['projector', 'dialog']))
    pressEscape()
    screen.change(layers(['projector']))
    pressEscape()
    screen.change(layers([]))
    // With everything closed, a fourth press adds no name.
    pressEscape()
    expect(closed).toEqual(['search text', 'dialog', 'projector'])
    screen.remove()
  })

  test('closes one thing at a press, however quickly the presses follow', () => {
    const question = <Popup name="question" priority={ESCAPE_PRIORITY.DROPDOWN} />
    const dialog = <Popup name="dialog" priority={ESCAPE_PRIORITY.MODAL} />
    const screen = show(
      <>
        {question}
        {dialog}
      </>,
    )
    // As in a real page: nobody waits for it between the presses.
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
    // Each press has to commit its state change before it returns, or the second would find the
    // question still open. The third finds nothing.
    pressEscape()
    pressEscape()
    pressEscape()
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
    expect(closed).toEqual(['question', 'dialog'])
    screen.remove()
  })

  test('closes a dialog with the second half of a double press, too, but not the screens', () => {
    const screen = show(layers(['projector', 'dialog']))
    pressEscape(true)
    screen.change(layers(['projector']))
    // The second half only reaches priorities below PROJECTOR: the dialog at 20 closes, the
    // projector at 100 isn't even asked.
    pressEscape(true)
    expect(closed).toEqual(['dialog'])
    screen.remove()
  })

  test('asks equals in the order in which they came, and nobody who has gone', () => {
    const first = show(<Layer name="first" priority={20} />)
    const second = show(<Layer name="second" priority={20} />)
    // Both have priority 20, and the sort keeps equals in the order of registration. The first
    // answers true, so the second isn't asked until the first is gone.
    pressEscape()
    first.remove()
    pressEscape()
    second.remove()
    pressEscape()
    expect(closed).toEqual(['first', 'second'])
  })
})
