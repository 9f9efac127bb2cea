import { type DragEvent, useEffect, useRef, useState } from 'react'
import { isTyping } from '../../shared/input/is-typing'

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

const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')

/** Takes files that are dragged out of a folder and let go over an area. */
export function useFileDrop(isBusy: boolean, onDrop: (files: readonly File[]) => void) {
  const [isOver, setOver] = useState(false)
  const handlers = {
    onDragOver: (event: DragEvent) => {
      if (!holdsFiles(event)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = isBusy ? 'none' : 'copy'
      setOver(!isBusy)
    },
    onDragLeave: (event: DragEvent) => {
      const { relatedTarget, currentTarget } = event
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setOver(false)
    },
    onDrop: (event: DragEvent) => {
      if (!holdsFiles(event)) return
      event.preventDefault()
      setOver(false)
      if (!isBusy) onDrop([...event.dataTransfer.files])
    },
  }
  return { isOver, handlers }
}
