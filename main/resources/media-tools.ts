import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { endWithApp } from '../end-with-app'

const run = promisify(execFile)

interface ProbeAnswer {
  readonly streams?: readonly {
    readonly codec_type?: string
    readonly codec_name?: string
    readonly width?: number
    readonly height?: number
    readonly r_frame_rate?: string
  }[]
  readonly format?: { readonly duration?: string; readonly bit_rate?: string }
}

/** Far more than either tool has to say about a sound file. */
const MAX_OUTPUT = 16 * 1024 * 1024

/** Answers what ffmpeg or ffprobe prints. Fails when the tool isn't there, can't do it, or finds no end. */
export async function runMediaTool(
  tool: string,
  args: readonly string[],
  timeoutMs: number,
): Promise<string> {
  const running = run(tool, args, {
    windowsHide: true,
    timeout: timeoutMs,
    killSignal: 'SIGKILL',
    maxBuffer: MAX_OUTPUT,
  })
  endWithApp(running.child)
  // ffmpeg would wait for keys.
  running.child.stdin?.end()
  return (await running).stdout
}

/** The container of a video file and its first picture stream, as far as ffprobe can tell. */
export async function probeVideo(filePath: string, timeoutMs: number) {
  const details = ['-v', 'quiet', '-print_format', 'json', '-show_format', '-show_streams']
  const printed = await runMediaTool('ffprobe', [...details, filePath], timeoutMs)
  const { streams, format }: ProbeAnswer = JSON.parse(printed || '{}')
  return { format, stream: streams?.find(({ codec_type }) => codec_type === 'video') }
}
