/*
 * Tries the rules on which files a programme may name, with many spellings of the same places.
 * `fromHosts` is tested with one known computer, `onlyBrought` with what a phone may send, and
 * `hostOf` on its own. The spellings matter because browsers and the system read several of them
 * alike, and a rule that knew only one would miss the others.
 */
import { describe, expect, test } from 'vitest'
import { fromHosts, hostOf, onlyBrought } from './media-sources'

/**
 * The host is given in lower case because `hostOf` returns it so: '\\OFFICE\films' is found as
 * 'office'.
 */
const fromOffice = fromHosts(new Set(['office']))

describe('a programme that may be anybody’s', () => {
  test.each([
    'C:\\Users\\Ann\\sea.png',
    '/home/ann/sea.png',
    '\\\\?\\C:\\a very long way\\sea.png',
    '\\\\OFFICE\\films\\sea.mp4',
    'file:///C:/sermons/way.png',
    // Sermons of this program on Linux and macOS.
    'file:////home/ann/way.png',
    'file://office/sermons/way.png',
    '/home/dev/100%/lake#1?.jpg',
    'image/lake.jpg',
    'user:image/lake.jpg',
    'cloud:bucket/0123.jpg',
    'assets/slides/a/page-0.png',
    'data:image/png;base64,iVBORw0KGgo=',
  ])('may name %j', (path) => {
    expect(fromOffice(path)).toBe(true)
  })

  // Several rows only show where they lead once they are read as a browser would:
  // '/a/../net/stranger/x.png' becomes '/net/stranger/x.png', and '%64ev' becomes 'dev'. Others
  // hide a tab, a line break or a control sign in the scheme or between the slashes.
  test.each([
    '\\\\stranger\\share\\x.png',
    '//stranger/share/x.png',
    '/\\stranger/share/x.png',
    '/\n/stranger/share/x.png',
    '\u0001\\\\stranger\\share\\x.png',
    '\\\\?\\UNC\\stranger\\share\\x.png',
    '\\??\\UNC\\stranger\\share\\x.png',
    '\\\\.\\GLOBALROOT\\Device\\Mup\\stranger\\x.png',
    'file://stranger/share/x.png',
    'FILE:\\\\stranger\\share\\x.png',
    'file:/\t///stranger/share/x.png',
    '/net/stranger/share/x.png',
    ...['/a/../net/stranger/x.png', 'file:///%6eet/stranger/x.png', '/a/..//stranger/share/x.png'],
    ...['/dev/tty', '/home/../proc/kmsg', '/a?/../dev/tty', 'file:///%64ev/tty', 'file:////dev/tty'],
    'user:../../../secret.png',
    'user:/stranger/x.png',
    ...[
      'http://x.example/a.png',
      'h\tttp://x.example/a.png',
      '\u0000\u001f https:x.example',
      'ht\r\ntp:/x.example',
    ],
    ...['ftp://x.example/a.png', 'blob:x', 'data:text/html,x', 'javascript:x', 'chrome://version'],
    ...['assets/slides/a.svg', 'assets/slides/a.SVG/.', 'data:image/svg+xml,x', 'data:image/s\tvg+xml,x'],
  ])('may not name %j', (path) => {
    expect(fromOffice(path)).toBe(false)
  })
})

// Stricter than the tables above: files of this computer and 'cloud:' addresses are refused here,
// too. In 'user:.. /secret.png' the piece '.. ' has nothing but dots and a space, so it isn't
// taken for a folder's name.
test.each([
  ['assets/slides/a/page-0.png', true],
  ['assets/slides/a/page-0.svg', false],
  ['image/lake.jpg', true],
  ['user:video/sea.mp4', true],
  ['data:image/png;base64,iVBORw0KGgo=', true],
  ['/home/ann/sea.png', false],
  ['C:\\sea.png', false],
  ['file:///home/ann/way.png', false],
  ['assets/../../../secret.png', false],
  ['assets\\..\\..\\secret.png', false],
  ['user:.. /secret.png', false],
  ['cloud:bucket/0123.jpg', false],
  ['secret.png', false],
])('a programme from a phone naming %j: %s', (path, expected) => {
  expect(onlyBrought(path)).toBe(expected)
})

test('hosts are compared in one spelling', () => {
  // A path that stays on this computer has no host at all, so the last two give undefined.
  expect(['\\\\NAS\\a', 'file://nas/a', '//nas', '/home/a', 'C:\\a'].map(hostOf)).toEqual([
    ...['nas', 'nas', 'nas', undefined, undefined],
  ])
})
