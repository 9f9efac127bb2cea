import { SlideDisplay } from './SlideDisplay'

export function App() {
  return <SlideDisplay />
}
