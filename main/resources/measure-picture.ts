import { imageSize } from 'image-size'
import { imageSizeFromFile } from 'image-size/fromFile'
import { AT_ONCE_PIXELS } from '../../bridge/checks/limits'
import { KnownFailure, say } from '../../bridge/say'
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

/** A picture that is its own address. */
const INSIDE = /data:image\/[\w.+-]+([^,"\s]*),([^"'()<>\s\\]+)/gi

/**
 * Texts can have their pictures inside. For those there is no copy to show in their place, and a few letters can claim
 * more than a screen draws in a moment.
 */
export function refuseHugePicturesIn(text: string): void {
  for (const [, type, letters] of text.matchAll(INSIDE)) {
    if (countDrawnPixels(readSize(letters, /base64/i.test(type))) > AT_ONCE_PIXELS) {
      throw new KnownFailure(say('picture-inside-huge'))
    }
  }
}

function readSize(letters: string, isBase64: boolean): PictureSize | undefined {
  try {
    const bytes = Buffer.from(unescape(letters), isBase64 ? 'base64' : 'latin1')
    const { width, height, type = '' } = imageSize(bytes)
    return { width, height, type }
  } catch {
    return undefined
  }
}
