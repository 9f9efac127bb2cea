import { useEffect } from 'react'
import { projectorAPI } from '../system/projector'

const KEYS: Readonly<Record<string, () => void>> = {
  ' ': goNext,
  ArrowRight: goNext,
  ArrowDown: goNext,
  PageDown: goNext,
  ArrowLeft: goBack,
  ArrowUp: goBack,
  PageUp: goBack,
  Escape: closeOutput,
}

/** The keys of whoever stands at the screen, or holds a remote control. */
export function useProjectorKeys(): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!Object.hasOwn(KEYS, event.key)) return
      event.preventDefault()
      // One press, one step: a key held down must not run through the service.
      if (!event.repeat) KEYS[event.key]()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
}

export function goNext(): void {
  projectorAPI.sendNavigate('next')
}

function goBack(): void {
  projectorAPI.sendNavigate('prev')
}

/** Only the window of an output has a profile in its address. */
function closeOutput(): void {
  const profileId = new URLSearchParams(location.search).get('profileId')
  void (profileId ? projectorAPI.closeInstance(profileId) : projectorAPI.close())
}
