import { type ComponentProps, useState } from 'react'

/** Leaves its place empty when the file is missing or damaged, where a browser would draw a mark and the name. */
export function QuietImage({ src, alt, ...image }: Omit<ComponentProps<'img'>, 'style' | 'onError'>) {
  const [missing, setMissing] = useState<string>()
  const isMissing = src !== undefined && src === missing
  return (
    <img
      {...image}
      src={src}
      alt={alt}
      style={isMissing ? { visibility: 'hidden' } : undefined}
      onError={() => setMissing(src)}
    />
  )
}
