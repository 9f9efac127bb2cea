// Real documents for the tests and measurements of the imports.
import { writeFile } from 'node:fs/promises'
import { PDFDocument, PDFName, type PDFRef, rgb } from '@cantoo/pdf-lib'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import PptxGenJS from 'pptxgenjs'

const RED = 'C00000'

/** Slides with a red bar on the left, Chinese text, and a picture, a table or a longer text in turn. */
export async function makeDeck(file: string, slideCount: number): Promise<void> {
  // Its type declarations describe the bundle for browsers, where the class is the module itself.
  const Deck = ((PptxGenJS as unknown as { default?: typeof PptxGenJS }).default ??
    PptxGenJS) as typeof PptxGenJS
  const deck = new Deck()
  deck.layout = 'LAYOUT_WIDE'
  for (let number = 1; number <= slideCount; number++) {
    const slide = deck.addSlide()
    slide.addShape('rect', { x: 0, y: 0, w: 0.5, h: 7.5, fill: { color: RED } })
    slide.addText(`第 ${number} 页 奇异恩典 Amazing Grace`, {
      x: 1,
      y: 0.3,
      w: 11,
      h: 1,
      fontSize: 36,
      color: RED,
    })
    const place = { x: 1, y: 1.7, w: 10 }
    if (number % 3 === 1) {
      const data = `data:image/jpeg;base64,${makePicture(number).toString('base64')}`
      slide.addImage({ data, ...place, h: 5 })
    } else if (number % 3 === 2) {
      const rows = [
        ['时间', '事项'],
        ['9:00', '敬拜'],
        ['10:00', '证道'],
        ['11:00', '圣餐'],
      ]
      const options = { fontSize: 20, border: { pt: 1, color: '333333' }, fill: { color: 'E8F0FF' } }
      slide.addTable(
        rows.map((row) => row.map((text) => ({ text, options }))),
        place,
      )
    } else {
      const text = '耶和华是我的牧者，我必不致缺乏。他使我躺卧在青草地上，领我在可安歇的水边。'.repeat(4)
      slide.addText(text, { ...place, h: 5, fontSize: 24, color: '1F3864' })
    }
  }
  await writeFile(file, (await deck.write({ outputType: 'nodebuffer' })) as Buffer)
}

interface PdfOptions {
  readonly pageCount?: number
  readonly passwords?: { readonly userPassword?: string; readonly ownerPassword: string }
  /** Each page is one picture, as scanners make them. */
  readonly scanned?: boolean
}

/** Pages of 400 × 300 points: a red square in the top left corner of each, or a picture over the whole page. */
export async function makePdf(
  file: string,
  { pageCount = 3, passwords, scanned }: PdfOptions = {},
): Promise<void> {
  const pdf = await PDFDocument.create()
  for (let number = 1; number <= pageCount; number++) {
    const page = pdf.addPage([400, 300])
    if (scanned) {
      page.drawImage(await pdf.embedJpg(makePicture(number)), { x: 0, y: 0, width: 400, height: 300 })
    } else {
      page.drawRectangle({ x: 0, y: 200, width: 100, height: 100, color: rgb(1, 0, 0) })
      page.drawText(`Page ${number}`, { x: 120, y: 100, size: 40 })
    }
  }
  if (passwords) pdf.encrypt(passwords)
  await writeFile(file, await pdf.save({ useObjectStreams: !passwords }))
}

/** One red page of so many parts that the PDF library draws on it for long, and other programs for a moment. */
export async function makeSlowPdf(file: string, parts = 400_000): Promise<void> {
  const pdf = await PDFDocument.create()
  const page = pdf.addPage([400, 300])
  const content = pdf.context.flateStream(
    `1 0 0 rg\n${'0 0 400 300 re f\n'.repeat(3)}${'0 0 1 1 re f\n'.repeat(parts)}`,
  )
  page.node.set(PDFName.of('Contents'), pdf.context.register(content))
  await writeFile(file, await pdf.save())
}

/** A page of masks within masks: each takes the library another picture of the whole page, and nothing is ever drawn. */
export async function makeEndlessPdf(): Promise<Buffer> {
  const pdf = await PDFDocument.create()
  const { context } = pdf
  const page = pdf.addPage([4000, 4000])
  let inner: PDFRef | undefined
  for (let level = 0; level < 60; level++) {
    const mask = inner && { Type: 'Mask', S: 'Luminosity', G: inner }
    const form = context.flateStream(`${inner ? '/G gs ' : ''}0 0 4000 4000 re f ${inner ? '/X Do' : ''}`, {
      ...{ Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 4000, 4000] },
      Group: { S: 'Transparency', CS: 'DeviceRGB' },
      ...(mask && { Resources: { ExtGState: { G: { SMask: mask } }, XObject: { X: inner } } }),
    })
    inner = context.register(form)
  }
  page.node.set(PDFName.of('Resources'), context.obj({ XObject: { X: inner } }))
  page.node.set(PDFName.of('Contents'), context.register(context.flateStream('/X Do')))
  return Buffer.from(await pdf.save())
}

/** Differs for each number; its top left corner is plain red. */
function makePicture(number: number, width = 1280, height = 720): Buffer {
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  const sky = context.createLinearGradient(0, 0, width, height)
  sky.addColorStop(0, `hsl(${(number * 37) % 360}, 70%, 50%)`)
  sky.addColorStop(1, `hsl(${(number * 91) % 360}, 60%, 30%)`)
  context.fillStyle = sky
  context.fillRect(0, 0, width, height)
  for (let dot = 0; dot < 400; dot++) {
    context.fillStyle = `hsla(${(dot * 53 + number) % 360}, 80%, 60%, 0.3)`
    context.beginPath()
    context.arc((dot * 7919 + number * 31) % width, (dot * 104_729) % height, 5 + (dot % 60), 0, 7)
    context.fill()
  }
  context.fillStyle = '#ff0000'
  context.fillRect(0, 0, width / 4, height / 4)
  return canvas.toBuffer('image/jpeg', 85)
}

/** The size of a picture and its colour at places given as fractions of it. */
export async function lookAt(file: string | Buffer, ...places: readonly (readonly [x: number, y: number])[]) {
  const picture = await loadImage(file)
  const context = createCanvas(picture.width, picture.height).getContext('2d')
  context.drawImage(picture, 0, 0)
  const colours = places.map(([x, y]) => {
    const { data } = context.getImageData(Math.floor(x * picture.width), Math.floor(y * picture.height), 1, 1)
    return `${nearest(data[0])},${nearest(data[1])},${nearest(data[2])}/${data[3]}`
  })
  return { width: picture.width, height: picture.height, colours }
}

/** JPEG and colour profiles move plain colours by a little. */
const nearest = (value: number) => Math.round(value / 64) * 64 - Number(value > 223)
