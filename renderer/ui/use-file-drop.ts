import { type DragEvent, useState } from 'react'

const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')

/** Takes files that are dragged out of a folder and let go over an area. */
export function useFileDrop(isBusy: boolean, onDrop: (files: readonly File[]) => void) {
  const [isOver, setOver] = useState(false)
  const accept = (event: DragEvent) => {
    if (!holdsFiles(event)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = isBusy ? 'none' : 'copy'
    setOver(!isBusy)
  }
  const handlers = {
    // Who lets go right after reaching the area has only entered it: that has to be accepted too.
    onDragEnter: accept,
    onDragOver: accept,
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
