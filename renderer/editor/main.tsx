import '@fontsource-variable/noto-sans-sc/wght.css'
import 'dayjs/locale/zh-cn'
import { createRoot } from 'react-dom/client'
import { I18nextProvider } from 'react-i18next'
import i18n from '../shared/i18n'
import { App } from './App'
import './editor.css'

createRoot(document.getElementById('root')!).render(
  <I18nextProvider i18n={i18n}>
    <App />
  </I18nextProvider>,
)
