import { useSyncExternalStore } from 'react'

const query = () => window.matchMedia('(max-width: 1340px)')

const subscribe = (onChange: () => void) => {
  const narrow = query()
  narrow.addEventListener('change', onChange)
  return () => narrow.removeEventListener('change', onChange)
}

/** Whether the columns beside the names have to make room for them. */
export const useNarrowWindow = () => useSyncExternalStore(subscribe, () => query().matches)
