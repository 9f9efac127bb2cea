const MAX_NAME_BYTES = 180
const REFUSED_BY_WINDOWS = /[<>:"|?*\p{Cc}\p{Cs}]/gu
const WINDOWS_DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i

/**
 * A file name that every system takes, as close to the given one as can be. Names and ids come from other people's
 * files, so nothing in them may lead out of the folder either.
 */
export function toPortableName(name = ''): string {
  const lastPart = name.split(/[\\/]/).at(-1) ?? ''
  const plain = lastPart.replace(REFUSED_BY_WINDOWS, '_').replace(/[. ]+$/, '')
  const named = !plain || WINDOWS_DEVICE.test(plain) ? `_${plain}` : plain
  const [stem, extension] = splitExtension(named)
  return shorten(stem, MAX_NAME_BYTES - Buffer.byteLength(extension)) + extension
}

/** Hands out each entry name once, also for systems that don't tell letter case or ways of writing an accent apart. */
export class EntryNames {
  private readonly taken = new Set<string>()

  claim(wanted: string): string {
    const [stem, extension] = splitExtension(wanted)
    let name = wanted
    for (let count = 2; this.taken.has(comparable(name)); count++) name = `${stem}-${count}${extension}`
    this.taken.add(comparable(name))
    return name
  }
}

const comparable = (name: string) => name.normalize('NFC').toLowerCase()

function splitExtension(name: string): [stem: string, extension: string] {
  const extension = /[^/](\.[^./ ]{1,12})$/.exec(name)?.[1] ?? ''
  return [name.slice(0, name.length - extension.length), extension]
}

function shorten(text: string, maxBytes: number): string {
  if (Buffer.byteLength(text) <= maxBytes) return text
  let short = ''
  for (const character of text) {
    if (Buffer.byteLength(short + character) > maxBytes) break
    short += character
  }
  return short
}
