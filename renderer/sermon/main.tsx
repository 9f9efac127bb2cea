import '@fontsource-variable/noto-sans-sc/wght.css'
import 'dayjs/locale/zh-cn'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { I18nextProvider } from 'react-i18next'
import { keepLines } from '../manuscript/markdown-html'
import i18n from '../texts'
import { App } from './App'
import '../ui/window.css'
import './sermon.css'

keepLines()

const root = createRoot(document.getElementById('root')!)
// The sermon comes soon after the page: whoever listens later waits for ever.
flushSync(() =>
  root.render(
    <I18nextProvider i18n={i18n}>
      <App />
    </I18nextProvider>,
  ),
)
