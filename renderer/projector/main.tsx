import '../fonts/own-font.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { keepAwake } from './keep-awake'
import { loadOwnFont } from './load-own-font'
import './projector.css'

const root = createRoot(document.getElementById('root')!)
// The first page may be on its way already. Listening only after the first picture, a slow computer would miss it
// and leave the screen black.
flushSync(() => root.render(<App />))
keepAwake()
loadOwnFont().catch((error) => console.error('The font could not be loaded ahead:', error))
