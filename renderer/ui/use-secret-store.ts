import { useEffect, useState } from 'react'

/** Whether the system keeps secrets. Without a store, keys and the sign-in last as long as the program runs. */
export function useHasSecretStore(): boolean {
  const [hasStore, setHasStore] = useState(true)
  useEffect(() => void secrets.available().then(setHasStore, () => setHasStore(false)), [])
  return hasStore
}
