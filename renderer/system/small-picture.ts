import { useEffect, useRef, useState } from 'react'
import { toFileUrl } from '../../bridge/file-url'

/** By what each picture of this computer is shown here. */
const kept = new Map<string, string>()
/** Without an address an `<img>` would write out its name. */
const NOTHING_YET = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'

/**
 * For pictures that are shown small: only the screens get a photo whole, since reading one holds the window up. Gives an
 * `<img>` its address, which shows nothing until the picture comes into sight and its small copy is there.
 */
export function useSmallPicture(address: string) {
  const ref = useRef<HTMLImageElement>(null)
  // Other places may have found it before this one, which still has to be drawn anew.
  const [, setShown] = useState(kept.get(address))
  const [isInSight, setInSight] = useState(false)
  const isFile = address.startsWith('file:')
  useEffect(() => {
    if (!isFile || !ref.current) return
    let isShown = true
    const observer = new IntersectionObserver(
      async (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return
        observer.disconnect()
        setInSight(true)
        // Asked for again each time: another file may have the same name by now.
        const picture = await findSmallPicture(address)
        kept.set(address, picture)
        if (isShown) setShown(picture)
      },
      { rootMargin: '50%' },
    )
    observer.observe(ref.current)
    return () => {
      isShown = false
      observer.disconnect()
    }
  }, [address, isFile])
  const small = kept.get(address)
  return {
    ref,
    src: isFile ? (small ?? NOTHING_YET) : address || undefined,
    'data-out-of-sight': (isFile && !small && !isInSight) || undefined,
  }
}

/** What has no small copy is shown itself; if that fails, the place says so. */
async function findSmallPicture(address: string): Promise<string> {
  const small = await files.getSmallPicture(address).catch(() => null)
  return small ? toFileUrl(small) : address
}
