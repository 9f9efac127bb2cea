/*
 * Starts the phone's page: registers the service worker, draws the app, then loads the Traditional
 * texts.
 */
import { createRoot } from 'react-dom/client'
import { I18nextProvider } from 'react-i18next'
import { App } from './App'
import { registerServiceWorker } from './register-service-worker'
import i18n, { loadTraditionalTexts } from './texts'
import '../fonts/apostrophe.css'
import './phone.css'

registerServiceWorker()
createRoot(document.getElementById('root')!).render(
  <I18nextProvider i18n={i18n}>
    <App />
  </I18nextProvider>,
)
// Drawing doesn't wait for these, and a failure leaves the app running.
loadTraditionalTexts().catch((error) => console.error('The texts stay in Simplified Chinese:', error))
