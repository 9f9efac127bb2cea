// CRC-32 as polynomials over bits, lowest power in the highest bit.
const POLYNOMIAL = 0xedb88320
const ONE = 0x80000000
const X_TO_THE_8TH = 0x00800000

/** The checksum of two runs of bytes in a row from their own checksums, so that each can be read by itself. */
export function combineCrc32(first: number, second: number, secondLength: number): number {
  let shift = ONE
  let power = X_TO_THE_8TH
  for (let length = secondLength; length > 0; length = Math.floor(length / 2)) {
    if (length % 2 === 1) shift = multiply(shift, power)
    power = multiply(power, power)
  }
  return (multiply(shift, first) ^ second) >>> 0
}

function multiply(a: number, b: number): number {
  let product = 0
  let shifted = b
  for (let bit = ONE; bit !== 0; bit >>>= 1) {
    if (a & bit) product ^= shifted
    shifted = shifted & 1 ? (shifted >>> 1) ^ POLYNOMIAL : shifted >>> 1
  }
  return product >>> 0
}
