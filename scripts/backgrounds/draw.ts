// Draws the backgrounds that ship with the program, and those that its local services publish, and writes down what
// the library tells about them.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, parse } from 'node:path'
import { type Canvas, createCanvas } from '@napi-rs/canvas'
import { type Animation, Picture } from './canvas'
import * as shipped from './catalogue'
import * as published from './published'
import { measureRoom } from './room'

const GRAIN = 2.2
/** Grain can't be seen in a small picture, but weighs as much as the rest of it. */
const THUMBNAIL_GRAIN = 0.6
const FRAMES_PER_SECOND = 24
const LOOP_SECONDS = 16

/** What the library tells about a background. */
interface Texts {
  readonly file: string
  readonly notes: string
  readonly overallScore: number
  /** why the room for words lies where it does */
  readonly light?: string
}

interface ImageEntry extends Texts {
  draw(picture: Picture): void
  /** at most */
  readonly kilobytes?: number
}

interface VideoEntry extends Texts {
  animate(width: number, height: number): Animation
  readonly width: number
  /** as the encoder counts it: smaller is finer */
  readonly quality: number
}

interface Drawn {
  readonly picture: Picture
  /** of the file, in bytes */
  readonly size: number
}

/** Draws those that are named by their files, or all. */
export async function drawBackgrounds(projectRoot: string, names: readonly string[]): Promise<void> {
  const isWanted = ({ file }: Texts) => names.length === 0 || names.includes(parse(file).name)
  for (const [place, { images, videos }] of Object.entries({
    resources: shipped,
    'resources/published': published,
  })) {
    await drawAll<ImageEntry>(join(projectRoot, place, 'image'), images, isWanted, drawImage)
    await drawAll<VideoEntry>(join(projectRoot, place, 'video'), videos, isWanted, drawVideo)
  }
}

/** Each summary keeps what it said about the pictures that aren't drawn this time. */
async function drawAll<Entry extends Texts>(
  folder: string,
  entries: readonly Entry[],
  isWanted: (entry: Entry) => boolean,
  draw: (entry: Entry, path: string) => Drawn | Promise<Drawn>,
): Promise<void> {
  mkdirSync(folder, { recursive: true })
  const path = join(folder, 'summary.json')
  const before: Texts[] = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : []
  const summary: object[] = []
  for (const entry of entries) {
    const known = before.find(({ file }) => file === entry.file)
    if (known && !isWanted(entry)) {
      summary.push(known)
      continue
    }
    const drawn = await draw(entry, join(folder, entry.file))
    summary.push(describe(entry, drawn))
    console.log(`${entry.file}: ${Math.round(drawn.size / 1024)} KB`)
  }
  writeFileSync(path, `${JSON.stringify(summary, null, 2)}\n`)
}

function describe(entry: Texts & Partial<ImageEntry & VideoEntry>, { picture, size }: Drawn): object {
  const { draw, kilobytes, animate, width, quality, light, notes, overallScore, ...names } = entry
  const { safeZone, contrast } = measureRoom(picture)
  return {
    ...names,
    overlay: {
      recommended: false,
      color: '#000000',
      opacity: 0,
      brightnessAdjust: 0,
      reasoning: `白色文字在文字区最亮处的对比度为 ${contrast}:1。/ White text has a contrast of ${contrast}:1 at the brightest spot of the text area.`,
    },
    contentArea: {
      safeZone,
      recommendedPlacement: 'center',
      reasoning: light ?? '画面的光在文字区下方。/ The light of the picture lies below the text area.',
    },
    overallScore,
    notes,
    imageWidth: picture.width,
    imageHeight: picture.height,
    fileSize: size,
  }
}

/** As fine as the size allows. Much fine detail needs more, or the sky behind it shows steps. */
function drawImage({ draw, kilobytes = 60 }: ImageEntry, path: string): Drawn {
  const picture = new Picture(1920, 1080)
  draw(picture)
  const canvas = toCanvas(picture)
  let quality = 96
  let file = canvas.encodeSync('jpeg', quality)
  while (file.length > kilobytes * 1024) file = canvas.encodeSync('jpeg', --quality)
  writeFileSync(path, file)
  return { picture, size: file.length }
}

async function drawVideo({ animate, width, quality }: VideoEntry, path: string): Promise<Drawn> {
  const height = (width * 9) / 16
  const count = FRAMES_PER_SECOND * LOOP_SECONDS
  const frameAt = animate(width, height)
  // VP9 plays in every build of the page engine; others lack the patented formats.
  const options = [
    ['-v', 'error', '-y', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${width}x${height}`],
    ['-r', FRAMES_PER_SECOND, '-i', '-', '-vf', 'scale=out_color_matrix=bt709:out_range=tv'],
    ['-c:v', 'libvpx-vp9', '-pix_fmt', 'yuv420p', '-colorspace', 'bt709', '-color_range', 'tv'],
    ['-crf', quality, '-b:v', 0, '-g', count, '-deadline', 'good', '-cpu-used', 1, '-row-mt', 1, path],
  ]
  const encoder = spawn('ffmpeg', options.flat().map(String), { stdio: ['pipe', 'inherit', 'inherit'] })
  // Words have to be read on every frame, so the room for them is measured where each spot is at its brightest.
  const brightest = new Picture(width, height)
  for (let frame = 0; frame < count; frame++) {
    const picture = frameAt(frame / count)
    if (frame % FRAMES_PER_SECOND === 0) brightest.lighten(picture)
    if (!encoder.stdin.write(picture.toBytes(GRAIN))) await once(encoder.stdin, 'drain')
  }
  encoder.stdin.end()
  const [code] = await once(encoder, 'close')
  if (code !== 0) throw new Error(`ffmpeg ended with code ${code}`)

  const thumbnail = createCanvas(320, 180)
  thumbnail.getContext('2d').drawImage(toCanvas(frameAt(0), THUMBNAIL_GRAIN), 0, 0, 320, 180)
  writeFileSync(path.replace(/\.webm$/, '.png'), thumbnail.encodeSync('png'))
  return { picture: brightest, size: statSync(path).size }
}

export function toCanvas(picture: Picture, grain = GRAIN): Canvas {
  const canvas = createCanvas(picture.width, picture.height)
  const context = canvas.getContext('2d')
  const pixels = context.createImageData(picture.width, picture.height)
  pixels.data.set(picture.toBytes(grain))
  context.putImageData(pixels, 0, 0)
  return canvas
}
