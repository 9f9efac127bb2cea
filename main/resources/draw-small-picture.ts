import { rename, writeFile } from 'node:fs/promises'
import { createCanvas, loadImage } from '@napi-rs/canvas'

export interface SmallPictureQuery {
  readonly path: string
  readonly target: string
  /** of the small picture, in pixels */
  readonly width: number
  readonly height: number
}

const QUALITY = 85

/** Reads a whole photo and writes it small. A crash in between leaves nothing under the target's name. */
export async function drawSmallPicture({
  path,
  target,
  width,
  height,
}: SmallPictureQuery): Promise<string[]> {
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(await loadImage(path), 0, 0, width, height)
  await writeFile(`${target}.new`, await canvas.encode('webp', QUALITY))
  await rename(`${target}.new`, target)
  return [target]
}
