// Runs inside Chromium as a small extension of its own. It can open windows without tabs and address bar,
// and without an opener whose crash would take them along. `report` is given to it over the debugging pipe.

/* global chrome, report */

globalThis.openWindow = async (url, bounds, focused) => {
  const create = (place) => chrome.windows.create({ url, type: 'popup', focused, ...place })
  // Chromium refuses bounds that lie mostly outside the displays; its own place is better than no window.
  const { id } = await create(bounds).catch(() => create({}))
  return id
}

/** Makes a screenshot smaller here, so that the photographed page isn't disturbed. */
globalThis.scaleImage = async (data, width) => {
  const image = await createImageBitmap(await (await fetch(data)).blob())
  const height = Math.max(1, Math.round((image.height * width) / image.width))
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, width, height)
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())
  let text = ''
  for (let at = 0; at < bytes.length; at += 32768)
    text += String.fromCharCode(...bytes.subarray(at, at + 32768))
  return btoa(text)
}

chrome.system.display.onDisplayChanged.addListener(() => report('displays'))
chrome.windows.onBoundsChanged.addListener(({ id }) => report(`bounds ${id}`))
