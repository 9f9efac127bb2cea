/*
 * Checks the words that people get to see about uploads: explained errors with the action on
 * offer, names of states with their cancel buttons, and the rows and debug text made from a task
 * of the queue. Expectations are in Chinese until the last test switches i18n to English. That
 * switch isn't undone, so a test that expects Chinese labels has to stand before it.
 */
import { expect, test } from 'vitest'
import { type Said, say } from '../../../../bridge/say'
import i18n from '../../../texts'
import { buildUserFacingUploadErrorText, getUploadErrorAction } from './error-texts'
import { buildUploadDebugText, progressToLocalUploadRecord, taskToLocalUploadRecord } from './local-upload'
import { getUploadCancelActionLabel, getUploadStatusDescription, getUploadStatusLabel } from './status-texts'

// The cases differ in which parts the text gets: the original error is repeated at the end where a
// friendly sentence took its place, and advice is left out where the platform's own text already
// holds it.
test.each([
  [
    'an ended sign-in',
    { text: '请先登录', code: 'signed-out' },
    '当前登录状态已失效。\n建议操作：请重新登录后再试。\n原始错误：请先登录',
    'reauth',
  ],
  [
    // What an id holds is nobody's sign-in.
    'a text with figures',
    { text: 'storagePath=s/401/f403' },
    'storagePath=s/401/f403\n建议操作：请稍后重试；若持续失败，请复制原始错误信息继续排查。',
    undefined,
  ],
  [
    'a platform that says all of it',
    { text: '请另存为新的云端文件，以免覆盖对方的修改。', code: 'outdated' },
    '请另存为新的云端文件，以免覆盖对方的修改。',
    undefined,
  ],
  [
    'a file that somebody else has taken over',
    { text: 'Ana 正在编辑此文件', code: 'locked' },
    'Ana 正在编辑此文件\n建议操作：请另存为新的云端文件，你的修改就不会丢失。',
    undefined,
  ],
  [
    'a version that is there already',
    { text: 'duplicate key value', code: 'recorded-twice' },
    '云端版本记录可能已经创建成功。\n建议操作：请先刷新文件列表，确认云端版本是否已经生成。\n原始错误：duplicate key value',
    'refresh-list',
  ],
] as const)('explains %s', (_name, problem, text, action) => {
  // With false, the line about the task staying in the local queue is missing; the next test
  // leaves the argument out and gets that line.
  expect(buildUserFacingUploadErrorText(problem, false)).toBe(text)
  expect(getUploadErrorAction(problem)).toBe(action)
})

test('an error that nobody knows is shown once, with what can be done', () => {
  expect(buildUserFacingUploadErrorText({})).toBe(
    '上传失败\n建议操作：请稍后重试；若持续失败，请复制原始错误信息继续排查。\n任务已保留在本地上传队列中。',
  )
})

// 'preparing' is a state that the texts don't know: its label falls to the failed one, but its
// button to the plain cancel, just as with undefined.
test.each([
  ['done', '确认中', '确认中'],
  ['error', '失败', '删除任务'],
  ['uploading', '上传中', '取消上传'],
  ['preparing', '失败', '取消'],
  [undefined, '失败', '取消'],
])('the state "%s" is called %s', (status, label, cancel) => {
  expect(getUploadStatusLabel(status)).toBe(label)
  expect(getUploadCancelActionLabel(status)).toBe(cancel)
})

const task = {
  taskId: 't1',
  uploadId: 't1',
  spaceId: 's1',
  fileId: 'f1',
  fileName: 'film.mp4',
  fileType: 'video',
  version: 1,
  storagePath: 'p',
  size: 100,
  uploadedBytes: 40,
  progress: 40,
  status: 'error',
  retryCount: 2,
  createdAt: 0,
  updatedAt: 0,
  debug: ['upload=ok', 'error=HTTP 403', 'storagePath=p'],
} as const

test('an upload becomes a row, and its lines are sorted for whoever helps', async () => {
  expect(getUploadStatusDescription({ status: 'retrying', retryCount: 2 })).toBe('上传中断，准备第 3 次重试')
  await i18n.changeLanguage('en')
  expect(buildUserFacingUploadErrorText({ text: 'Ana is editing this file', code: 'locked' }, false)).toBe(
    'Ana is editing this file\nWhat to do: Save it as a new cloud file, and your changes won’t be lost.',
  )
  const row = taskToLocalUploadRecord({ ...task, errorMessage: 'HTTP 401', errorCode: 'signed-out' })
  expect(row).toMatchObject({ id: 'f1', uploadState: 'failed', updated_at: '1970-01-01T00:00:00.000Z' })
  // The first four lines are skipped. The three debug lines of `task` come out by kind and not in
  // the order they went in: 'upload=ok' was first and ends last.
  expect(buildUploadDebugText(row, i18n.getFixedT('en', 'common')).split('\n').slice(4)).toEqual([
    'friendlyErrorMessage=Your sign-in has ended.',
    'errorMessage=HTTP 401',
    '[Error Context]',
    'error=HTTP 403',
    '[Cloud Storage]',
    'storagePath=p',
    '[Other Info]',
    'upload=ok',
  ])
  const bytes = { transferredBytes: 41, totalBytes: 101 }
  // Later spreads win: the 41 and 101 bytes are laid over the task, so the row shows 41 and not
  // the 40 it started from.
  const progress = (told: Said) => progressToLocalUploadRecord({ ...task, ...told, ...bytes })
  expect(progress(say('upload-begins'))).toMatchObject({ errorMessage: '准备上传', uploadedBytes: 41 })
  expect(progress(say('uploading')).errorMessage).toBeUndefined()
  const failure = say('upload-tried-again', { reason: say('line-broken'), seconds: 3 })
  // With `errorSaid` set, the row's text comes out in English, the reason inside it included.
  const waiting = { ...task, errorMessage: failure.message, errorSaid: failure.said }
  expect(taskToLocalUploadRecord(waiting).errorMessage).toBe(
    'The network isn’t working. Trying again in 3 seconds',
  )
})
