/*
 * Checks when a save must leave the old file beside the new one, and when it must not. The tests
 * write, open and save packages in a test folder, then compare the notices and the copies named
 * 原文件. A colleague is played by writing to the path without the writer, so that the version noted
 * for it no longer fits. Resetting the modules plays a new run of the app: what they remembered is
 * gone, and only the lists in the data folder are left.
 */
import { writeFileSync } from 'node:fs'
import { copyFile, readdir, readFile, writeFile } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import type { FileProgress, Slide, WorkingCopy } from '../../bridge/records'
import { writePackage } from '../../tests/support/write-package'
import { keepOldFile, noteOrigin } from './old-files'
import { loadPackage } from './package-reader'
import { savePackage } from './package-writer'
import { announcement, programmeOf, setUpTestFolder } from './programme.fixture'

// Vitest moves this call above the imports, and resetting the modules doesn't undo it, so freshly
// imported ones get the same app object.
vi.mock('../../shell', () => ({ app: { isPackaged: true, getVersion: () => '1.2.3' } }))

const { at } = setUpTestFolder()
const news = announcement('news')

/**
 * Answers the messages of stage 'error'. A save can succeed and still have some, so an empty list
 * means that it had nothing to tell.
 */
async function save(path: string, program: readonly Slide[], mark?: string): Promise<string[]> {
  const notices: string[] = []
  const tell = ({ stage, message }: FileProgress) => stage === 'error' && notices.push(message)
  await savePackage(programmeOf(program), path, { mark }, tell)
  return notices
}

const picture = '一张旧照片'
/**
 * Latin-1 gives each byte one letter, so the rest of the file comes back unchanged. E6 97 A7 is 旧
 * in UTF-8; three other bytes take its place, which keeps all sizes and offsets while the picture
 * no longer fits its checksum.
 */
const spoil = (file: Buffer) => Buffer.from(file.toString('latin1').replace(/\xe6\x97\xa7/, 'xxx'), 'latin1')

test.each([
  ['a title that is a record', { program: [{ ...news, title: { zh: '报告' } }] }],
  [
    'an address of the web',
    {
      program: [news, { ...news, style: { background: { type: 'image', path: 'http://x.example/a.png' } } }],
    },
  ],
  ['what a later version has added', { program: [news], songbook: ['奇异恩典'] }],
  ['a picture that was damaged', { program: [news] }, spoil],
])('a file that was opened without %s stays beside the first save, once', async (name, manifest, spoil?) => {
  const path = at(`${name}.qz`)
  await writePackage(path, { 'manifest.json': JSON.stringify(manifest), 'assets/a.png': picture })
  if (spoil) await writeFile(path, spoil(await readFile(path)))
  const old = await readFile(path)
  const { program } = await loadPackage(path)

  expect(await save(path, program)).toEqual([expect.stringContaining(`保留在旁边：${name} (原文件).qz`)])
  expect(await readFile(at(`${name} (原文件).qz`))).toEqual(old)
  // The first save has taken the file off the list and noted its new version, so neither reason
  // for a copy is left.
  expect(await save(path, program)).toEqual([])
  await loadPackage(path)
  expect(await save(path, program)).toEqual([])
  // The file itself and its single copy: opening what was saved here must not put it on the list
  // again.
  expect((await readdir(at())).filter((file) => file.startsWith(name))).toHaveLength(2)
})

test('after a crash, too, the old file stays', async () => {
  const path = at('crash.qz')
  await writePackage(path, { 'manifest.json': JSON.stringify({ program: [news], songbook: [] }) })
  await loadPackage(path)
  // Drops the list held in memory, so the next run can know of the skipped songbook only from
  // opened-in-part.json. The fresh own-folders module needs its folders set before the writer
  // looks there.
  vi.resetModules()
  const { setDataFolders } = await import('../own-folders')
  setDataFolders({ userData: at('user-data'), resources: at('resources') })
  const nextRun = await import('./package-writer')
  await nextRun.savePackage(programmeOf([news]), path)
  expect(await readdir(at())).toContain('crash (原文件).qz')
})

test('a sermon that names a picture of the web in its manuscript leaves no old files behind', async () => {
  const imagePath = 'https://x.example/lamp.png'
  // The slide shows the very address that the manuscript names. Unlike the background above, it
  // must not count as something lost at opening.
  const pages = [{ id: 'p', projectionType: 'image', imagePath }]
  const sermon = {
    id: 's',
    type: 'sermon',
    title: '光',
    manuscript: `![](${imagePath})`,
    projectionSlides: pages,
  }
  await writePackage(at('sermon.qz'), { 'manifest.json': JSON.stringify({ program: [sermon] }) })
  const { program } = await loadPackage(at('sermon.qz'))
  expect(await save(at('sermon.qz'), program)).toEqual([])
})

test('what the next opening would refuse or skip is known before it is saved', async () => {
  const path = at('checked.qz')
  await save(path, [news])
  const old = await readFile(path)
  const incomplete = { id: 'song', type: 'lyrics', title: '诗歌' } as unknown as Slide
  // Refused before anything is written, so the file keeps its bytes.
  await expect(save(path, [incomplete])).rejects.toThrow('第 1 项“诗歌”的歌词不完整')
  expect(await readFile(path)).toEqual(old)

  const odd = { ...news, content: { zh: '报告' } } as unknown as Slide
  // This one is saved all the same, with a warning that the item won't be recognised later.
  expect(await save(path, [odd])).toEqual([expect.stringMatching(/重新打开时将无法识别.*第 1 项“news”/)])
})

test('what another computer has saved into the file meanwhile stays beside it', async () => {
  const path = at('shared.qz')
  await save(path, [news])
  const { program } = await loadPackage(path)
  // Saved under another path and copied over by hand, because a save to the shared path would note
  // their version as ours.
  const theirs = at('theirs.qz')
  await save(theirs, [announcement('written by a colleague')])
  await writeFile(path, await readFile(theirs))

  expect(await save(path, program)).toEqual([expect.stringMatching(/别人也保存过.*shared \(原文件\)\.qz/)])
  expect(await readFile(at('shared (原文件).qz'))).toEqual(await readFile(theirs))
  expect(await save(path, program)).toEqual([])
})

test('a save that fails when their file has been kept, and is tried again, keeps it once', async () => {
  const path = at('twice.qz')
  await save(path, [news])
  await writeFile(path, 'by a colleague')
  // Plays the save that stops right after keeping the copy. It has noted the colleague's version,
  // so the second try sees no change.
  expect(await keepOldFile(path)).toBeDefined()
  expect(await save(path, [news])).toEqual([])
  expect((await readdir(at())).filter((name) => name.startsWith('twice ('))).toHaveLength(1)
})

test('so it does when they save while we do', async () => {
  const path = at('at once.qz')
  await save(path, [news])
  const notices: string[] = []
  await savePackage(programmeOf([news]), path, {}, ({ stage, message }) => {
    // Written synchronously, so their file is in place before the save goes on. The check for
    // changes has to come after this stage is announced.
    if (stage === 'writing') writeFileSync(path, 'by a colleague')
    if (stage === 'error') notices.push(message)
  })
  expect(await readFile(at('at once (原文件).qz'), 'utf8')).toBe('by a colleague')
  expect(notices).toEqual([expect.stringContaining('at once (原文件).qz')])
})

test('so it does when unsaved work of an earlier run goes into the file', async () => {
  const path = at('later.qz')
  await save(path, [news])
  vi.resetModules()
  const { setDataFolders } = await import('../own-folders')
  setDataFolders({ userData: at('user-data'), resources: at('resources') })
  // Neither run has read or written this version. The new one finds the difference through
  // file-versions.json, without opening the file first.
  await writeFile(path, 'by a colleague')
  const nextRun = await import('./package-writer')
  await nextRun.savePackage(programmeOf([news]), path)
  expect(await readFile(at('later (原文件).qz'), 'utf8')).toBe('by a colleague')
})

test('so it does when unsaved work comes back after its file was opened anew, and saved there', async () => {
  const path = at('again.qz')
  await save(path, [news])
  // Opening notes the file's version, and noteOrigin then ties that version to the mark, unless
  // the mark already has one for this path.
  const opens = async (mark: string) => {
    await loadPackage(path)
    await noteOrigin({ mark, filePath: path } as WorkingCopy)
  }
  await opens('set aside')
  await opens('opened anew')
  expect(await save(path, [announcement('saved since')], 'opened anew')).toEqual([])
  // The editor tells of it again when it is back.
  await noteOrigin({ mark: 'set aside', filePath: path } as WorkingCopy)
  // The mark 'set aside' still has the version from before the other save, since noting its origin
  // again changes nothing. With the file's latest version instead, the words saved since would be
  // overwritten without a copy.
  expect(await save(path, [news], 'set aside')).toEqual([expect.stringContaining('again (原文件).qz')])
  expect((await loadPackage(at('again (原文件).qz'))).program[0].title).toBe('saved since')
  expect(await save(path, [news], 'set aside')).toEqual([])
})

test('of a colleague who saves in turn with us the newest words stay in one copy, which is told once', async () => {
  const path = at('together.qz')
  await save(path, [news], 'ours')
  // Saves under a name of its own, puts that over the shared file, then answers what our next save
  // tells. The ending keeps these files out of the copies counted below.
  const colleague = async (title: string, mark: string) => {
    await save(at(`${title}.colleague`), [announcement(title)], mark)
    await copyFile(at(`${title}.colleague`), path)
    return save(path, [news], 'ours')
  }
  const copies = async () => {
    const names = (await readdir(at())).filter((name) => name.startsWith('together (')).sort()
    return Promise.all(names.map(async (name) => (await loadPackage(at(name))).program[0].title))
  }
  expect(await colleague('first words', 'theirs')).toEqual([expect.stringContaining('together (原文件).qz')])
  // Same mark and a later time of writing: the kept copy is outgrown and replaced, which isn't
  // told again.
  expect(await colleague('and more', 'theirs')).toEqual([])
  expect(await copies()).toEqual(['and more'])
  // Opened anew, the file has lost them.
  expect(await colleague('begun again', 'theirs, anew')).toEqual([expect.stringContaining('(原文件 2)')])
  // So has a backup that somebody puts back.
  await copyFile(at('first words.colleague'), path)
  // The backup has the mark of the first copy but is older than it, and the second copy has
  // another mark. Neither may be replaced, so number 3 is taken.
  expect(await save(path, [news], 'ours')).toEqual([expect.stringContaining('(原文件 3)')])
  // In sorted order, because a space comes before a closing bracket: 原文件 2, 原文件 3, then the one
  // without a number.
  expect(await copies()).toEqual(['begun again', 'first words', 'and more'])
})
