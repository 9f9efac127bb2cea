// Follows window-script.js in windows that have lost the system's title bar to the page: draws the buttons in the
// upper right corner and hands drags to the main process. `config`, `isTop` and `tell` come from there.

if (isTop && config.titleBar) {
  const BUTTON_WIDTH = 46
  /** Logical pixels inside the window's edge that resize it. */
  const GRIP = 4
  /** A hand never holds quite still in a click. */
  const DRAG_STARTS_AT = 4

  const symbols = {
    minimize: 'M0 5.5h10',
    maximize: 'M.5 .5h9v9h-9z',
    restore: 'M.5 2.5h7v7h-7zM2.5 2.5v-2h7v7h-2',
    close: 'M1 1l9 9M10 1l-9 9',
  }
  const corner = `width:${2 * GRIP}px;height:${2 * GRIP}px`
  const grips = {
    n: `top:0;left:0;right:0;height:${GRIP}px;cursor:ns-resize`,
    s: `bottom:0;left:0;right:0;height:${GRIP}px;cursor:ns-resize`,
    w: `top:0;bottom:0;left:0;width:${GRIP}px;cursor:ew-resize`,
    e: `top:0;bottom:0;right:0;width:${GRIP}px;cursor:ew-resize`,
    nw: `top:0;left:0;${corner};cursor:nwse-resize`,
    ne: `top:0;right:0;${corner};cursor:nesw-resize`,
    sw: `bottom:0;left:0;${corner};cursor:nesw-resize`,
    se: `bottom:0;right:0;${corner};cursor:nwse-resize`,
  }

  const style = `
    :host { all: initial !important; position: fixed !important; inset: 0 !important; display: block !important;
      z-index: 2147483647 !important; pointer-events: none !important }
    :host([hidden]) { display: none !important }
    div { position: absolute; inset: 0 }
    section { position: absolute; top: 0; right: 0; display: flex; color: var(--symbol) }
    button { all: unset; display: grid; place-items: center; width: ${BUTTON_WIDTH}px; height: var(--height);
      pointer-events: auto; cursor: default; transition: background 0.1s ease-out }
    button:hover { background: color-mix(in srgb, currentcolor 12%, transparent) }
    button:active { background: color-mix(in srgb, currentcolor 20%, transparent) }
    button.close:hover { background: #e81123; color: #fff }
    button.close:active { background: #b50d1b; color: #fff }
    svg { width: 10px; height: 10px; overflow: visible; fill: none; stroke: currentcolor }
    .close svg { stroke-width: 1.1 }
    i { position: absolute; pointer-events: auto }
    .maximized i { display: none }
    @media print { :host { display: none !important } }`

  const make = (name, parent, attributes = {}) => {
    const isDrawing = name === 'svg' || name === 'path'
    const family = isDrawing ? 'http://www.w3.org/2000/svg' : 'http://www.w3.org/1999/xhtml'
    const element = document.createElementNS(family, name)
    for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value)
    parent?.append(element)
    return element
  }

  /** Where the button went down, in the pixels of the system: the window keeps that place under the pointer. */
  const drag = (part, { screenX, screenY }) =>
    tell('drag', part, Math.round(screenX * devicePixelRatio), Math.round(screenY * devicePixelRatio))

  // ---- Buttons and edges ----

  let bar = config.titleBar
  const host = make('div')
  // Closed: the page's scripts and styles end at the host.
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(style)
  root.adoptedStyleSheets = [sheet]
  const frame = make('div', root)
  // The ground lies lower than the buttons: a dialog of the page darkens it with the rest of the bar.
  const ground = make('div')

  const buttons = make('section', frame)
  const addButton = (action) => {
    // Not in the order of the Tab key: the keyboard has the window manager's own ways.
    const button = make('button', buttons, { class: action, tabindex: -1 })
    const path = make('path', make('svg', button, { viewBox: '0 0 10 10', 'aria-hidden': true }))
    button.addEventListener('click', () => tell('title-bar', action))
    return (symbol) => {
      path.setAttribute('d', symbols[symbol])
      button.setAttribute('aria-label', bar.texts[symbol])
    }
  }
  const draw = { minimize: addButton('minimize'), maximize: addButton('maximize'), close: addButton('close') }

  for (const [part, place] of bar.canDrag ? Object.entries(grips) : []) {
    const grip = make('i', frame, { style: place })
    grip.addEventListener('pointerdown', (event) => {
      if (event.button === 0 && event.pointerType !== 'touch') drag(part, event)
    })
  }
  // A press here takes the focus from nothing in the page.
  host.addEventListener('mousedown', (event) => event.preventDefault())

  globalThis.showTitleBar = (changed = bar) => {
    bar = changed
    const { color, symbolColor, height, state } = bar
    const page = document.documentElement
    if (!host.isConnected) page.append(ground, host)
    host.hidden = state === 'fullscreen'
    frame.className = state
    draw.minimize('minimize')
    draw.maximize(state === 'maximized' ? 'restore' : 'maximize')
    draw.close('close')
    // The page's zoom is not for the buttons.
    const zoom = page.currentCSSZoom
    const width = host.hidden ? 0 : BUTTON_WIDTH * buttons.childElementCount
    frame.style.cssText = `zoom:${1 / zoom};--symbol:${symbolColor};--height:${height}px`
    ground.style.cssText = `all:initial;position:fixed;top:0;right:0;z-index:1;pointer-events:none;
      zoom:${1 / zoom};width:${width}px;height:${height}px;background:${color}`
    page.style.setProperty('--window-controls-width', `${width / zoom}px`)
  }
  document.addEventListener('DOMContentLoaded', () => showTitleBar(), { once: true })

  // ---- The page's own bar ----

  const isOnBar = (event) => {
    for (const element of event.composedPath()) {
      const region =
        element instanceof Element ? getComputedStyle(element).getPropertyValue('app-region') : 'none'
      if (region !== 'none') return region === 'drag'
    }
    return false
  }

  let press
  let isDragged = false
  addEventListener(
    'pointerdown',
    (event) => {
      isDragged = false
      press = event.button === 0 && event.pointerType !== 'touch' && isOnBar(event) ? event : undefined
    },
    true,
  )
  // Moving the window leaves the focus in the text somebody is writing.
  addEventListener('mousedown', (event) => press && event.preventDefault(), true)
  addEventListener(
    'pointermove',
    ({ buttons, screenX, screenY }) => {
      if (!press) return
      if (Math.hypot(screenX - press.screenX, screenY - press.screenY) < DRAG_STARTS_AT) return
      isDragged = buttons === 1
      if (isDragged && bar.canDrag) drag('all', press)
      press = undefined
    },
    true,
  )
  addEventListener(
    'pointerup',
    () => {
      press = undefined
    },
    true,
  )
  addEventListener(
    'click',
    (event) => {
      if (!isDragged) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    true,
  )
  addEventListener('dblclick', (event) => isOnBar(event) && tell('title-bar', 'maximize'), true)
}
