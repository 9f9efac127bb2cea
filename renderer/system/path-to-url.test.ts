/*
 * Checks which folder a stored path is put under and how it is escaped as an address.
 */
import { expect, test } from 'vitest'
import { pathToUrl } from './path-to-url'

// Each row has the path, the two folders and the address. A colon stays after a drive letter but
// is escaped in a name such as 10:30.jpg; a network share's computer becomes the host.
test.each([
  [
    'image/Bg 1.jpg',
    'C:\\Program Files\\App\\resources',
    '',
    'file:///C:/Program%20Files/App/resources/image/Bg%201.jpg',
  ],
  [
    'user:image/晨光.png',
    '',
    'D:\\Data\\user-resources',
    'file:///D:/Data/user-resources/image/%E6%99%A8%E5%85%89.png',
  ],
  ['/home/ann/slides/p1.png', '/opt/app', '', 'file:////home/ann/slides/p1.png'],
  ['image/a#b%c?.jpg', '/opt/app/resources', '', 'file:////opt/app/resources/image/a%23b%25c%3F.jpg'],
  ['C:\\x\\y.jpg', '/opt', '', 'file:///C:/x/y.jpg'],
  ['C:/x/y.jpg', '/opt', '', 'file:///C:/x/y.jpg'],
  ['/mnt/C:/10:30.jpg', '', '', 'file:////mnt/C:/10%3A30.jpg'],
  ['user:image/a.png', '/opt', '', 'file:////image/a.png'],
  ['\\\\nas\\教会\\a.jpg', 'C:\\app', '', 'file://nas/%E6%95%99%E4%BC%9A/a.jpg'],
  ['cloud:space/file', '/opt', '/home', ''],
])('%s', (path, resources, userResources, url) => {
  expect(pathToUrl(path, resources, userResources)).toBe(url)
})
