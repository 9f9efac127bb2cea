// Draws the backgrounds that ship with the program, and those that its local services publish, and writes down what
// the library tells about them.
// `node scripts/draw-backgrounds.mjs` draws all, `… dawn-ridges still-water` only those. Videos need ffmpeg.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, parse } from 'node:path'
import { createCanvas } from '@napi-rs/canvas'
import { Picture } from './backgrounds/canvas.mjs'
import * as shipped from './backgrounds/catalogue.mjs'
import * as published from './backgrounds/published.mjs'
import { measureRoom } from './backgrounds/room.mjs'
import { projectRoot } from './setup.mjs'

const GRAIN = 2.2
/** Grain can't be seen in a small picture, but weighs as much as the rest of it. */
const THUMBNAIL_GRAIN = 0.6
const FRAMES_PER_SECOND = 24
const LOOP_SECONDS = 16

const wanted = process.argv.slice(2)
const isWanted = ({ file }) => wanted.length === 0 || wanted.includes(parse(file).name)

for (const [place, { images, videos }] of Object.entries({
  resources: shipped,
  'resources/published': published,
})) {
  await drawAll(join(place, 'image'), images, drawImage)
  await drawAll(join(place, 'video'), videos, drawVideo)
}

/** Each summary keeps what it said about the pictures that aren't drawn this time. */
async function drawAll(place, entries, draw) {
  const folder = join(projectRoot, place)
  mkdirSync(folder, { recursive: true })
  const path = join(folder, 'summary.json')
  const before = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : []
  const summary = []
  for (const entry of entries) {
    const known = before.find(({ file }) => file === entry.file)
    const { picture, size } = isWanted(entry) || !known ? await draw(entry, join(folder, entry.file)) : {}
    summary.push(picture ? describe(entry, picture, size) : known)
    if (picture) console.log(`${entry.file}: ${Math.round(size / 1024)} KB`)
  }
  writeFileSync(path, `${JSON.stringify(summary, null, 2)}\n`)
}

function describe({ draw, kilobytes, animate, width, quality, light, ...texts }, picture, fileSize) {
  const { safeZone, contrast } = measureRoom(picture)
  const { notes, overallScore, ...names } = texts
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
    fileSize,
  }
}

/** As fine as the size allows. Much fine detail needs more, or the sky behind it shows steps. */
function drawImage({ draw, kilobytes = 60 }, path) {
  const picture = new Picture(1920, 1080)
  draw(picture)
  const canvas = toCanvas(picture)
  let quality = 96
  let file = canvas.encodeSync('jpeg', quality)
  while (file.length > kilobytes * 1024) file = canvas.encodeSync('jpeg', --quality)
  writeFileSync(path, file)
  return { picture, size: file.length }
}

async function drawVideo({ animate, width, quality }, path) {
  const height = (width * 9) / 16
  const count = FRAMES_PER_SECOND * LOOP_SECONDS
  const frameAt = animate(width, height)
  // VP9 plays in every build of the page engine; others lack the patented formats.
  const encoder = spawn(
    'ffmpeg',
    [
      ['-v', 'error', '-y', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${width}x${height}`],
      ['-r', FRAMES_PER_SECOND, '-i', '-', '-vf', 'scale=out_color_matrix=bt709:out_range=tv'],
      ['-c:v', 'libvpx-vp9', '-pix_fmt', 'yuv420p', '-colorspace', 'bt709', '-color_range', 'tv'],
      ['-crf', quality, '-b:v', 0, '-g', count, '-deadline', 'good', '-cpu-used', 1, '-row-mt', 1, path],
    ].flat(),
    { stdio: ['pipe', 'inherit', 'inherit'] },
  )
  // Words have to be read on every frame, so the room for them is measured where each spot is at its brightest.
  const brightest = new Picture(width, height)
  for (let frame = 0; frame < count; frame++) {
    const picture = frameAt(frame / count)
    if (frame % FRAMES_PER_SECOND === 0) brightest.lighten(picture)
    const bytes = picture.toBytes(GRAIN)
    if (!encoder.stdin.write(Buffer.from(bytes.buffer))) await once(encoder.stdin, 'drain')
  }
  encoder.stdin.end()
  const [code] = await once(encoder, 'close')
  if (code !== 0) throw new Error(`ffmpeg ended with code ${code}`)

  const thumbnail = createCanvas(320, 180)
  thumbnail.getContext('2d').drawImage(toCanvas(frameAt(0), THUMBNAIL_GRAIN), 0, 0, 320, 180)
  writeFileSync(path.replace(/\.webm$/, '.png'), thumbnail.encodeSync('png'))
  return { picture: brightest, size: statSync(path).size }
}

function toCanvas(picture, grain = GRAIN) {
  const canvas = createCanvas(picture.width, picture.height)
  const context = canvas.getContext('2d')
  const pixels = context.createImageData(picture.width, picture.height)
  pixels.data.set(picture.toBytes(grain))
  context.putImageData(pixels, 0, 0)
  return canvas
}
