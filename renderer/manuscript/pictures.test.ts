/*
 * Checks where a picture named in a manuscript is looked for. Another computer's address gives
 * nothing, even percent-encoded, unless the manuscript lies on that computer, whatever the case of
 * its name.
 */
import { expect, test } from 'vitest'
import { locatePicture } from './pictures'

// Embedded PNG data passes unchanged, embedded SVG doesn't.
test.each([
  ['C:\\讲章\\light.md', '\\\\stranger\\share\\x.png', ''],
  ['/home/ann/light.md', '//stranger/share/x.png', ''],
  ['C:\\讲章\\light.md', 'file://stranger/share/x.png', ''],
  ['C:\\讲章\\light.md', '%5C%5Cstranger%5Cshare%5Cx.png', ''],
  ['\\\\nas\\sermons\\light.md', '\\\\NAS\\pictures\\way.png', 'file://NAS/pictures/way.png'],
  ['/home/ann/light.md', 'data:image/png;base64,iVBO', 'data:image/png;base64,iVBO'],
  ['/home/ann/light.md', 'data:image/svg+xml;base64,PHN2', ''],
  ['/home/ann/light.md', 'd%61ta:image/svg+xml,x', ''],
  ['\\\\nas\\sermons\\light.md', 'way.png', 'file://nas/sermons/way.png'],
])('the manuscript %j finds %j at %j', (manuscriptPath, address, place) => {
  expect(locatePicture(address, manuscriptPath)).toBe(place)
})
