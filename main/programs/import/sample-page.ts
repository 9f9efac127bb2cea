/*
 * Draws a striped JPEG and writes a one-page PDF around it by hand. The six objects refer to each
 * other by number, and an object's number is its place in the list plus one, so reordering them
 * breaks the references.
 */
import { createCanvas } from '@napi-rs/canvas'

/**
 * A PDF page with a picture and a line of text. Drawn once by a thread that has time, it saves the first real page
 * most of its time: everything is loaded and compiled by then.
 */
export function makeSamplePage(): Buffer {
  const canvas = createCanvas(640, 360)
  const context = canvas.getContext('2d')
  // Stripes of 10 fill the width of 640; the last, 63 * 6 = 378 high, is cut off at 360.
  for (let stripe = 0; stripe < 64; stripe++) {
    context.fillStyle = `hsl(${stripe * 29}, 70%, 50%)`
    context.fillRect(stripe * 10, 0, 10, stripe * 6)
  }
  const picture = canvas.toBuffer('image/jpeg', 85)
  // Plain ASCII, so its string length is also the byte count that /Length needs.
  const drawing = 'q 640 0 0 360 0 0 cm /P Do Q BT /F 20 Tf 20 20 Td (Selvane) Tj ET'
  const objects: [string, (Buffer | string)?][] = [
    ['/Type /Catalog /Pages 2 0 R'],
    ['/Type /Pages /Kids [3 0 R] /Count 1'],
    [
      '/Type /Page /Parent 2 0 R /MediaBox [0 0 640 360] /Contents 4 0 R ' +
        '/Resources << /XObject << /P 5 0 R >> /Font << /F 6 0 R >> >>',
    ],
    [`/Length ${drawing.length}`, drawing],
    [
      '/Type /XObject /Subtype /Image /Width 640 /Height 360 /ColorSpace /DeviceRGB /BitsPerComponent 8 ' +
        `/Filter /DCTDecode /Length ${picture.length}`,
      picture,
    ],
    ['/Type /Font /Subtype /Type1 /BaseFont /Helvetica'],
  ]
  const parts: Buffer[] = [Buffer.from('%PDF-1.4\n')]
  const places: string[] = []
  const position = () => parts.reduce((sum, part) => sum + part.length, 0)
  for (const [index, [entries, stream]] of objects.entries()) {
    // Measured before the object is pushed: the first one starts at 9, right after the header
    // line.
    places.push(`${String(position()).padStart(10, '0')} 00000 n \n`)
    parts.push(Buffer.from(`${index + 1} 0 obj\n<< ${entries} >>\n`))
    if (stream) parts.push(Buffer.from('stream\n'), Buffer.from(stream), Buffer.from('\nendstream\n'))
    parts.push(Buffer.from('endobj\n'))
  }
  const table = position()
  // Six objects and the free entry 0 make 7.
  const count = objects.length + 1
  parts.push(Buffer.from(`xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}`))
  parts.push(Buffer.from(`trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`))
  return Buffer.concat(parts)
}
