import { useEffect } from 'react'
import { performRedo, performUndo } from '../../program/undo'
import { isKeyTaken } from '../../ui/input/key-owner'

/** Undo and redo keys of the whole window; a text field that has the focus keeps its own undo. */
export function useUndoKeys(): void {
  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || isKeyTaken(event)) return
      const key = event.key.toLowerCase()
      if (key !== 'z' && key !== 'y') return
      event.preventDefault()
      if (key === 'z' && !event.shiftKey) performUndo()
      else performRedo()
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  }, [])
}
