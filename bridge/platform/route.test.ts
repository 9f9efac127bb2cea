import { expect, test } from 'vitest'
import { codeOf } from './failures'
import { files } from './files'
import { pathOfRoute } from './route'
import { schedule } from './schedule'

test('a place becomes an address, whatever its ids hold', () => {
  const event = { spaceId: 'a/b', eventId: 'x@2026-03-15' }
  expect(pathOfRoute(schedule.delete, event)).toBe('/api/spaces/a%2Fb/events/x%402026-03-15')
  const file = { spaceId: 's', fileId: 'f' }
  expect(pathOfRoute(files.download, file)).toBe('/api/spaces/s/files/f/download')
  expect(pathOfRoute(files.download, { ...file, version: 2 })).toBe(
    '/api/spaces/s/files/f/download?version=2',
  )
  for (const fileId of ['..', '.', '']) expect(() => pathOfRoute(files.delete, { ...file, fileId })).toThrow()
})

test.each([
  ['the platform’s own word', 403, { code: 'locked' }, 'locked'],
  ['the word of somebody on the way', 403, { code: 'ACCESS_DENIED' }, 'no-right'],
  ['a web page', 502, '<h1>Bad gateway</h1>', 'failed'],
  ['nothing at all', 401, null, 'signed-out'],
])('a refusal is judged by %s', (_name, status, body, code) => {
  expect(codeOf(status, body)).toBe(code)
})
