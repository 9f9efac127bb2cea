import type { RefSelectProps } from 'antd'
import { useEffect, useRef } from 'react'
import { usePopup } from '../../ui/use-popup'

/**
 * For a drop-down list beside the running service: after a choice it gives the keys back.
 * With the focus still in its field the arrow keys would no longer turn pages.
 */
export function useSelectOnce() {
  const ref = useRef<RefSelectProps>(null)
  const popup = usePopup()
  const { open } = popup
  const wasOpen = useRef(false)

  useEffect(() => {
    if (wasOpen.current && !open) ref.current?.blur()
    wasOpen.current = open
  }, [open])

  return { ref, ...popup }
}
