import '@fontsource-variable/noto-sans-sc/wght.css'
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { loadOwnFont } from './load-own-font'
import './projector.css'

createRoot(document.getElementById('root')!).render(<App />)
loadOwnFont().catch((error) => console.error('The font could not be loaded ahead:', error))
