/*
 * Tests the plain functions behind the cloud file list: merging uploads with files, filtering
 * rows, completing a programme's name, summing up a file and picking its recent editors. They need
 * neither a page nor a network, so fixed records are enough.
 */
import { expect, test } from 'vitest'
import type { CloudFile } from '../../../../bridge/platform/files'
import { taskToLocalUploadRecord } from '../uploads/local-upload'
import { filterRows, mergeRows } from './file-rows'
import { getFileSummary, normalizeQzFileName } from './records'
import { listRecentEditors } from './use-recent-editors'

const file = (id: string, name: string, type: CloudFile['type'] = 'qz'): CloudFile => ({
  id,
  name,
  type,
  current_version: 1,
  size_bytes: 1,
  created_by: 'u1',
  updated_at: '',
  profiles: {},
  lock: null,
})
/**
 * Its fileId is that of the file "b" below, so both claim the same row.
 */
const upload = taskToLocalUploadRecord({
  ...{ taskId: 't', uploadId: 't', spaceId: 's', fileId: 'b', fileName: 'Film.mp4', fileType: 'video' },
  ...{ version: 1, storagePath: '', size: 1, uploadedBytes: 0, progress: 0, status: 'queued', retryCount: 0 },
  ...{ createdAt: 0, updatedAt: 0, debug: [] },
})

test('what is being sent stands first, and once', () => {
  const rows = mergeRows([file('a', 'Sunday.qz'), file('b', 'Film.mp4', 'video')], new Map([['b', upload]]))
  expect(rows.map(({ id }) => id)).toEqual(['b', 'a'])
  // Compares identity: the row is the upload itself, not the file with the same id.
  expect(rows[0]).toBe(upload)
  expect(filterRows(rows, 'SUN', 'all').map(({ id }) => id)).toEqual(['a'])
  expect(filterRows(rows, '', 'video')).toEqual([upload])
})

// The ending is matched by case, so "EASTER.QZ" gets a second one. Blank input stays empty and
// doesn't become ".qz".
test.each([
  ['  Easter ', 'Easter.qz'],
  ['Easter.qz', 'Easter.qz'],
  ['EASTER.QZ', 'EASTER.QZ.qz'],
  ['   ', ''],
])('a programme called "%s" is saved as "%s"', (typed, name) => {
  expect(normalizeQzFileName(typed)).toBe(name)
})

test('a file’s summary is its comment, else what it contains, in one line', () => {
  // A comment of spaces alone gives way to the summary text, whose line break survives only in the
  // full form.
  expect(getFileSummary({ latestComment: '  ', latestSummaryText: '奇异恩典\n诗篇 23' })).toEqual({
    full: '奇异恩典\n诗篇 23',
    inline: '奇异恩典 诗篇 23',
  })
  expect(getFileSummary({})).toBeNull()
})

test('recent editors are the last five people, each once', () => {
  // Newest first. The second "a" and the version without an author are skipped, so "e" at index 6
  // is the fifth person and "f" is never reached.
  const versions = ['a', 'b', 'a', undefined, 'c', 'd', 'e', 'f'].map((created_by, index) => ({
    created_by,
    created_at: `${index}`,
    profiles: [{ display_name: created_by === 'b' ? null : created_by }],
  }))
  const editors = listRecentEditors(versions, '未知用户')
  expect(editors.map(({ displayName, updatedAt }) => displayName + updatedAt)).toEqual([
    'a0',
    '未知用户1',
    'c4',
    'd5',
    'e6',
  ])
})
