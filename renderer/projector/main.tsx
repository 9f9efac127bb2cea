import '@fontsource-variable/noto-sans-sc/wght.css'
import { createRoot } from 'react-dom/client'
import { App } from './App'
import './projector.css'

createRoot(document.getElementById('root')!).render(<App />)
