// Runs inside Chromium as a small extension of its own. It can open windows without tabs and address bar,
// and without an opener whose crash would take them along. `report` is given to it over the debugging pipe.

/* global chrome, report */

globalThis.openWindow = async (url, bounds, focused) => {
  const create = (place) => chrome.windows.create({ url, type: 'popup', focused, ...place })
  // Chromium refuses bounds that lie mostly outside the displays; its own place is better than no window.
  const { id } = await create(bounds).catch(() => create({}))
  return id
}

chrome.system.display.onDisplayChanged.addListener(() => report('displays'))
chrome.windows.onBoundsChanged.addListener(({ id }) => report(`bounds ${id}`))
