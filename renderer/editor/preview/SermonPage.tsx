import { useMemo } from 'react'
import { type SermonPageData, SermonSlideRenderer } from '../../slides'
import { useNewestAddress } from '../../system/new-addresses'

/** A page of a sermon as the screens draw it, with its picture as the file is by now. */
export function SermonPage({ data }: { readonly data: SermonPageData }) {
  const toNewest = useNewestAddress()
  const shown = useMemo(() => {
    const { sermonImagePath: address } = data
    return address ? { ...data, sermonImagePath: toNewest(address) } : data
  }, [data, toNewest])
  return <SermonSlideRenderer data={shown} />
}
