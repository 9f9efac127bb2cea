import { expect, test } from 'vitest'
import { held, openProgram, song } from '../../program/samples'
import { startFromTemplate } from './new-program'

test('a running order laid out for a newcomer is not saved over the file that was open', () => {
  openProgram({ program: [song('a', ['1'])], currentFilePath: '/church/easter.qz' })
  startFromTemplate([{ type: 'lyrics', title: '诗歌' }])
  expect(held()).toMatchObject({ program: [{ title: '诗歌' }], currentFilePath: null, isDirty: true })
})
