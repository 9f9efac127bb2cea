import { imageSizeFromFile } from 'image-size/fromFile'
import { checkIsFile } from '../files/check-file'

export interface PictureSize {
  readonly width: number
  readonly height: number
  /** as files of its kind end */
  readonly type: string
}

/** From this orientation on, a camera was held upright: the picture is shown turned by a quarter. */
const FIRST_UPRIGHT_ORIENTATION = 5

/** What a picture claims to be, as it is shown; nothing for any other file. */
export async function measurePicture(path: string): Promise<PictureSize | undefined> {
  try {
    await checkIsFile(path)
    const { width, height, orientation = 1, type = '' } = await imageSizeFromFile(path)
    return orientation < FIRST_UPRIGHT_ORIENTATION
      ? { width, height, type }
      : { width: height, height: width, type }
  } catch {
    return undefined
  }
}

/** What browsers draw, and what nothing else looks like: some films begin like pictures of rarer kinds. */
const DRAWN_TYPES = new Set(['png', 'jpg', 'gif', 'webp', 'bmp', 'avif', 'heif'])

/** How many pixels browsers would have to draw. */
export const countDrawnPixels = (size: PictureSize | undefined): number =>
  size && DRAWN_TYPES.has(size.type) ? size.width * size.height : 0
