/*
 * Checks a video, reads its figures with ffprobe and draws a thumbnail with ffmpeg into a cache
 * folder. The figures come before the thumbnail because the duration decides which frame is taken.
 * Both steps give an empty or negative answer instead of failing, so an import without the tools
 * still ends with a result. Whether a tool is there is remembered for the whole run. Apart from
 * the import, the code lets the user choose a video and lists those in the content folder.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import path from 'node:path'
import type { ContentVideo, ImportedVideo, VideoImportProgress } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { dialog } from '../../shell'
import { checkIsFilm } from '../files/check-file'
import { noteChosenFiles } from '../files/chosen-files'
import { getUserDataPath } from '../own-folders'
import { probeVideo, runMediaTool } from '../resources/media-tools'

export const SUPPORTED_VIDEO_FORMATS = [
  { name: 'MP4 视频', extensions: ['mp4'] },
  { name: 'WebM 视频', extensions: ['webm'] },
  { name: 'MOV 视频', extensions: ['mov'] },
  { name: 'MKV 视频', extensions: ['mkv'] },
  { name: '所有视频', extensions: ['mp4', 'webm', 'mov', 'mkv', 'avi', 'wmv'] },
]
const CONTENT_VIDEO_EXTENSIONS = ['.mp4', '.webm', '.mov', '.mkv']

const TOOL_CHECK_TIMEOUT_MS = 10_000
/** A file on a sleeping disk or a slow network share may take a while. */
const PROBE_TIMEOUT_MS = 60_000
const THUMBNAIL_TIMEOUT_MS = 30_000

type VideoMetadata = Partial<Omit<ImportedVideo, 'filePath' | 'thumbnailUrl'>>

/**
 * Looks a video over before it joins the running order. The file stays where it lies; without ffmpeg and ffprobe
 * the video still plays, only its picture and figures are missing.
 */
export async function importVideo(
  filePath: string,
  onProgress: (progress: VideoImportProgress) => void = () => {},
): Promise<ImportedVideo> {
  const report = (progress: Omit<VideoImportProgress, 'filePath'>) => onProgress({ filePath, ...progress })
  // The one failure that is also told as progress; a rejection by the film check below isn't
  // reported here.
  if (!existsSync(filePath)) {
    report({ stage: 'error', ...say('no-file') })
    throw new KnownFailure(say('video-missing', { path: filePath }))
  }
  await checkIsFilm(filePath)
  report({ stage: 'start', ...say('opening-video'), percent: 0 })
  const thumbnailPath = path.join(await ensureCacheDir(), `${await generateVideoId(filePath)}.jpg`)

  report({ stage: 'metadata', ...say('reading-video'), percent: 20 })
  const metadata = await getVideoMetadataWithFfprobe(filePath)

  report({ stage: 'thumbnail', ...say('drawing-thumbnail'), percent: 50 })
  // Seeking past the end would give no picture. A video of 1.5 seconds is taken at 0, one of 3 at
  // second 1, and so is one whose duration isn't known.
  const isShort = metadata.duration !== undefined && metadata.duration > 0 && metadata.duration < 2
  const hasThumbnail = await generateThumbnailWithFfmpeg(filePath, thumbnailPath, isShort ? 0 : 1)

  report({ stage: 'done', ...say('video-ready'), percent: 100 })
  // The zeros stand for what wasn't found out. The metadata follows them and must hold no
  // undefined values, or these would replace the zeros.
  return {
    duration: 0,
    width: 0,
    height: 0,
    ...metadata,
    filePath,
    thumbnailUrl: hasThumbnail ? thumbnailPath : '',
  }
}

const getVideoCacheDir = () => path.join(getUserDataPath(), 'video-cache')

async function ensureCacheDir(): Promise<string> {
  await mkdir(getVideoCacheDir(), { recursive: true })
  return getVideoCacheDir()
}

async function generateVideoId(filePath: string): Promise<string> {
  // With the modification time in it, the id changes once the video has been edited, so an
  // outdated thumbnail isn't taken for it.
  const { mtimeMs } = await stat(filePath)
  return createHash('sha256')
    .update(`${path.resolve(filePath)}|${mtimeMs}`)
    .digest('hex')
    .slice(0, 24)
}

/**
 * Holds promises, not answers, so that calls at the same time share one check.
 */
const available = new Map<string, Promise<boolean>>()

/** Asked once: a tool installed later is found after the next start. */
function isToolAvailable(tool: string): Promise<boolean> {
  const starts = (command: string) =>
    runMediaTool(command, ['-version'], TOOL_CHECK_TIMEOUT_MS).then(
      () => true,
      () => false,
    )
  const known = available.get(tool)
  if (known) return known
  // The name with ".exe" is tried only if the plain one doesn't start.
  const answer = starts(tool).then((found) => found || starts(`${tool}.exe`))
  available.set(tool, answer)
  return answer
}

export const checkFfmpeg = () => isToolAvailable('ffmpeg')
export const checkFfprobe = () => isToolAvailable('ffprobe')

/** Holds only what was found out. */
export async function getVideoMetadataWithFfprobe(filePath: string): Promise<VideoMetadata> {
  if (!(await checkFfprobe())) return {}
  // The import can go on without figures, so a failure is logged and ends in an empty result.
  try {
    const { stream, format } = await probeVideo(filePath, PROBE_TIMEOUT_MS)
    // Duration and bit rate arrive as text. What can't be read as a number becomes NaN and is left
    // out.
    return onlyKnown({
      duration: format?.duration ? Number.parseFloat(format.duration) : undefined,
      width: stream?.width,
      height: stream?.height,
      codec: stream?.codec_name,
      frameRate: stream?.r_frame_rate ? parseFrameRate(stream.r_frame_rate) : undefined,
      bitrate: format?.bit_rate ? Number.parseInt(format.bit_rate, 10) : undefined,
    })
  } catch (error) {
    console.error('ffprobe 获取元数据失败:', error)
    return {}
  }
}

const onlyKnown = (values: VideoMetadata): VideoMetadata =>
  Object.fromEntries(
    Object.entries(values).filter(([, value]) => value !== undefined && !Number.isNaN(value)),
  )

/** "24000/1001" frames a second. */
export function parseFrameRate(text: string): number | undefined {
  // For "24000/1001" this gives about 23.976. A missing or zero second part, as in "25" or "0/0",
  // gives undefined.
  const [frames, seconds] = text.split('/').map(Number)
  return Number.isFinite(frames) && Number.isFinite(seconds) && seconds !== 0 ? frames / seconds : undefined
}

/** Writes the frame at a time in seconds, 320 pixels wide. */
export async function generateThumbnailWithFfmpeg(
  filePath: string,
  outputPath: string,
  timestamp = 1,
): Promise<boolean> {
  if (!(await checkFfmpeg())) return false
  // The height follows from the shape of the video: 1920 by 1080 becomes 320 by 180.
  const frame = ['-vframes', '1', '-vf', 'scale=320:-1', '-q:v', '3']
  try {
    await runMediaTool(
      'ffmpeg',
      ['-y', '-loglevel', 'error', '-ss', String(timestamp), '-i', filePath, ...frame, outputPath],
      THUMBNAIL_TIMEOUT_MS,
    )
    // ffmpeg can end without an error and still write no frame, so the file itself decides.
    return existsSync(outputPath)
  } catch (error) {
    console.error('ffmpeg 生成缩略图失败:', error)
    return false
  }
}

export async function selectVideoFile(): Promise<string | null> {
  const { filePaths } = await dialog.showOpenDialog(null, {
    title: '选择视频文件',
    filters: SUPPORTED_VIDEO_FORMATS,
    properties: ['openFile'],
  })
  return noteChosenFiles(filePaths)[0] ?? null
}

/** The videos that the user has put into the folder for them. */
export async function getContentVideos(): Promise<ContentVideo[]> {
  const folder = path.join(getUserDataPath(), 'content-videos')
  // Made on first use, so that reading it doesn't fail.
  await mkdir(folder, { recursive: true })
  return (await readdir(folder))
    .map((fileName) => ({ fileName, ...path.parse(fileName) }))
    .filter(({ ext }) => CONTENT_VIDEO_EXTENSIONS.includes(ext.toLowerCase()))
    .map(({ fileName, name }) => ({ id: name, name, path: path.join(folder, fileName), category: 'user' }))
}
