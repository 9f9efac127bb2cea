import { crc32, deflateSync } from 'node:zlib'

const uint32 = (...numbers: readonly number[]) => {
  const bytes = Buffer.alloc(4 * numbers.length)
  for (const [index, number] of numbers.entries()) bytes.writeUInt32BE(number, 4 * index)
  return bytes
}

function part(name: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(name), data])
  return Buffer.concat([uint32(data.length), content, uint32(crc32(content))])
}

/** A black picture of any size in a file of some KB: each pixel takes a bit, and all are the same. */
export function makeLargePicture(width: number, height: number): Buffer {
  const kind = Buffer.from([1, 0, 0, 0, 0])
  const rows = deflateSync(Buffer.alloc(height * (1 + Math.ceil(width / 8))), { level: 9 })
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    part('IHDR', Buffer.concat([uint32(width, height), kind])),
    part('IDAT', rows),
    part('IEND', Buffer.alloc(0)),
  ])
}
