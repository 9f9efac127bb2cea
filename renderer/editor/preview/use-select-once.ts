import type { RefSelectProps } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { ESCAPE_PRIORITY, useEscapeHandler } from '../../shared/escape-chain'

/**
 * For a drop-down list beside the running service: Escape closes it, and after a choice it gives the keys back.
 * With the focus still in its field the arrow keys would no longer turn pages.
 */
export function useSelectOnce(id: string) {
  const ref = useRef<RefSelectProps>(null)
  const [isOpen, setOpen] = useState(false)
  const wasOpen = useRef(false)

  useEffect(() => {
    if (wasOpen.current && !isOpen) ref.current?.blur()
    wasOpen.current = isOpen
  }, [isOpen])

  useEscapeHandler(
    id,
    () => {
      setOpen(false)
      return isOpen
    },
    ESCAPE_PRIORITY.DROPDOWN,
  )
  return { ref, open: isOpen, onOpenChange: setOpen }
}
