import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { imageSizeFromFile } from 'image-size/fromFile'

const run = promisify(execFile)

/** A file on a sleeping disk may take a while; one that takes longer isn't worth waiting for. */
const TOOL_TIMEOUT_MS = 30_000

interface Size {
  readonly width: number
  readonly height: number
}

const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 }
/** From this orientation on, a camera was held upright: the picture is shown turned by a quarter. */
const FIRST_UPRIGHT_ORIENTATION = 5

/** As the picture is shown. */
export async function getImageDimensions(filePath: string): Promise<Size> {
  try {
    const { width = 0, height = 0, orientation = 1 } = await imageSizeFromFile(filePath)
    return orientation < FIRST_UPRIGHT_ORIENTATION ? { width, height } : { width: height, height: width }
  } catch {
    return UNKNOWN_SIZE
  }
}

interface ProbeAnswer {
  readonly streams?: readonly {
    readonly codec_type?: string
    readonly width?: number
    readonly height?: number
  }[]
  readonly format?: { readonly duration?: string }
}

/** Duration in whole seconds; 0 when nothing can be found out. */
export async function getVideoMetadata(filePath: string): Promise<Size & { readonly duration: number }> {
  let answer: ProbeAnswer = {}
  try {
    const details = ['-v', 'quiet', '-print_format', 'json', '-show_format', '-show_streams']
    answer = JSON.parse((await runTool('ffprobe', [...details, filePath])) || '{}')
  } catch {
    // Without the tool, or with a file that it can't read, the video is imported all the same.
  }
  const stream = answer.streams?.find(({ codec_type }) => codec_type === 'video')
  return {
    width: stream?.width || UNKNOWN_SIZE.width,
    height: stream?.height || UNKNOWN_SIZE.height,
    duration: Math.round(Number(answer.format?.duration)) || 0,
  }
}

/** Writes the picture shown after one second, 320 pixels wide; false when there is none. */
export async function generateVideoThumbnail(videoPath: string, outputPath: string): Promise<boolean> {
  const frame = ['-ss', '00:00:01', '-vframes', '1', '-vf', 'scale=320:-1']
  try {
    await runTool('ffmpeg', ['-y', '-i', videoPath, ...frame, outputPath])
    return true
  } catch {
    return false
  }
}

async function runTool(tool: string, args: readonly string[]): Promise<string> {
  const running = run(tool, args, {
    windowsHide: true,
    timeout: TOOL_TIMEOUT_MS,
    killSignal: 'SIGKILL',
    maxBuffer: Number.POSITIVE_INFINITY,
  })
  // ffmpeg would wait for keys.
  running.child.stdin?.end()
  return (await running).stdout
}
