import '../fonts/own-font.css'
import 'dayjs/locale/zh-cn'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { I18nextProvider } from 'react-i18next'
import { keepLines } from '../manuscript/markdown-html'
import i18n from '../texts'
import { keepSlidersInStep } from '../ui/slider-keys'
import { App } from './App'
import '../ui/window.css'
import './sermon.css'

/** Faults that follow each other this quickly won't stop by themselves. */
const IN_A_ROW_MS = 2000

const container = document.getElementById('root')!
let lastFault = Number.NEGATIVE_INFINITY

function draw(): void {
  const root = createRoot(container, {
    // The text doesn't live in what is drawn: drawn anew, the window goes on with it.
    onUncaughtError: (error) => {
      console.error('[sermon] the window could not be drawn:', error)
      const isLasting = performance.now() - lastFault < IN_A_ROW_MS
      lastFault = performance.now()
      setTimeout(() => {
        root.unmount()
        if (isLasting) tellLastingFault()
        else draw()
      })
    },
  })
  // The sermon comes soon after the page: whoever listens later waits for ever.
  flushSync(() =>
    root.render(
      <I18nextProvider i18n={i18n}>
        <App />
      </I18nextProvider>,
    ),
  )
}

/** Drawn without anything that may have failed. What isn't saved yet is, when the window closes. */
function tellLastingFault(): void {
  const notice = document.createElement('p')
  notice.className = 'waiting'
  notice.textContent = '窗口无法显示。写下的内容还在：请关闭窗口，再重新打开。'
  container.replaceChildren(notice)
}

keepLines()
keepSlidersInStep()
draw()
