import { basename } from 'node:path'
import { imageSizeFromFile } from 'image-size/fromFile'
import { PICTURE_PIXELS } from '../../bridge/checks/limits'
import { KnownFailure, say } from '../../bridge/say'
import { checkIsFile } from '../files/check-file'
import { probeVideo, runMediaTool } from './media-tools'

/** A file on a sleeping disk may take a while; one that takes longer isn't worth waiting for. */
const TOOL_TIMEOUT_MS = 30_000

interface Size {
  readonly width: number
  readonly height: number
}

const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 }
const UNKNOWN_VIDEO = { stream: undefined, format: undefined }
/** From this orientation on, a camera was held upright: the picture is shown turned by a quarter. */
const FIRST_UPRIGHT_ORIENTATION = 5

async function readSize(filePath: string) {
  await checkIsFile(filePath)
  return imageSizeFromFile(filePath)
}

/** As the picture is shown. */
export async function getImageDimensions(filePath: string): Promise<Size> {
  try {
    const { width = 0, height = 0, orientation = 1 } = await readSize(filePath)
    return orientation < FIRST_UPRIGHT_ORIENTATION ? { width, height } : { width: height, height: width }
  } catch {
    return UNKNOWN_SIZE
  }
}

/** What browsers draw, and what nothing else looks like: some films begin like pictures of rarer kinds. */
const DRAWN_TYPES = new Set(['png', 'jpg', 'gif', 'webp', 'bmp', 'avif', 'heif'])

/** How many pixels a picture claims to have; 0 for any other file. */
export async function countPixels(filePath: string): Promise<number> {
  try {
    const { width, height, type = '' } = await readSize(filePath)
    return DRAWN_TYPES.has(type) ? width * height : 0
  } catch {
    return 0
  }
}

/** For pictures that somebody chooses: they can be made smaller first. */
export async function refuseHugePicture(filePath: string): Promise<void> {
  if ((await countPixels(filePath)) > PICTURE_PIXELS)
    throw new KnownFailure(say('picture-huge', { name: basename(filePath) }))
}

/** Duration in whole seconds; 0 when nothing can be found out. */
export async function getVideoMetadata(filePath: string): Promise<Size & { readonly duration: number }> {
  // Without the tool, or with a file that it can't read, the video is imported all the same.
  const { stream, format } = await probeVideo(filePath, TOOL_TIMEOUT_MS).catch(() => UNKNOWN_VIDEO)
  return {
    width: stream?.width || UNKNOWN_SIZE.width,
    height: stream?.height || UNKNOWN_SIZE.height,
    duration: Math.round(Number(format?.duration)) || 0,
  }
}

/** Writes the picture shown after one second, 320 pixels wide; false when there is none. */
export async function generateVideoThumbnail(videoPath: string, outputPath: string): Promise<boolean> {
  const frame = ['-ss', '00:00:01', '-vframes', '1', '-vf', 'scale=320:-1']
  try {
    await runMediaTool('ffmpeg', ['-y', '-i', videoPath, ...frame, outputPath], TOOL_TIMEOUT_MS)
    return true
  } catch {
    return false
  }
}
