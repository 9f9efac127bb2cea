import { type ComponentProps, type ComponentType, useEffect, useState } from 'react'

type Parts = typeof import('./later-parts')

/** A window that is covered or minimised draws no picture. */
const LONGEST_WAIT_MS = 500

let parts: Parts | undefined
let reading: Promise<Parts> | undefined

const firstPicture = () =>
  new Promise((resolve) => {
    new PerformanceObserver(resolve).observe({ type: 'largest-contentful-paint', buffered: true })
    setTimeout(resolve, LONGEST_WAIT_MS)
  })

async function readParts(): Promise<Parts> {
  await firstPicture()
  parts = await import('./later-parts')
  return parts
}

/** Fetches all of them together, once. */
export const readLaterParts = (): Promise<Parts> => {
  reading ??= readParts()
  return reading
}

type LaterProps<Name extends keyof Parts> = { readonly part: Name } & ComponentProps<Parts[Name]>

/**
 * A part of the window that isn't seen at its start: its program is read after the first picture. Some are mounted from
 * the beginning, as the settings are, and have all of them fetched. So they are there by the time somebody clicks.
 */
export function Later<Name extends keyof Parts>({ part, ...props }: LaterProps<Name>) {
  const [all, setAll] = useState(parts)
  useEffect(() => {
    if (!all) void readLaterParts().then(setAll)
  }, [all])
  const Part = all?.[part] as ComponentType<typeof props> | undefined
  return Part && <Part {...props} />
}
