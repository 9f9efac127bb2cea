import { useEffect, useRef, useState } from 'react'
import type { ImagePage } from '../../../bridge/records'
import { canBeShown } from '../../backgrounds/can-be-shown'
import { useFileUrl } from '../../system/resource-folders'

/**
 * Finds the pictures that the screens would leave empty, one after another and each file once, so that the operator
 * hears of them before the church does.
 */
export function useUnreadablePictures(pages: readonly ImagePage[]): (page: ImagePage) => boolean {
  const toUrl = useFileUrl()
  const checked = useRef(new Set<string>())
  const [unreadable, setUnreadable] = useState<ReadonlySet<string>>(new Set())

  useEffect(() => {
    let isStale = false
    const checkAll = async () => {
      for (const url of new Set(pages.map(({ imageUrl }) => toUrl(imageUrl)))) {
        if (checked.current.has(url)) continue
        const isReadable = url !== '' && (await canBeShown('image', url))
        if (isStale) return
        checked.current.add(url)
        if (!isReadable) setUnreadable((known) => new Set(known).add(url))
      }
    }
    checkAll()
    return () => {
      isStale = true
    }
  }, [pages, toUrl])

  return ({ imageUrl }) => unreadable.has(toUrl(imageUrl))
}
