// Runs in every page before its own scripts, in a world of its own: it shares the page's events but none of its
// objects. `config` comes from the main process, `report` reaches it over the debugging pipe.

const isTop = window === window.top
const isMac = config.platform === 'darwin'
const tell = (...message) => report(JSON.stringify(message))

let keys = config.keys
globalThis.setKeys = (rows) => {
  keys = rows
}

// ---- Keys ----

const fits = (wanted, isDown) => wanted === 'any' || Boolean(wanted) === isDown
const withoutCase = (key) => (key.length === 1 ? key.toLowerCase() : key)

const findRow = (event) =>
  keys.find(
    (row) =>
      withoutCase(row.key) === withoutCase(event.key) &&
      fits(row.mod, event.ctrlKey || event.metaKey) &&
      fits(row.shift, event.shiftKey) &&
      fits(row.alt, event.altKey),
  )

const isMod = (event) => (event.ctrlKey || event.metaKey) && !event.altKey

/** Keys with which the browser would close, open, print, reload or zoom. The page still gets them. */
const isBrowserKey = (event) =>
  /^F([13567]|1[012])$/.test(event.key) ||
  (isMod(event) && /^([wtnprqso=+_\-0-9]|Tab|F4)$/i.test(event.key)) ||
  (event.altKey && !isMac && /^(ArrowLeft|ArrowRight|Home)$/.test(event.key))

/** Keys that editing texts needs too: the browser gets them no more than the page does. */
const isSharedKey = (event) => isMod(event) && /^[dfghjkl]$/i.test(event.key)

addEventListener(
  'keydown',
  (event) => {
    // An input method is composing a word: Escape and Enter belong to it.
    if (event.isComposing || event.keyCode === 229) return
    const row = findRow(event)
    if (row) {
      event.preventDefault()
      event.stopImmediatePropagation()
      const { key, code, ctrlKey: control, metaKey: meta, shiftKey: shift, altKey: alt, repeat } = event
      if (row.repeat || !repeat) {
        const age = performance.now() - event.timeStamp
        tell('key', row.id, {
          type: 'keyDown',
          key,
          code,
          control,
          meta,
          shift,
          alt,
          isAutoRepeat: repeat,
          age,
        })
      }
    } else if (isBrowserKey(event)) event.preventDefault()
    if (event.key === 'Control' || event.key === 'Meta') watchWheel()
  },
  true,
)
addEventListener('keydown', (event) => {
  if (isSharedKey(event)) event.preventDefault()
})

// Control and the wheel would zoom every window, the projectors too. Listening only while the key is down keeps
// scrolling smooth.
const refuseZoom = (event) => {
  if (event.ctrlKey || event.metaKey) event.preventDefault()
}
const watchWheel = () => addEventListener('wheel', refuseZoom, { capture: true, passive: false })
const forgetWheel = () => removeEventListener('wheel', refuseZoom, { capture: true })
addEventListener('keyup', (event) => (event.key === 'Control' || event.key === 'Meta') && forgetWheel(), true)
addEventListener('blur', forgetWheel)

// ---- Links, dropped files, other pages ----

const isForSystem = (address) => /^(https?|mailto):/i.test(address)
const openOutside = (address) => isForSystem(address) && tell('open', address)

addEventListener('click', (event) => {
  const link = event.composedPath().find((element) => element.localName === 'a' && element.href)
  if (!link || event.defaultPrevented || !isForSystem(link.href) || link.hasAttribute('download')) return
  event.preventDefault()
  openOutside(link.href)
})
addEventListener('shell:open', (event) => openOutside(String(event.detail)))

// A file dropped beside its target would replace the page.
for (const name of ['dragover', 'drop']) {
  addEventListener(name, (event) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  })
}

if (isTop) {
  let isLeaving = false
  globalThis.allowLeaving = () => {
    isLeaving = true
  }

  const withoutQuery = (address) => address.replace(/[?#].*$/s, '')
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (sameDocument || event.hashChange || event.downloadRequest !== null) return
    if (withoutQuery(url) === withoutQuery(location.href)) {
      isLeaving = true
      return
    }
    if (event.cancelable) event.preventDefault()
    openOutside(url)
  })

  // The only sign that the user closes the window. It is refused here, and the main process decides.
  addEventListener('beforeunload', (event) => {
    if (!isLeaving) event.preventDefault()
  })

  if (config.tellsPresses) addEventListener('pointerdown', () => tell('press'), true)
  addEventListener('focus', () => tell('focus'))
  addEventListener('blur', () => tell('blur'))
  addEventListener('resize', () => tell('place'))
  document.addEventListener('visibilitychange', () => tell('place'))

  // The window bears the name its creator gave it, whatever the page is called.
  const dress = () => {
    if (config.title) document.title = config.title
    if (config.zoom !== 1) document.documentElement.style.zoom = String(config.zoom)
    if (config.barColor) colorBar(config.barColor)
  }
  globalThis.colorBar = (color) => {
    let meta = document.head?.querySelector('meta[name="theme-color"]')
    if (!meta) {
      meta = document.createElement('meta')
      meta.name = 'theme-color'
      document.head?.append(meta)
    }
    meta.content = color
  }
  document.addEventListener('DOMContentLoaded', dress, { once: true })
  if (document.hasFocus()) tell('focus')
}
