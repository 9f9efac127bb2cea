import { useEffect, useRef } from 'react'

/**
 * The same act, without effect once the component has left the screen. A dialog that somebody has closed while it was
 * waiting mustn't close the next one when its answer comes.
 */
export function useWhileShown(act: () => void): () => void {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return () => {
    if (isShown.current) act()
  }
}
