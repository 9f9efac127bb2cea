import { basename } from 'node:path'
import { PICTURE_PIXELS } from '../../bridge/checks/limits'
import { createLane } from '../../bridge/lanes'
import { KnownFailure, say } from '../../bridge/say'
import { read } from '../reader/readers'
import { countDrawnPixels } from './measure-picture'
import { probeVideo, runMediaTool } from './media-tools'

/** A file on a sleeping disk may take a while; one that takes longer isn't worth waiting for. */
const TOOL_TIMEOUT_MS = 30_000

interface Size {
  readonly width: number
  readonly height: number
}

const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 }
const UNKNOWN_VIDEO = { stream: undefined, format: undefined }
/** Previews ask for hundreds of pictures at a time. */
const inLine = createLane(2)
const measure = (path: string) => inLine(() => read('measurePicture', path))

/** As the picture is shown. */
export async function getImageDimensions(filePath: string): Promise<Size> {
  const { width, height } = (await measure(filePath)) ?? UNKNOWN_SIZE
  return { width, height }
}

/** How many pixels a picture claims to have; 0 for any other file. */
export const countPixels = async (filePath: string): Promise<number> =>
  countDrawnPixels(await measure(filePath))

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
