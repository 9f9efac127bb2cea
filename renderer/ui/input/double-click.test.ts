// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startDoubleClickRule } from './double-click'

let stop: () => void
beforeEach(() => {
  // The rule keeps the first press in its own closure and listens on the window, so each test
  // starts its own and stops it again.
  stop = startDoubleClickRule()
})
afterEach(() => {
  stop()
  document.body.innerHTML = ''
})

/** Clicks twice at one place, where `change` says what the page makes of each click that reaches it. */
function clickTwice(html: string, change: () => void): number {
  const page = document.createElement('main')
  document.body.append(page)
  page.innerHTML = html
  let clicks = 0
  // The rule stops a click at the window, in the capture phase, before it gets down to this
  // listener. So only clicks that were let through are counted and change the page.
  page.addEventListener('click', () => {
    clicks += 1
    change()
  })
  for (const detail of [1, 2]) {
    // Looked up anew for each click, because the change after the first one may have given the
    // class to another button.
    const target = document.querySelector('.here')!
    // The first mousedown must come before its click: it records what the button said before the
    // page changed it.
    for (const name of ['mousedown', 'click']) {
      target.dispatchEvent(new MouseEvent(name, { detail, bubbles: true, cancelable: true }))
    }
  }
  return clicks
}

const here = () => document.querySelector<HTMLElement>('.here')!

// The list entry gets both clicks although its text turns from "1" into "1!": it lies in no
// control, so there is nothing to compare.
test.each<[string, number, string, () => void]>([
  ['a button that stays the same', 2, '<button class="here">+</button>', () => {}],
  ['an entry that is no button', 2, '<li class="here">1</li>', () => here().append('!')],
  [
    'a button that has become another one',
    1,
    '<button class="here">Project</button>',
    () => here().replaceChildren('Close'),
  ],
  [
    'a picture with another name',
    1,
    '<button aria-label="Play" class="here"></button>',
    () => here().setAttribute('aria-label', 'Pause'),
  ],
  [
    'a button whose menu has opened',
    1,
    '<button aria-expanded="false" class="here">File</button>',
    () => here().setAttribute('aria-expanded', 'true'),
  ],
  [
    'a place that another button has taken',
    1,
    '<button class="here">Open all</button><button>Close all</button>',
    () => {
      const [first, second] = document.querySelectorAll('button')
      first.className = ''
      second.className = 'here'
    },
  ],
])('%s gets %i of two quick clicks', (_name, clicks, html, change) => {
  expect(clickTwice(html, change)).toBe(clicks)
})
