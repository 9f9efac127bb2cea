import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { makeDeck, makeEndlessPdf, makePdf } from '../../main/programs/import/documents.fixture'
import type { SampleMedia } from '../../tests/support/sample-program'
import type { Dice } from './dice'
import { stranger } from './stranger'

/** What the program takes in beside programmes. */
const MEDIA_KINDS = ['deck', 'PDF', 'picture', 'film', 'moving background', 'font', 'manuscript'] as const
export type MediaKind = (typeof MEDIA_KINDS)[number]

/** The office suite and its like take much longer than everything else, so they come less often. */
export const KINDS_BY_FREQUENCY: readonly MediaKind[] = [
  ...MEDIA_KINDS,
  ...Array<MediaKind>(5).fill('picture'),
  ...Array<MediaKind>(3).fill('font'),
  ...Array<MediaKind>(2).fill('moving background'),
]

export interface HostileFile {
  readonly kind: MediaKind
  readonly path: string
  /** for whoever looks into a fault */
  readonly harm: string
}

/** One sound file of each kind. */
export type SoundMedia = Readonly<Record<MediaKind, string>>

const FONT = 'node_modules/pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf'

const MANUSCRIPT = `# 在光中行走

经文：约翰一书 1:5-10

> 神就是光，在他毫无黑暗。

## 一、光照亮脚前的一步

- 灯照亮脚前的一步
- 光指明前面的方向

| 清晨 | 夜晚 |
| --- | --- |
| 赞美 | 感恩 |
`

export async function makeSoundMedia(folder: string, media: SampleMedia): Promise<SoundMedia> {
  const at = (name: string) => join(folder, name)
  await Promise.all([
    makeDeck(at('deck.pptx'), 2),
    makePdf(at('leaflet.pdf'), { pageCount: 3 }),
    writeFile(at('sermon.md'), MANUSCRIPT),
  ])
  return {
    deck: at('deck.pptx'),
    PDF: at('leaflet.pdf'),
    picture: media.pages[0],
    film: media.film,
    'moving background': media.waves,
    font: FONT,
    manuscript: at('sermon.md'),
  }
}

const ENDINGS: Readonly<Record<MediaKind, readonly string[]>> = {
  deck: ['.pptx', '.ppt', '.odp'],
  PDF: ['.pdf', '.PDF'],
  picture: ['.png', '.jpg', '.gif', '.webp'],
  film: ['.mp4', '.mkv', '.avi'],
  'moving background': ['.mp4', '.webm', '.mov'],
  font: ['.ttf', '.otf', '.woff', '.woff2'],
  manuscript: ['.md'],
}

const NAMES = [
  '圣诞',
  '-i',
  'a b',
  '100% #1?',
  `it's "quoted", isn’t it`,
  '}*{display:none}',
  '<img src=x>',
  '$(reboot);`x`',
  'two\nlines',
  '\u202egnp',
  '.hidden',
  '长'.repeat(80),
]

/** Files that nobody's program writes, but that somebody's file may be. */
const MADE_UP: Readonly<Record<MediaKind, readonly (() => string | Buffer | Promise<Buffer>)[]>> = {
  deck: [
    () => `<html><body><img src="${stranger.address('deck.png')}"><script>alert(1)</script>`,
    () => `{\\rtf1 ${'{\\b '.repeat(20_000)}x`,
    () => 'a;b;c\n'.repeat(50_000),
  ],
  PDF: [
    () => pdfOf('/Type /Pages /Kids [2 0 R 2 0 R] /Count 1000000000'),
    () => pdfOf('/Type /Pages /Kids [3 0 R] /Count 1', '/Type /Page /Parent 2 0 R /MediaBox [0 0 9e9 9e9]'),
    () => pdfOf('/Type /Pages /Kids [3 0 R] /Count 1', '/Type /Page /Parent 2 0 R /MediaBox [0 0 0 0]'),
    () => pdfOf(`/Type /Pages /Kids [${'3 0 R '.repeat(40)}] /Count 40`),
    makeEndlessPdf,
  ],
  picture: [
    () => '<svg xmlns="http://www.w3.org/2000/svg"><script>document.body.remove()</script></svg>',
    () => hugePicture(),
    () => 'GIF89a\xff\xff\xff\xff',
  ],
  film: [
    () => '#EXTM3U\n#EXT-X-TARGETDURATION:9\n#EXTINF:9,\nfile:///etc/passwd\n#EXT-X-ENDLIST',
    () => 'ffconcat version 1.0\nfile /etc/passwd\n',
  ],
  'moving background': [() => 'RIFF\xff\xff\xff\x7fAVI LIST', () => '\x1aE\xdf\xa3'.repeat(9999)],
  font: [() => '<svg><font>', () => 'wOF2'.repeat(20_000)],
  manuscript: [
    () => '> '.repeat(20_000),
    () => '- '.repeat(20_000),
    () => '<div>'.repeat(20_000),
    () => `${'['.repeat(50_000)}x`,
    () => `${'*a_b'.repeat(30_000)}`,
    () => `|${'a|'.repeat(3000)}\n|${'-|'.repeat(3000)}\n${`|${'b|'.repeat(3000)}\n`.repeat(20)}`,
    () => '光'.repeat(1_000_000),
    () => 'x'.repeat(990_000),
    () => `> 诗篇 ${'1, '.repeat(15_000)}`,
    () => `![](data:image/svg+xml;base64,${Buffer.from(endlessDrawing()).toString('base64')})`,
    () => '# 题\n\n文\n\n'.repeat(3000),
    () => `|${'-'.repeat(290_000)}x|`,
    () => '<script></script x>'.repeat(15_000),
    () => `---\na: &a [x]\n${'b: [*a,*a]\n'.repeat(9)}---\n# x`,
    () => '<img src=x onerror="document.body.remove()"><style>*{display:none}</style>',
  ],
}

/** Each part holds the one before ten times: nobody has the memory for the last one. */
function endlessDrawing(): string {
  const parts = Array.from(
    { length: 9 },
    (_, level) => `<g id="p${level + 1}">${`<use href="#p${level}" x="1"/>`.repeat(10)}</g>`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg"><rect id="p0" width="9" height="9"/>${parts.join('')}</svg>`
}

function pdfOf(pages: string, page = '/Type /Page /Parent 2 0 R /MediaBox [0 0 40 30]'): string {
  return `%PDF-1.7
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << ${pages} >> endobj
3 0 obj << ${page} >> endobj
trailer << /Root 1 0 R >>
%%EOF`
}

/** A PNG file of a few bytes that says it is 100,000 pixels wide and high. */
function hugePicture(): Buffer {
  const size = Buffer.from('000186a0000186a0', 'hex')
  const header = Buffer.concat([Buffer.from('IHDR'), size, Buffer.from('0806000000', 'hex')])
  return Buffer.concat([Buffer.from('89504e470d0a1a0a0000000d', 'hex'), header, Buffer.alloc(200)])
}

/** Bytes as a bad cable, a full disk or a broken download leaves them. */
export function damage(whole: Buffer, dice: Dice): Buffer {
  const bytes = Buffer.from(whole)
  switch (dice.below(5)) {
    case 0:
      return bytes.subarray(0, dice.below(bytes.length))
    case 1:
      // What a disk that ran full leaves: the right length, and nothing in it from some place on.
      return bytes.fill(0, dice.below(bytes.length))
    case 2:
      return bytes.subarray(dice.below(bytes.length))
    default: {
      const start = dice.pick([0, Math.max(0, bytes.length - 3000), dice.below(bytes.length)])
      for (let count = 1 + dice.below(40); count > 0; count--) {
        bytes[Math.min(bytes.length - 1, start + dice.below(3000))] = dice.below(256)
      }
      return bytes
    }
  }
}

/** Writes a file of this kind that isn't what it says; now and then it is sound, and only its name is strange. */
export async function makeHostileMedia(
  kind: MediaKind,
  folder: string,
  sound: SoundMedia,
  dice: Dice,
): Promise<HostileFile> {
  const harm = dice.pick([
    'damaged',
    'damaged',
    'made up',
    'made up',
    'of another kind',
    'empty',
    'sound',
  ] as const)
  const content = async () => {
    if (harm === 'made up') return dice.pick(MADE_UP[kind])()
    if (harm === 'empty') return ''
    const original = await readFile(sound[harm === 'of another kind' ? dice.pick(MEDIA_KINDS) : kind])
    return harm === 'damaged' ? damage(original, dice) : original
  }
  await mkdir(folder, { recursive: true })
  const path = join(folder, dice.pick(NAMES) + dice.pick(ENDINGS[kind]))
  await writeFile(path, await content())
  return { kind, path, harm }
}
