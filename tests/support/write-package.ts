import { open } from 'node:fs/promises'
import { ZipWriter } from '../../main/programs/zip/zip-writer'

/** A programme file as no program of ours would write it: neither names nor contents are checked. */
export async function writePackage(path: string, entries: Readonly<Record<string, string>>): Promise<void> {
  const file = await open(path, 'w')
  try {
    const archive = new ZipWriter(file)
    for (const [name, content] of Object.entries(entries)) await archive.addData(name, Buffer.from(content))
    await archive.finish()
  } finally {
    await file.close()
  }
}
