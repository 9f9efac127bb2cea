import { useEffect, useRef } from 'react'
import { isTyping } from '../../ui/input/is-typing'

/** Takes the pictures out of every paste in the window. A pasted text still reaches its field. */
export function usePicturePaste(isBusy: boolean, onPaste: (files: readonly File[]) => void): void {
  const newest = useRef({ isBusy, onPaste })
  newest.current = { isBusy, onPaste }

  useEffect(() => {
    const takePictures = (event: ClipboardEvent) => {
      const { isBusy, onPaste } = newest.current
      const { clipboardData } = event
      if (isBusy || !clipboardData) return
      // Office programs put a picture of a copied text beside it.
      if (isTyping() && clipboardData.types.includes('text/plain')) return
      const pictures = [...clipboardData.items].filter(({ type }) => type.startsWith('image/'))
      if (pictures.length === 0) return
      event.preventDefault()
      const files = pictures.flatMap((item) => item.getAsFile() ?? [])
      if (files.length > 0) onPaste(files)
    }
    window.addEventListener('paste', takePictures)
    return () => window.removeEventListener('paste', takePictures)
  }, [])
}
