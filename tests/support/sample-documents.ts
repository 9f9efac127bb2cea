/*
 * Makes small slide decks and PDF files whose text is known, and gives back the path once the file
 * is written. The folder has to be there already, since writeFile makes none.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib'
import PptxGenJS from 'pptxgenjs'

/** A slide deck with one line on each slide. */
export async function writeDeck(folder: string, name: string, lines: readonly string[]): Promise<string> {
  const deck = new PptxGenJS()
  for (const line of lines) deck.addSlide().addText(line, { x: 1, y: 2, w: 8, h: 1, fontSize: 40 })
  const file = join(folder, `${name}.pptx`)
  await writeFile(file, (await deck.write({ outputType: 'nodebuffer' })) as Buffer)
  return file
}

/** A PDF file with one line on each page. */
export async function writeLeaflet(folder: string, name: string, lines: readonly string[]): Promise<string> {
  const leaflet = await PDFDocument.create()
  // This built-in font knows Latin letters only: a line in Chinese would make drawText throw.
  const font = await leaflet.embedFont(StandardFonts.Helvetica)
  for (const line of lines) leaflet.addPage([842, 595]).drawText(line, { x: 80, y: 300, size: 40, font })
  const file = join(folder, `${name}.pdf`)
  await writeFile(file, await leaflet.save())
  return file
}
