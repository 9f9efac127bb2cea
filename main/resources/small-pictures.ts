import { createHash } from 'node:crypto'
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { PICTURE_PIXELS } from '../../bridge/checks/limits'
import { createLane } from '../../bridge/lanes'
import { checkIsFile } from '../files/check-file'
import { calculateFileHash } from '../files/file-hash'
import { getUserDataPath } from '../own-folders'
import { type Reader, withReader } from '../reader/readers'
import type { SmallPictureQuery } from './draw-small-picture'
import { getImageDimensions } from './media-facts'

/** In pixels. What a screen has is drawn in no time; a camera's photo has ten times as many. */
const LARGE = 3_000_000
/** The small one still fills the preview, in both directions. */
const PREVIEW = { width: 1280, height: 720 }
const KEPT_MS = 60 * 24 * 60 * 60 * 1000

/** One after another: each takes hundreds of megabytes while it is read. */
const inLine = createLane(1)
let waiting = 0
const drawing = new Map<string, Promise<string>>()

/**
 * Where a small copy of a picture lies, for whoever shows many of them; null for one that is shown itself. Made once, by
 * a process of its own. Fails for what is no picture.
 */
export async function getSmallPicture(address: string): Promise<string | null> {
  const path = fileURLToPath(address)
  await checkIsFile(path)
  const { width, height } = await getImageDimensions(path)
  // What claims more would take all memory, and the whole program with it.
  if (width * height <= LARGE || width * height > PICTURE_PIXELS) return null

  const { size, mtimeMs } = await stat(path)
  const name = createHash('sha1').update(`${path}|${size}|${mtimeMs}`).digest('hex')
  const target = join(await openFolder(), `${name}.webp`)
  if (await stat(target).catch(() => undefined)) return target
  const scale = Math.min(1, Math.max(PREVIEW.width / width, PREVIEW.height / height))
  const drawn =
    drawing.get(target) ??
    inTurn({ path, target, width: Math.round(width * scale), height: Math.round(height * scale) })
  drawing.set(target, drawn)
  return drawn.finally(() => drawing.delete(target))
}

/** Enough for the largest screen, and read by each window in a moment. */
const SCREEN_PIXELS = 7680 * 4320
/** The format of the copies has no longer sides. */
const LONGEST_SIDE = 16_000

/** A programme that has just opened wants its previews first. */
const BEFORE_COPIES_MS = 15_000
const copiesToDraw = new Map<string, SmallPictureQuery>()

/**
 * Where the copy lies that screens show in place of a picture that would hold them up. Drawing it may take a minute: who
 * doesn't wait for it finds it when the same picture is opened again. Fails for what can't be read.
 */
export async function findCopyForScreens(path: string, waits: boolean): Promise<string | undefined> {
  // By what it holds: each time a programme opens, its pictures lie somewhere else.
  const target = join(await openFolder(), `${await calculateFileHash(path)}.screen`)
  if (await stat(target).catch(() => undefined)) return target
  const { width, height } = await getImageDimensions(path)
  const scale = Math.min(
    Math.sqrt(SCREEN_PIXELS / (width * height)),
    LONGEST_SIDE / Math.max(width, height),
    1,
  )
  const [shownWidth, shownHeight] = [width, height].map((length) => Math.max(1, Math.round(length * scale)))
  const query = { path, target, width: shownWidth, height: shownHeight, isForScreens: true }
  if (waits) return inTurn(query)
  copiesToDraw.set(target, query)
  drawNextCopySoon()
  return undefined
}

const drawNextCopySoon = () => setTimeout(drawNextCopy, BEFORE_COPIES_MS).unref()

/** Whoever waits for a small picture goes first. */
function drawNextCopy(): void {
  const [next] = copiesToDraw.values()
  if (waiting > 0 || !next) return
  copiesToDraw.delete(next.target)
  inTurn(next).catch((error) => console.warn('[resources] no copy for the screens:', error))
}

async function inTurn(query: SmallPictureQuery): Promise<string> {
  waiting += 1
  try {
    return await inLine(() => withReader((reader) => draw(reader, query)))
  } finally {
    waiting -= 1
    if (waiting === 0) {
      // Whoever looks at previews asks for more of them in a moment.
      if (query.isForScreens) drawNextCopy()
      else drawNextCopySoon()
    }
  }
}

/** Whoever has drawn one of these has hundreds of megabytes in memory. */
async function draw(reader: Reader, query: SmallPictureQuery): Promise<string> {
  try {
    return await reader.ask('drawSmallPicture', query)
  } finally {
    if (waiting === 1) void reader.end()
  }
}

let folder: Promise<string> | undefined

/** Pictures of long ago make room, once in each run. */
function openFolder(): Promise<string> {
  folder ??= (async () => {
    const path = join(getUserDataPath(), 'small-pictures')
    await mkdir(path, { recursive: true })
    for (const name of await readdir(path)) {
      const { mtimeMs } = await stat(join(path, name))
      if (Date.now() - mtimeMs > KEPT_MS) await rm(join(path, name), { force: true })
    }
    return path
  })()
  return folder
}
