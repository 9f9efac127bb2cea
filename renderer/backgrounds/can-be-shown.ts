import type { ResourceType } from '../../bridge/records'

/** A picture is read at once; a video that says nothing for so long is given the benefit of the doubt. */
const PATIENCE_MS = 5000

/** Whether the page engine can read the file. Better to know now than when the church looks at an empty screen. */
export function canBeShown(type: ResourceType, url: string): Promise<boolean> {
  return new Promise((resolve) => {
    const element = type === 'image' ? new Image() : document.createElement('video')
    const end = (answer: boolean) => {
      clearTimeout(limit)
      element.removeAttribute('src')
      resolve(answer)
    }
    const limit = setTimeout(end, PATIENCE_MS, true)
    element.addEventListener(type === 'image' ? 'load' : 'loadeddata', () => end(true), { once: true })
    element.addEventListener('error', () => end(false), { once: true })
    element.src = url
  })
}
