import { useEffect, useState } from 'react'
import type { Size } from './canvas-placement'

const readSize = (): Size => ({ width: window.innerWidth, height: window.innerHeight })

export function useWindowSize(): Size {
  const [size, setSize] = useState(readSize)
  useEffect(() => {
    const onResize = () => setSize(readSize())
    window.addEventListener('resize', onResize)
    // A projector window grows to its display while the page starts: that may have happened just before.
    onResize()
    return () => window.removeEventListener('resize', onResize)
  }, [])
  return size
}
