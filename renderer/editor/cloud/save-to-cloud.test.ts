/*
 * Runs the cloud save against a platform kept in memory behind a stubbed fetch, and checks which
 * versions land there and which saves are refused. beforeEach opens the file 'service' at v1 in
 * the real cloud file store. From there a save passes through beginSave, which enters its id in
 * the lineage, then through the upload to answerTo, which changes the platform map. The programme
 * store isn't reset between tests, so a test that adds slides clears them itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CloudProgramPayload } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { notice } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { savesToEnd } from '../files/running-saves'
import { readWorkingCopy } from '../files/unsaved-work'
import { afterLastSave, beginSave, saveAsNewFile, saveNextVersion } from './save-to-cloud'

interface Version {
  readonly id: string
  readonly content: unknown
}

/** By file, the newest first. */
let platform: Map<string, Version[]>
/** Answers get lost on the way. */
let isBroken: boolean
/** It knows versions by their numbers alone. */
let isOld: boolean

beforeEach(() => {
  platform = new Map([['service', [{ id: 'v1', content: 'as it was' }]]])
  isBroken = false
  isOld = false
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
  vi.stubGlobal('authAPI', { getToken: async () => null })
  // The platform answers before the line breaks, so a save that fails with 'no-answer' has still
  // been written. Thrown any earlier, the error would mean a lost request instead of a lost
  // answer.
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const answer = answerTo(address.split('/files/')[1].split('/'), JSON.parse(String(body ?? '{}')))
    if (isBroken) throw new TypeError('Failed to fetch')
    return answer
  })
  useCloudFileStore.getState().setCurrentCloudFile({
    spaceId: 'team',
    fileId: 'service',
    fileName: '主日.qz',
    version: 1,
    versionId: 'v1',
    lineage: ['v1'],
    lock: null,
  })
})
afterEach(() => vi.unstubAllGlobals())

/**
 * What follows /files/ in the address is the file id and the route; without a route a new file is
 * reserved. Its name comes from the map's size: with only 'service' there the first is new1, the
 * next new2.
 */
function answerTo([fileId, route]: string[], asked: Version & { lineage: string[]; baseVersion?: number }) {
  if (!route) {
    platform.set(`new${platform.size}`, [])
    return Response.json({ fileId: `new${platform.size - 1}`, version: 1 })
  }
  const versions = platform.get(fileId) ?? []
  const [newest] = versions
  if (route === 'download') return Response.json({ version: versions.length, content: newest.content })
  // By ids, the newest version must be in the lineage that was sent; by numbers, baseVersion must
  // equal the count of versions. A reserved file has no newest one yet, so its first version goes
  // in unchecked.
  const isKnown = isOld ? asked.baseVersion === versions.length : asked.lineage.includes(newest?.id)
  if (newest && !isKnown) return Response.json({ error: '已有新版本', code: 'outdated' }, { status: 409 })
  versions.unshift({ id: asked.id, content: asked.content })
  return Response.json({
    version: versions.length,
    ...(!isOld && { lineage: versions.map(({ id }) => id) }),
  })
}

/**
 * Calling this is the press of the button: beginSave has already changed the open file's lineage
 * before anything is sent.
 */
const begin = (content: string, mode: 'update-current' | 'save-as-new' = 'update-current') => ({
  ...beginSave(mode),
  token: 'abc',
  programme: useProgramStore.getState().getProgram(),
  payload: { content } as unknown as CloudProgramPayload,
  comment: '',
})
/**
 * The default is evaluated on each call, so a plain save begins and sends at once. Passing an
 * earlier begin keeps the two moments apart.
 */
const save = (content: string, saving = begin(content)) => saveNextVersion(saving.file!, saving)
const contents = (fileId: string) => platform.get(fileId)?.map(({ content }) => content)

test('a save whose answer got lost is no newer version to whoever tries again', async () => {
  isBroken = true
  await expect(save('first')).rejects.toMatchObject({ code: 'no-answer' })
  await expect(save('second')).rejects.toMatchObject({ code: 'no-answer' })
  isBroken = false
  // The lineage is now third, second, first, v1. The answer names second as the version before,
  // which is nearer the front than v1, the last confirmed one, so nothing counts as restored.
  expect(await save('third')).toBe(false)
  expect(contents('service')).toEqual(['third', 'second', 'first', 'as it was'])
})

test('what a colleague has saved after a lost answer stays', async () => {
  isBroken = true
  await expect(save('mine')).rejects.toMatchObject({ code: 'no-answer' })
  isBroken = false
  platform.get('service')?.unshift({ id: 'hers', content: 'hers' })
  await expect(save('mine again')).rejects.toMatchObject({ code: 'outdated' })
  expect(contents('service')?.[0]).toBe('hers')
})

test('an older platform takes the next save after lost answers, and none over a colleague’s', async () => {
  isOld = true
  const { setCurrentCloudFile, updateCurrentCloudFile } = useCloudFileStore.getState()
  // Without a versionId, saveNextVersion keeps the content it sends until an answer comes, to
  // recognise it later as the newest version.
  updateCurrentCloudFile({ versionId: undefined, lineage: undefined })
  const { currentCloudFile: opened } = useCloudFileStore.getState()
  isBroken = true
  await expect(save('first')).rejects.toMatchObject({ code: 'no-answer' })
  isBroken = false
  // Words that haven't grown from it don't go over it either.
  const { currentCloudFile: file } = useCloudFileStore.getState()
  setCurrentCloudFile(opened)
  // The platform has 2 versions and this session knows of 1. The newest content is 'first', but
  // that save isn't in this session's lineage, so it isn't taken for its own.
  await expect(save('older')).rejects.toMatchObject({ code: 'outdated' })
  setCurrentCloudFile(file)
  // Refused at first too, but here the lineage names the first save, and the downloaded content
  // equals what that one sent. The save is repeated on version 2 and becomes version 3.
  await save('second')
  await save('third')
  expect(contents('service')).toEqual(['third', 'second', 'first', 'as it was'])

  isBroken = true
  await expect(save('fourth')).rejects.toMatchObject({ code: 'no-answer' })
  isBroken = false
  platform.get('service')?.unshift({ id: 'hers', content: 'hers' })
  // The fourth did arrive, but hers lies on top, and only the newest content is compared.
  await expect(save('fifth')).rejects.toMatchObject({ code: 'outdated' })
  expect(contents('service')?.[0]).toBe('hers')
})

test('a save that begins before the last one has ended goes on from it', async () => {
  // The second begin finds the first one's id in the lineage although nothing has been sent yet.
  const [one, two] = [begin('one'), begin('two')]
  await save('one', one)
  await save('two', two)
  expect(await save('three')).toBe(false)
  expect(contents('service')?.slice(0, 3)).toEqual(['three', 'two', 'one'])
})

test('older words that are brought back don’t go over one’s own newer ones', async () => {
  const { currentCloudFile: older, setCurrentCloudFile } = useCloudFileStore.getState()
  await save('newer')
  setCurrentCloudFile(older)
  await expect(save('older')).rejects.toMatchObject({ code: 'outdated' })
})

test('words go on from what a restored platform has, also when that was the wrong backup, and that is said', async () => {
  await save('lost')
  const setAside = [...platform.get('service')!]
  platform.get('service')?.shift()
  // The last known version is 'lost', but the answer names v1 as the one before. That lies further
  // back in the lineage, hence true.
  expect(await save('goes on')).toBe(true)
  expect(await save('and on')).toBe(false)
  expect(contents('service')).toEqual(['and on', 'goes on', 'as it was'])

  platform.set('service', setAside)
  // 'lost' is still recognised because noteVersion joins the old lineage with the platform's
  // shorter one instead of replacing it.
  expect(await save('back')).toBe(true)
  expect(await save('and on')).toBe(false)
  expect(contents('service')).toEqual(['and on', 'back', 'lost', 'as it was'])
})

test('whoever tries a new file again after a lost answer has made one, under its last name', async () => {
  const saveAsNew = (name: string) => saveAsNewFile('team', name, begin(name, 'save-as-new'))
  const line = vi.fn(() => isBroken)
  const { fetch } = globalThis
  // Only the upload of a version can lose its answer here; other requests set isBroken back to
  // false. PATCH is answered on the spot, as answerTo knows no renaming.
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    isBroken = address.endsWith('/versions') && line()
    return request.method === 'PATCH'
      ? Response.json({ file: { name: JSON.parse(String(request.body)).name } })
      : fetch(address, request)
  })
  line.mockReturnValueOnce(true)
  await expect(saveAsNew('copy.qz')).rejects.toMatchObject({ code: 'no-answer' })
  await saveAsNew('second try.qz')
  // The second try found the reserved file noted for the same programme and space, so it renamed
  // new1 and sent the first id as its lineage.
  expect([...platform.keys()]).toEqual(['service', 'new1'])
  expect(contents('new1')).toEqual(['second try.qz', 'copy.qz'])
  // The next one is meant.
  await saveAsNew('another.qz')
  expect(platform.size).toBe(3)
})

test.each([
  ['of the cloud', true, null],
  ['that was never saved', false, null],
  ['with a file on this computer', false, '/church/last sunday.qz'],
])('a programme %s goes on in its new file', async (_name, isInCloud, currentFilePath) => {
  if (!isInCloud) useCloudFileStore.getState().setCurrentCloudFile(null)
  useProgramStore.setState({ currentFilePath })
  await saveAsNewFile('own', 'mine.qz', begin('mine', 'save-as-new'))
  expect(useProgramStore.getState().currentFilePath).toBeNull()
  await save('next')
  expect(contents('new1')).toEqual(['next', 'mine'])
  expect(contents('service')).toEqual(['as it was'])
})

test.each([
  ['its own name', '/church/sunday.qz', { currentFilePath: null, isDirty: true }],
  ['another name', '/church/next sunday.qz', { currentFilePath: '/church/next sunday.qz', isDirty: false }],
])(
  'what is saved under %s on this computer during the upload isn’t lost sight of',
  async (_name, path, expected) => {
    useCloudFileStore.getState().setCurrentCloudFile(null)
    useProgramStore.setState({ currentFilePath: '/church/sunday.qz', isDirty: false })
    // The late slide comes after this, so the upload lacks it. Setting isDirty to false then plays
    // a save on this computer that has it.
    const saving = begin('mine', 'save-as-new')
    useProgramStore.getState().addSlide(notice('late'))
    useProgramStore.setState({ currentFilePath: path, isDirty: false })
    await saveAsNewFile('own', 'mine.qz', saving)
    expect(useProgramStore.getState()).toMatchObject(expected)
    expect(readWorkingCopy().isDirty).toBe(expected.isDirty)
    useProgramStore.getState().clearProgram()
  },
)

test('a save that ends after its programme has gone leaves the next one alone, and nothing to bring back', async () => {
  useProgramStore.getState().addSlide(notice('late'))
  const saving = begin('late')
  const copy = readWorkingCopy()
  const forgetSetAside = vi.fn(async () => {})
  vi.stubGlobal('workingCopy', { findSetAside: async () => copy, forgetSetAside })
  useProgramStore.getState().clearProgram()
  useCloudFileStore.getState().setCurrentCloudFile(null)
  // No open programme has this mark any more, so the save goes to the file it began with.
  await save('late', saving)
  expect(useCloudFileStore.getState().currentCloudFile).toBeNull()
  expect(contents('service')?.[0]).toBe('late')
  expect(forgetSetAside).toHaveBeenCalledWith(saving.mark)
})

test('who closes the window right after the click has saved', async () => {
  const steps: string[] = []
  // Not awaited, so only savesToEnd can hold 'closed' back until the save is through.
  afterLastSave(async () => {
    await new Promise(setImmediate)
    steps.push('saved')
  })
  await savesToEnd()
  steps.push('closed')
  expect(steps).toEqual(['saved', 'closed'])
})
