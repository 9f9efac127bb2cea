/*
 * Starts the editor window: loads its styles and the Chinese date locales, sets up the slider keys
 * and renders App with the translations around it.
 */
import '../fonts/own-font.css'
import 'dayjs/locale/zh-cn'
import 'dayjs/locale/zh-tw'
import { createRoot } from 'react-dom/client'
import { I18nextProvider } from 'react-i18next'
import i18n from '../texts'
import { keepSlidersInStep } from '../ui/slider-keys'
import { App } from './App'
import { startAnew } from './startup/start-anew'
import '../ui/window.css'

keepSlidersInStep()
// Errors that no error boundary catches end up in startAnew.
createRoot(document.getElementById('root')!, { onUncaughtError: startAnew }).render(
  <I18nextProvider i18n={i18n}>
    <App />
  </I18nextProvider>,
)
