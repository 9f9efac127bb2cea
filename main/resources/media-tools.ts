import { KnownFailure, say } from '../../bridge/say'
import { runTool } from '../reader/run-tool'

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
  const { isWell, stdout, stderr, limit } = await runTool(tool, args, { timeoutMs, keptOutput: MAX_OUTPUT })
  if (isWell) return stdout
  throw limit ? new KnownFailure(say(limit)) : new Error(`${tool}: ${stderr.slice(-1000)}`)
}

/** The container of a video file and its first picture stream, as far as ffprobe can tell. */
export async function probeVideo(filePath: string, timeoutMs: number) {
  const details = ['-v', 'quiet', '-print_format', 'json', '-show_format', '-show_streams']
  const printed = await runMediaTool('ffprobe', [...details, filePath], timeoutMs)
  const { streams, format }: ProbeAnswer = JSON.parse(printed || '{}')
  return { format, stream: streams?.find(({ codec_type }) => codec_type === 'video') }
}
