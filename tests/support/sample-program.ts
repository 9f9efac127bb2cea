/*
 * Builds a whole programme for tests, with its pictures and videos, and saves it through the
 * program's own package writer. The media are drawn first by ffmpeg, which has to be on the path,
 * because the document holds their file names. The items and outputs are then put around them, and
 * writeProgram saves the result. While it saves, it changes console.log and the data folders for
 * the whole process, so one save has to end before the next begins.
 */
import { execFile } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { promisify } from 'node:util'
import type {
  ImagePage,
  ProgramDocument,
  ProjectionProfile,
  SermonProjectionSlide,
  Slide,
} from '../../bridge/records'
import { noteChosenFiles } from '../../main/files/chosen-files'
import { setDataFolders } from '../../main/own-folders'
import { type PackageOptions, savePackage } from '../../main/programs/package-writer'
import { DEFAULT_STYLE } from '../../renderer/program/style'

/**
 * Rejects when the command can't be started or ends with an error code, so a failed drawing fails
 * the test's preparation.
 */
const run = promisify(execFile)

/** For the people in the hall, and for those who lead the singing. */
export const HALL = 'hall'
export const STAGE = 'stage'

/**
 * The order counts: a verse gets its number from its place, so the first line is verse 1 and the
 * sixth is verse 6, as the reference 23:1-6 says.
 */
export const PSALM = [
  '耶和华是我的牧者，我必不至缺乏。',
  '他使我躺卧在青草地上，领我在可安歇的水边。',
  '他使我的灵魂苏醒，为自己的名引导我走义路。',
  '我虽然行过死荫的幽谷，也不怕遭害，因为你与我同在；你的杖，你的竿，都安慰我。',
  '在我敌人面前，你为我摆设筵席；你用油膏了我的头，使我的福杯满溢。',
  '我一生一世必有恩惠慈爱随着我；我且要住在耶和华的殿中，直到永远。',
]

/**
 * Sections come in both forms, plain text and an object with a label and a text colour of its own.
 */
const SONG = [
  '你的话是我脚前的灯\n照亮我今天要走的路\n黑夜再长 我不惧怕\n因你的光 与我同住',
  {
    label: '姊妹',
    content: '主啊 点亮我的心\n使我看见 使我跟随',
    style: { text: { color: '#ffe9b0' } },
  },
  '你是灯 你是光\n你是我回家的路',
]

const TABLE =
  '<table><tr><th>清晨</th><th>夜晚</th></tr><tr><td>赞美</td><td>感恩</td></tr><tr><td>求问</td><td>交托</td></tr></table>'

/**
 * The ids are left out because sampleItems makes them from the place, page-0 to page-6. The hidden
 * page sits at index 4, so from there on the place in this list is no longer the place among the
 * pages that are shown.
 */
const SERMON: readonly Omit<SermonProjectionSlide, 'id'>[] = [
  { projectionType: 'title', title: '在光中行走', content: '约翰一书 1:5-10' },
  { projectionType: 'heading', title: '一、光照亮脚前的一步' },
  {
    projectionType: 'verse',
    content: '<sup class="verse-number">5</sup>神就是光，在他毫无黑暗。',
    verseRef: { book: '约翰一书', chapter: 1, verseStart: 5, versionName: '和合本' },
  },
  { projectionType: 'points', items: ['灯照亮脚前的一步', '光指明前面的方向', '信心从今天就起行'] },
  { projectionType: 'custom', title: '不投影的页', hidden: true },
  { projectionType: 'table', content: TABLE },
  { projectionType: 'custom', content: '这一周，\n我要把哪一步交给他？' },
]

interface SampleProgram {
  /** the programme file */
  readonly file: string
  /**
   * The same object that was saved, so a test can compare with it what the program reads back.
   */
  readonly document: ProgramDocument
  readonly media: SampleMedia
}

/** A service with an item of each kind, its pictures and videos, and two outputs that look different. */
export async function writeSampleProgram(folder: string): Promise<SampleProgram> {
  // The folder should be an absolute path: writeProgram only notes media whose paths are absolute.
  const media = await makeSampleMedia(folder)
  const document: ProgramDocument = {
    program: sampleItems(media),
    defaultStyle: { ...DEFAULT_STYLE, background: { type: 'image', path: media.dusk } },
    profiles: SAMPLE_OUTPUTS,
    displayAssignments: {},
    globalWidgets: [
      {
        type: 'countdown',
        id: 'start',
        position: 'bottom-right',
        fontSize: 40,
        duration: 600,
        displayMode: 'ms',
        showProgressBar: true,
        showEndMessage: false,
        endMessage: '',
      },
    ],
  }
  return { file: await writeProgram(join(folder, '主日崇拜.qz'), document), document, media }
}

/**
 * Each output names only what differs from the programme's default style: the hall has larger
 * letters, the stage a plain dark background, white text and a smaller 4:3 canvas.
 */
export const SAMPLE_OUTPUTS: readonly ProjectionProfile[] = [
  {
    id: HALL,
    name: '主堂',
    canvasWidth: 1920,
    canvasHeight: 1080,
    styleOverrides: { text: { fontSize: 72 } },
  },
  {
    id: STAGE,
    name: '领唱返送',
    canvasWidth: 1024,
    canvasHeight: 768,
    styleOverrides: { background: { type: 'color', color: '#10141c' }, text: { color: '#ffffff' } },
    teleprompterConfig: { enabled: true, previewLines: 2, previewOpacity: 60, separator: '' },
  },
]

/**
 * The six pictures are shared out in pairs: the first two to the deck, the next two to the leaflet
 * and the last two to the pictures. Whoever adds a colour gives the picture item one more page,
 * since its slice has no end.
 */
function sampleItems(media: SampleMedia): Slide[] {
  // Counts from 0 within each item, whatever the place among the six, and uses the full picture as
  // its own thumbnail.
  const pages = (colours: readonly string[]) =>
    colours.map((imageUrl, index) => ({ index, imageUrl, thumbnailUrl: imageUrl }))
  return [
    { type: 'announcement', id: 'welcome', title: '欢迎', content: '崇拜十点开始\n请把手机调成静音' },
    {
      type: 'lyrics',
      id: 'song',
      title: '脚前的灯',
      sections: SONG,
      currentSection: 0,
      style: { background: { type: 'video', path: media.waves } },
    },
    {
      type: 'bible',
      id: 'reading',
      title: '诗篇 23:1-6',
      versionId: 'cuv',
      versionName: '和合本',
      passages: [
        {
          bookName: '诗篇',
          bookAbbName: '诗',
          chapter: 23,
          reference: '诗篇 23:1-6',
          verses: PSALM.map((Scripture, index) => ({ Verse: index + 1, Scripture })),
        },
      ],
      style: {
        background: { type: 'image', path: media.dusk, glass: true, glassOpacity: 40, glassBlur: 12 },
      },
    },
    {
      type: 'video',
      id: 'film',
      title: '山上的清晨',
      filePath: media.film,
      playbackState: {
        isPlaying: false,
        currentTime: 0,
        duration: 0,
        volume: 1,
        playbackRate: 1,
        muted: true,
      },
      overlay: { enabled: true, content: '早安', position: 'bottom' },
    },
    {
      type: 'sermon',
      id: 'sermon',
      title: '在光中行走',
      manuscript: '# 在光中行走',
      projectionSlides: SERMON.map((page, index) => ({ ...page, id: `page-${index}` })),
      currentProjectionIndex: 0,
    },
    {
      type: 'ppt',
      id: 'deck',
      title: '圣餐礼文',
      filePath: '',
      pages: pages(media.pages.slice(0, 2)),
      currentPage: 0,
    },
    {
      type: 'pdf',
      id: 'leaflet',
      title: '周报',
      filePath: '',
      pages: pages(media.pages.slice(2, 4)),
      currentPage: 0,
    },
    {
      type: 'image',
      id: 'pictures',
      title: '短宣照片',
      pages: pages(media.pages.slice(4)).map(
        (page): ImagePage => ({ ...page, sourcePath: page.imageUrl, storageMode: 'external' }),
      ),
      currentPage: 0,
    },
  ]
}

export interface SampleMedia {
  readonly dusk: string
  /** a background that loops */
  readonly waves: string
  /** long enough to be watched while the service goes on */
  readonly film: string
  /** six pictures of different colours */
  readonly pages: readonly string[]
}

/**
 * The place decides the file: the first colour becomes page-1.png, the sixth page-6.png.
 */
const PAGE_COLOURS = ['#7a2e2e', '#2e7a3f', '#2e4a7a', '#7a6a2e', '#5a2e7a', '#2e7a78']

/**
 * Draws everything anew at each call and resolves when all nine files are there. The first failure
 * rejects at once, while the other ffmpeg runs may still be writing.
 */
export async function makeSampleMedia(folder: string): Promise<SampleMedia> {
  // A name that would break an address written without care.
  const at = (name: string) => join(folder, '图 #1 100%', name)
  // Makes missing parent folders too, and doesn't mind a folder that is there from an earlier
  // call.
  await mkdir(at(''), { recursive: true })
  const media = { dusk: at('dusk.jpg'), waves: at('waves.mp4'), film: at('film.mp4') }
  const pages = PAGE_COLOURS.map((_, index) => at(`page-${index + 1}.png`))
  // Both ends have the same x, so the colours run straight down, from the first at y 0 to the
  // third at y 1079.
  const dusk = 'x0=960:y0=0:x1=960:y1=1079:c0=#0a1128:c1=#2b3158:c2=#b9775c:n=3'
  // Without yuv420p the encoder could keep the full colour resolution of its source, which
  // browsers often can't play. The fast preset trades file size for time.
  const encode = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p']
  // Without -y, ffmpeg would not replace a file from an earlier call.
  const ffmpeg = (...args: string[]) => run('ffmpeg', ['-y', '-loglevel', 'error', ...args])
  // The film has 3 frames a second for 240 seconds, so its four minutes cost only 720 small
  // frames. The waves last 4 seconds.
  await Promise.all([
    ffmpeg('-f', 'lavfi', '-i', `gradients=s=1920x1080:${dusk}`, '-frames:v', '1', media.dusk),
    ffmpeg(
      '-f',
      'lavfi',
      '-i',
      'gradients=s=1280x720:c0=#0a1128:c1=#23506e:speed=0.02:d=4',
      ...encode,
      media.waves,
    ),
    ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=3:d=240', ...encode, media.film),
    ...PAGE_COLOURS.map((colour, index) =>
      ffmpeg('-f', 'lavfi', '-i', `color=${colour}:s=1600x900`, '-frames:v', '1', pages[index]),
    ),
  ])
  return { ...media, pages }
}

/** Written as the program itself saves a programme. */
export async function writeProgram(
  file: string,
  document: ProgramDocument,
  options: PackageOptions = {},
): Promise<string> {
  const log = console.log
  console.log = () => {}
  // The folder of the file itself: for /tmp/a/x.qz it is /tmp/a.
  setDataFolders({ userData: join(file, '..') })
  // Whoever writes a test has chosen its media.
  const media: string[] = []
  // Only walks through the document; the text it makes is dropped. The replacer sees values at
  // every depth, but only as long as it returns them. A text that merely begins with a slash
  // counts as a path too.
  JSON.stringify(document, (_key, value) => {
    if (typeof value === 'string' && isAbsolute(value)) media.push(value)
    return value
  })
  noteChosenFiles(media)
  try {
    await savePackage(document, file, options)
    return file
  } finally {
    // Happens also when the save throws, and the error still reaches the caller. The folders get
    // an empty object, not what was set before the call.
    setDataFolders({})
    console.log = log
  }
}
