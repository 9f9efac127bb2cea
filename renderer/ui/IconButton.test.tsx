// @vitest-environment happy-dom
import { ConfigProvider } from 'antd'
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { button, closeEditor, show } from './form.fixture'
import { IconButton } from './IconButton'

afterEach(closeEditor)

test('a hint doesn’t come back when the menu closes that has taken its place', async () => {
  const draw = (isOpen: boolean) =>
    show(
      <ConfigProvider theme={{ token: { motion: false } }}>
        <IconButton label="File" hintDelay={0} aria-expanded={isOpen} />
      </ConfigProvider>,
    )
  const point = (event: 'over' | 'out') =>
    act(async () => {
      // React derives its enter and leave events from bubbling "over" and "out" events, so both
      // kinds are sent.
      for (const kind of ['pointer', 'mouse'])
        button('File')!.dispatchEvent(new MouseEvent(kind + event, { bubbles: true }))
    })
  // A hidden tooltip may stay in the document, so only a visible one counts; undefined means none.
  const hint = () => document.querySelector('.ant-tooltip:not(.ant-tooltip-hidden)')?.textContent

  await draw(false)
  await point('over')
  await vi.waitFor(() => expect(hint()).toBe('File'))
  await draw(true)
  await vi.waitFor(() => expect(hint()).toBeUndefined())
  // The pointer leaves while the menu is open, so closing the menu afterwards must find nothing
  // left to show.
  await point('out')
  await draw(false)
  expect(hint()).toBeUndefined()
})
