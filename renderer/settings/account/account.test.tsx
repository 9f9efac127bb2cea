// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { closeEditor, show } from '../../ui/form.fixture'
import { AccountInfoSection } from './AccountInfoSection'

const PLATFORM = 'http://platform.test'
const NEW_AVATAR = 'http://storage.test/new.png'

/** What the platform and the storage were asked, as "method address". */
let asked: string[]
/**
 * The body of the last upload announcement, parsed from JSON.
 */
let announced: Record<string, unknown>
/**
 * Each test sets this to decide the replies by address.
 */
let answer: (address: string) => { status?: number; body?: unknown }

vi.mock('../../system/web-picture', () => ({ useWebPicture: (address?: string | null) => address ?? '' }))
vi.stubGlobal('church', { onEscape: () => {} })
vi.stubGlobal('environment', { platformApiUrl: PLATFORM })
// Stands in for the browser's decoder: only a file named "face" counts as a picture, whatever its
// bytes are.
vi.stubGlobal('createImageBitmap', async ({ name }: File) => {
  if (name !== 'face') throw new Error('The source image could not be decoded')
  return { close() {} }
})
vi.stubGlobal('authAPI', { getToken: async () => 'token' })
vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit = {}) => {
  // Requests to the platform are noted by path alone, those to the storage with their full
  // address.
  asked.push(`${method} ${address.replace(PLATFORM, '')}`)
  if (address.endsWith('/upload-url')) announced = JSON.parse(String(body))
  // A reply that names neither status nor body becomes a 200 with an empty object.
  const reply = answer(address)
  return new Response(JSON.stringify(reply.body ?? {}), { status: reply.status })
})

beforeEach(async () => {
  asked = []
  answer = () => ({})
  await show(<AccountInfoSection />)
})
afterEach(closeEditor)

const avatar = () => document.querySelector('img')?.getAttribute('src')

async function choose(type: string, size: number, name = 'face') {
  const file = new File([new Uint8Array(size)], name, { type })
  const chooser = document.querySelector<HTMLInputElement>('input[type=file]')!
  // A script can't put a plain array into a file input, so the property is replaced on the
  // element.
  Object.defineProperty(chooser, 'files', { configurable: true, value: [file] })
  // Forgets what was asked while the section mounted, so that the tests compare only the upload's
  // own requests.
  asked = []
  await act(async () => chooser.dispatchEvent(new Event('change', { bubbles: true })))
}

const aMoment = () => act(async () => new Promise((resolve) => setTimeout(resolve, 20)))
/**
 * Decoding, hashing and the requests finish some time after the event, so this looks again every
 * 20 ms, at most 1000 times. The final expect then fails with the text that is really there.
 */
async function isToldThat(text: string) {
  for (let moments = 0; moments < 1000 && !document.body.textContent?.includes(text); moments += 1)
    await aMoment()
  expect(document.body.textContent).toContain(text)
}

const ANNOUNCE = 'POST /api/user/avatar/upload-url'
const SEND = 'PUT http://storage.test/put'
const CHOOSE = 'PATCH /api/user/me'

/**
 * Only the announcement gets a place for the picture; all other requests get an empty object.
 */
const uploadAddress = (action: string) => (address: string) => ({
  body: address.endsWith('/upload-url')
    ? { action, signedUrl: 'http://storage.test/put', avatarUrl: NEW_AVATAR }
    : {},
})

// Exactly 2 MiB must pass, since only a larger file is refused. With "keep" the bytes aren't sent,
// yet the picture is still chosen.
test.each([
  ['is sent when the platform lacks it', 'upload', [ANNOUNCE, SEND, CHOOSE]],
  ['is only chosen when the platform has it', 'keep', [ANNOUNCE, CHOOSE]],
])('a picture of the largest size %s', async (_name, action, requests) => {
  answer = uploadAddress(action)
  await choose('image/png', 2 * 1024 * 1024)
  await isToldThat('Avatar updated')
  expect(asked).toEqual(requests)
  expect(announced).toEqual({
    checksum: '5647f05ec18958947d32874eeb788fa396a05d0bab7c1b71f112ceb7e9b31eee',
    ext: '.png',
    size: 2 * 1024 * 1024,
    mimeType: 'image/png',
  })
  expect(avatar()).toBe(NEW_AVATAR)
})

// The second file is one byte over the limit. The third has an allowed type but can't be decoded.
test.each([
  ['image/gif', 9, '仅支持 JPG/PNG/WebP 格式'],
  ['image/png', 2 * 1024 * 1024 + 1, '文件大小超过限制（最大 2MB）'],
  ['image/jpeg', 9, '仅支持 JPG/PNG/WebP 格式', 'letter.txt renamed to face.jpg'],
])(
  'a file of type %s with %i bytes is refused before anybody is asked',
  async (type, size, reason, name?) => {
    await choose(type, size, name)
    await isToldThat(reason)
    expect(asked).toEqual([])
  },
)

test('a picture that the storage refuses changes nothing', async () => {
  const usual = uploadAddress('upload')
  answer = (address) => (address.endsWith('/put') ? { status: 403 } : usual(address))
  await choose('image/webp', 9)
  await isToldThat('上传失败，请重试')
  // The refused PUT ends the upload before the new address is chosen.
  expect(asked).toEqual([ANNOUNCE, SEND])
  expect(avatar()).toBeUndefined()
})
