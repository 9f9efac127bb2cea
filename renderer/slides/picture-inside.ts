import { BMP } from 'image-size/types/bmp'
import { GIF } from 'image-size/types/gif'
import { HEIF } from 'image-size/types/heif'
import { JPG } from 'image-size/types/jpg'
import { PNG } from 'image-size/types/png'
import { WEBP } from 'image-size/types/webp'

const KINDS = [PNG, JPG, WEBP, GIF, HEIF, BMP]

/** What an address of the form "data:…" holds itself; nothing for any other. */
export function readDataAddress(address: string): Uint8Array | undefined {
  const [, base64, content] = /^\s*data:[^,]*?(;\s*base64\s*)?,(.*)$/is.exec(address) ?? []
  try {
    const data = decodeURIComponent(content)
    return base64
      ? Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0))
      : new TextEncoder().encode(data)
  } catch {
    return undefined
  }
}

/** How many pixels a picture claims; nothing for what isn't known as one. */
export function countPixels(file: Uint8Array): number | undefined {
  try {
    const { width, height, images = [] } = KINDS.find((kind) => kind.validate(file))!.calculate(file)
    return Math.max(...[{ width, height }, ...images].map((size) => size.width * size.height))
  } catch {
    return undefined
  }
}
