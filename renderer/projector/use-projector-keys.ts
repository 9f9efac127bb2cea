import { useEffect } from 'react'
import { projectorAPI } from '../system/projector'

const KEYS: Readonly<Record<string, () => void>> = {
  PageDown: goNext,
  PageUp: goBack,
  Escape: closeOutput,
}

/** Taps, and the keys of a remote control. Those of the operator never get here: the editor has them, whichever window is in front. */
export function useProjectorTurns(): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!Object.hasOwn(KEYS, event.key)) return
      event.preventDefault()
      // One press, one step: a key held down must not run through the service.
      if (!event.repeat) KEYS[event.key]()
    }
    window.addEventListener('keydown', onKeyDown)
    // On a black screen, too.
    window.addEventListener('click', goNext)
    return () => {
      window.removeEventListener('keydown', onKeyDown)
      window.removeEventListener('click', goNext)
    }
  }, [])
}

function goNext(): void {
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
