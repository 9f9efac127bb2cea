import { rename, writeFile } from 'node:fs/promises'
import { createCanvas, loadImage } from '@napi-rs/canvas'

export interface SmallPictureQuery {
  readonly path: string
  readonly target: string
  /** of the small picture, in pixels */
  readonly width: number
  readonly height: number
  /** JPEG where nothing shines through: at a screen's size it is written and read several times as fast. */
  readonly isForScreens?: boolean
}

const QUALITY = 85

/** Reads a whole photo and writes it small. A crash in between leaves nothing under the target's name. */
export async function drawSmallPicture({
  path,
  target,
  width,
  height,
  isForScreens = false,
}: SmallPictureQuery): Promise<string> {
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(await loadImage(path), 0, 0, width, height)
  const isPhoto = isForScreens && isOpaque(canvas.data())
  await writeFile(
    `${target}.new`,
    await (isPhoto ? canvas.encode('jpeg', QUALITY) : canvas.encode('webp', QUALITY)),
  )
  await rename(`${target}.new`, target)
  return target
}

function isOpaque(pixels: Uint8Array): boolean {
  for (let alpha = 3; alpha < pixels.length; alpha += 4) if (pixels[alpha] < 255) return false
  return true
}
