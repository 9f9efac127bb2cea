import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { ProjectionData } from '../../bridge/records'
import { type ProjectorPages, startProjectorPages } from '../../tests/support/projector-page'
import { DEFAULT_STYLE } from '../program/style'

/** A player keeps its position and state without a file too. */
const MISSING_VIDEO = '/no/such/见证 #1.mp4'
const DUSK = { type: 'image', path: 'image/dusk.png' } as const

let projector: ProjectorPages
let page: Page

// The `%20` stands for a space: the test of Escape expects the decoded id, 'stage 1'.
beforeAll(async () => {
  projector = await startProjectorPages()
  page = await projector.open({ query: '?profileId=stage%201' })
})
// `projector` is still undefined when the start has failed, hence the `?.`.
afterAll(() => projector?.close())
beforeEach(() => page.evaluate(() => standIn.clear()))

/**
 * `more` is spread last and replaces whole fields. A test that gives its own `style` therefore
 * loses the DUSK background, unless it names it again.
 */
const song = (content: string, more: Partial<ProjectionData> = {}): ProjectionData => ({
  type: 'lyrics',
  title: '脚前的灯',
  content,
  style: { ...DEFAULT_STYLE, background: DUSK },
  ...more,
})
/**
 * The title decides whether two of these count as the same page; `revealedCount` alone only
 * uncovers more of the same items.
 */
const points = (revealedCount: number, title = '灯'): ProjectionData => ({
  ...song(''),
  type: 'sermon',
  title,
  sermonProjectionType: 'points',
  sermonReveal: { enabled: true, items: ['第一步', '第二步'], revealedCount },
})
/**
 * No file is behind the address, so no picture ever comes by itself: a test that needs one
 * dispatches the event.
 */
const video = (currentTime: number, isPlaying = false): ProjectionData => ({
  ...song(MISSING_VIDEO),
  type: 'video',
  videoUrl: MISSING_VIDEO,
  videoState: { isPlaying, currentTime, duration: 60, volume: 0.5, playbackRate: 1, muted: true },
})

const show = (data: ProjectionData) => page.evaluate((data) => standIn.show(data), data)
/**
 * Done means that the leaving layer is gone and the current one stands still at full opacity. A
 * missing `.current` counts as moving, so an empty screen keeps this waiting instead of passing.
 */
const settled = () => page.waitForFunction(() => !document.querySelector('.prev') && !isMoving())
/** What was shown has been drawn, and its effects have run. */
const drawn = () =>
  page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
/** Later queries tell whether this element is still the same one. */
const mark = (selector: string) => page.$eval(selector, (element) => element.setAttribute('data-mark', ''))
/**
 * An element that was built anew lacks the attribute, so false means that it was replaced.
 */
const isMarked = (selector: string) => page.$eval(selector, (element) => element.hasAttribute('data-mark'))

/**
 * These names exist only on the page's `window`, where `evaluate` puts them: `isMoving` for all
 * tests, `counts` in the test of the backgrounds.
 */
declare function isMoving(): boolean
declare const counts: number[]

// Needs `page`, so it has to stand after the hook that opens it.
beforeAll(() =>
  page.evaluate(() => {
    Object.assign(window, {
      isMoving: () => {
        const layer = document.querySelector('.current')
        // Having no animation is not enough: a layer that still waits for its picture has none
        // either, but its opacity is 0.
        return !layer || layer.getAnimations().length > 0 || getComputedStyle(layer).opacity !== '1'
      },
    })
  }),
)

test('a page that was sent while the window loaded is not missed', async () => {
  // The page subscribes in an effect, and React runs that before `flushSync` returns. With a plain
  // `render` the subscription would come after the start script.
  expect(await page.evaluate(() => standIn.listenedAtOnce)).toBe(true)
})

test('a new page fades in while the old one fades out, over the same background', async () => {
  await show(song('你的话是我脚前的灯'))
  await settled()
  // Both songs have the same background, so its element must outlive the change of pages; the mark
  // proves it at the end.
  await mark('.slide-background')
  // Looked for before it begins: it may be over when a busy machine comes to look.
  const fading = page.waitForFunction(() => {
    // Either layer may be missing when this looks. The `?.` then gives undefined, which is not
    // 250, and the wait goes on.
    const [leaving, entering] = ['.prev', '.current'].map((layer) => document.querySelector(layer)!)
    return [leaving, entering].every(
      (layer) => layer?.getAnimations()[0]?.effect?.getTiming().duration === 250,
    )
  })
  await show(song('照亮我今天要走的路'))
  await fading
  await settled()
  expect(await page.textContent('.slide-text')).toBe('照亮我今天要走的路')
  expect(await page.$eval('.current', (layer) => getComputedStyle(layer).opacity)).toBe('1')
  expect(await isMarked('.slide-background')).toBe(true)
})

test('the old background stays until the new one can be seen', async () => {
  await show(song('一'))
  await settled()
  // Both are there for a moment only.
  await page.evaluate(() => {
    // The observer goes on pushing into this very array after `evaluate` has returned; through
    // `window` the later calls read it.
    const counts: number[] = []
    const count = () => counts.push(document.querySelectorAll('.slide-background').length)
    // The callback runs after a batch of changes, so an old and a new background swapped in one go
    // would never be counted as 0 or 2.
    new MutationObserver(count).observe(document.body, { childList: true, subtree: true })
    Object.assign(window, { counts })
  })
  await show(
    song('二', { style: { ...DEFAULT_STYLE, background: { type: 'video', path: 'video/sea.mp4' } } }),
  )
  // Asks for an overlap and for its end: [2, 2, 1] passes, while [1, 1] or a lasting 2 keeps
  // waiting.
  await page.waitForFunction(() => counts.includes(2) && counts.at(-1) === 1)
  // A 0 would be a moment with no background at all.
  expect(await page.evaluate(() => counts.includes(0))).toBe(false)
})

test('the old page stays until the photograph after it can be seen, however many are skipped', async () => {
  const photo = (name: string): ProjectionData => ({ ...song(`/photos/${name}.jpg`), type: 'image' })
  // Gives text and opacity of each layer in document order, so the old page comes first.
  const looks = () =>
    page.$$eval('.slide-content-layer', (layers) =>
      layers.map((layer) => [layer.textContent, getComputedStyle(layer).opacity]),
    )
  await show(song('一'))
  await settled()
  await page.evaluate(() => {
    // Nobody hears that a picture has come, however quickly that is.
    const hold = (event: Event) => event.isTrusted && event.stopImmediatePropagation()
    // Aborting takes both listeners off at once. It is kept on `window` because a later `evaluate`
    // has to reach it.
    const holding = new AbortController()
    const { signal } = holding
    for (const end of ['load', 'error']) window.addEventListener(end, hold, { capture: true, signal })
    Object.assign(window, { holding })
  })
  // The second photograph is sent while the first still waits. Two layers in both rounds show that
  // it takes the place of the first and does not pile up on the old page.
  for (const name of ['1', '2']) {
    await show(photo(name))
    await page.waitForSelector(`.current img[src$="/${name}.jpg"]`, { state: 'attached' })
    expect(await looks()).toEqual([
      ['脚前的灯一', '1'],
      ['', '0'],
    ])
  }
  // The page outlives this test, so the listeners must go, or later tests would not hear of real
  // events.
  await page.evaluate('holding.abort()')
  await page.$eval('.current img', (picture) => picture.dispatchEvent(new Event('load')))
  await settled()
  expect(await looks()).toEqual([['', '1']])
})

test('the old page stays as it is until the film after it has a picture; one without any leaves the background', async () => {
  // Collects what can be seen: layers with opacity 0 or hidden ones drop out. Of a background
  // picture it takes the file name before the closing quote, as in `dusk.png`, and without a
  // picture the colour.
  const seen = () =>
    page.evaluate(() => ({
      pages: [...document.querySelectorAll('.slide-content-layer')]
        .filter((layer) => layer.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
        .map((layer) => (layer.matches('.video-layer') ? 'film' : layer.textContent)),
      backgrounds: [...document.querySelectorAll<HTMLElement>('.slide-background')].map(
        ({ style }) => /\w+\.\w+(?=")/.exec(style.backgroundImage)?.[0] ?? style.backgroundColor,
      ),
    }))
  await show(song('一'))
  await settled()
  await page.evaluate(() => {
    const hold = (event: Event) => event.isTrusted && event.stopImmediatePropagation()
    const holding = new AbortController()
    const { signal } = holding
    for (const end of ['loadeddata', 'error']) window.addEventListener(end, hold, { capture: true, signal })
    Object.assign(window, { holding })
  })
  const night = { type: 'color', color: '#101418' } as const
  await show({ ...video(0), style: { ...DEFAULT_STYLE, background: night } })
  await page.waitForSelector('.current video', { state: 'attached' })
  // Gives the new data time to have an effect; looking at once, the check for an unchanged screen
  // would prove nothing.
  await drawn()
  expect(await seen()).toEqual({ pages: ['脚前的灯一'], backgrounds: ['dusk.png'] })
  await page.evaluate('holding.abort()')
  // A film that fails must not hold up the change of pages: its layer comes in, and so does the
  // new background.
  await page.$eval('.current video', (film) => film.dispatchEvent(new Event('error')))
  await settled()
  // #101418 read in decimal: 0x10 is 16, 0x14 is 20 and 0x18 is 24.
  expect(await seen()).toEqual({ pages: ['film'], backgrounds: ['rgb(16, 20, 24)'] })
  const ground = () => page.$eval('.video-layer', (layer) => getComputedStyle(layer).backgroundColor)
  // Without a picture the layer is transparent and lets the background through; with the first
  // picture it turns black.
  expect(await ground()).toBe('rgba(0, 0, 0, 0)')
  await page.$eval('.current video', (film) => film.dispatchEvent(new Event('loadeddata')))
  await expect.poll(ground).toBe('rgb(0, 0, 0)')
})

test.each([
  ['without a duration', { ...DEFAULT_STYLE.transition!, duration: 0 }],
  ['switched off', { ...DEFAULT_STYLE.transition!, enabled: false }],
])('the old page also leaves when its transition is %s', async (_name, transition) => {
  // The transition under test belongs to the page that leaves; the next one has the default. No
  // animation may run here whose end could remove the old layer, and if it stayed, `settled` would
  // time out.
  await show(song('一', { style: { ...DEFAULT_STYLE, transition } }))
  await show(song('二'))
  await settled()
  expect(await page.$$eval('.slide-text', (texts) => texts.map((text) => text.textContent))).toEqual(['二'])
})

test('points appear in place; another title changes pages', async () => {
  await show(points(1))
  await settled()
  await mark('.current')
  await show(points(2))
  await page.waitForFunction(() => document.querySelectorAll('.sermon-point-item.visible').length === 2)
  expect(await page.$('.prev')).toBeNull()
  expect(await isMarked('.current')).toBe(true)
  // The wait begins before the page is sent, because `.prev` exists only during the change.
  const leaving = page.waitForSelector('.prev')
  await show(points(1, '光'))
  await leaving
})

test('a video projected again keeps its player and only follows jumps', async () => {
  await show(song('一'))
  await show(video(10))
  const player = await page.waitForSelector('.video-layer video')
  expect(await page.$('.slide-text')).toBeNull()
  // In the address the `#` has to become %23, or the rest of the name would be taken for a
  // fragment.
  expect(
    await player.evaluate((video: HTMLVideoElement) => [video.src, video.currentTime, video.volume]),
  ).toEqual(['file:///no/such/%E8%A7%81%E8%AF%81%20%231.mp4', 10, 0.5])
  await mark('.video-layer video')
  const positions = []
  // 10.8 is only 0.8 away from the player's 10 and is left alone; 12.1 is 2.1 away and counts as a
  // jump.
  for (const position of [10.8, 12.1]) {
    await show(video(position))
    await drawn()
    positions.push(await player.evaluate((video: HTMLVideoElement) => video.currentTime))
  }
  expect(positions).toEqual([10, 12.1])
  expect(await isMarked('.video-layer video')).toBe(true)
})

test('a film is heard on one screen at a time', async () => {
  const isMuted = (muted: boolean) =>
    page.waitForFunction((muted) => document.querySelector('video')?.muted === muted, muted)
  const { videoState, ...film } = video(0)
  // The lock is held until the promise resolves, and `end` is the function that resolves it. This
  // plays the part of another screen with sound.
  const another = page.evaluate(() =>
    navigator.locks.request('film sound', () => new Promise((end) => Object.assign(window, { end }))),
  )
  // `end` appears once the lock is granted. If the film were shown earlier, it could get the lock
  // first.
  await page.waitForFunction(() => 'end' in window)
  await show({ ...film, videoState: { ...videoState!, muted: false } })
  // The data asks for sound, yet the player stays muted while the lock is taken.
  await isMuted(true)
  await page.evaluate('end()')
  await another
  await isMuted(false)
})

test('nothing in a programme runs', async () => {
  const attack = '<b onclick="hacked = 1">爱</b><img src=x onerror="hacked = 1"><script>hacked = 1</script>'
  await show(song(attack, { type: 'announcement', title: `${attack}<Chorus>` }))
  await settled()
  // Formatting is kept, so the `<b>` is there to be clicked; a surviving handler would set the
  // global that is looked for below.
  await page.click('.slide-text b')
  // `<Chorus>` is no HTML element and stays in the title as words.
  expect(await page.textContent('.slide-title')).toBe('爱<Chorus>')
  expect(await page.evaluate(() => 'hacked' in window)).toBe(false)
})

test('a page that can not be drawn leaves the last one on the screen', async () => {
  await show(song('还在'))
  await settled()
  // Drawing fails on the null; `as never` gets it past the type checker.
  await show(song('坏', { widgets: [null as never] }))
  await drawn()
  expect(await page.textContent('.slide-canvas')).toContain('还在')
  // One failure must not last: the next good page is drawn as usual.
  await show(song('又好了'))
  await settled()
  expect(await page.textContent('.slide-text')).toBe('又好了')
})

test('text that is too long for the canvas is drawn smaller, not cut', async () => {
  const lines = Array.from({ length: 30 }, (_, index) => `第 ${index + 1} 行`).join('\n')
  await show(song(lines, { canvasWidth: 1920, canvasHeight: 1080 }))
  await settled()
  const [first, last] = await page.$$eval('.slide-text p', (paragraphs) =>
    [paragraphs[0], paragraphs[paragraphs.length - 1]].map((line) => line.getBoundingClientRect()),
  )
  expect(first.top).toBeGreaterThan(0)
  // The boxes are measured after scaling, in pixels of the window, so the limit is 720 and not the
  // 1080 of the canvas.
  expect(last.bottom).toBeLessThan(720)
})

test('no text covers the title in its corner or what comes next, and the title keeps clear of widgets', async () => {
  const lines = Array.from({ length: 7 }, () => 'Through many dangers, toils and snares').join('\n')
  await show(
    song(lines, {
      canvasWidth: 1024,
      canvasHeight: 768,
      slideIndex: 0,
      totalSlides: 4,
      teleprompter: { nextContent: '一\n二', previewLines: 2, previewOpacity: 50, separator: '' },
      widgets: [
        { type: 'clock', id: 'clock', position: 'top-right', format: '24h', showSeconds: true },
        { type: 'marquee', id: 'news', position: 'top-left', fontSize: 90, text: '欢迎' },
        {
          type: 'countdown',
          id: 'start',
          position: 'bottom-center',
          fontSize: 72,
          duration: 300,
          displayMode: 'ms',
          showProgressBar: true,
          showEndMessage: false,
          endMessage: '',
        },
      ],
    }),
  )
  await settled()
  const overlaps = await page.evaluate(() => {
    const placesOf = (selector: string) =>
      [...document.querySelectorAll(selector)].flatMap((element) => {
        // A range gives the rectangles of the text itself, line by line; the element's own box may
        // be wider than its words.
        const range = document.createRange()
        range.selectNodeContents(element)
        return [...range.getClientRects()]
      })
    // Edges that merely touch do not count: a bottom of 100 and a top of 100 are no overlap.
    const isOver = (one: DOMRect, other: DOMRect) =>
      one.left < other.right && one.right > other.left && one.top < other.bottom && one.bottom > other.top
    const pairs = [
      ['.slide-text p', '.slide-header-title'],
      ['.slide-text p', '.slide-teleprompter-next'],
      ['.slide-header-title', '.widget-clock'],
    ]
    // Keeps the pairs that collide, so a failure names them.
    return pairs.filter(([one, other]) => {
      const others = placesOf(other)
      return placesOf(one).some((place) => others.some((otherPlace) => isOver(place, otherPlace)))
    })
  })
  expect(overlaps).toEqual([])
  // `$eval` throws when nothing matches, so a missing title or widget fails the test too.
  const boxOf = (selector: string) =>
    page.$eval(selector, (element) => element.getBoundingClientRect().toJSON())
  // Whatever runs through the upper edge comes past the title.
  const title = await boxOf('.slide-header-title')
  expect(title.top).toBeGreaterThan((await boxOf('[data-widget="marquee"]')).bottom)
  const next = await boxOf('.slide-teleprompter-next')
  expect(next.bottom).toBeLessThan((await boxOf('[data-widget="countdown"]')).top)
})

test('keys and clicks step once each, and Escape closes this output alone', async () => {
  await show(song('一'))
  await page.evaluate(() => standIn.sent.splice(0))
  await page.keyboard.down('PageDown')
  // A second `down` without an `up` arrives as a repeat and must not step again.
  await page.keyboard.down('PageDown')
  await page.keyboard.up('PageDown')
  await page.keyboard.press('PageUp')
  await page.keyboard.press('a')
  await page.click('.slide-canvas')
  await page.keyboard.press('Escape')
  // PageDown, PageUp and the click give one step each, the letter gives none, and Escape passes on
  // the id from the address.
  expect(await page.evaluate(() => standIn.sent)).toEqual([
    ['sendNavigate', 'next'],
    ['sendNavigate', 'prev'],
    ['sendNavigate', 'next'],
    ['closeProjectorInstance', 'stage 1'],
  ])
})

test('a marquee runs without end', async () => {
  await show(
    song('灯', { widgets: [{ type: 'marquee', id: 'news', position: 'bottom-left', text: '欢迎' }] }),
  )
  const marquee = await page.$eval('.widget-marquee-text', (text) => {
    const { animationIterationCount, animationTimingFunction } = getComputedStyle(text)
    return [text.getAnimations().length, animationIterationCount, animationTimingFunction]
  })
  expect(marquee).toEqual([1, 'infinite', 'linear'])
})

test('a drawing stays from page to page, keeps its styles to itself, and lets keys and clicks through', async () => {
  // Let out into the page, these rules would hide everything and spread the drawing over the whole
  // window.
  const styles = 'body, .slide-display { display: none !important } svg { position: fixed; inset: 0 }'
  const svgContent = `<svg viewBox="0 0 9 9"><style>${styles}</style><rect width="9" height="9"/></svg>`
  const widgets = [
    { type: 'svg-animation', id: 'star', position: 'top-left', svgContent, width: 200 },
  ] as const
  await show(song('灯', { widgets }))
  // The drawing is an image within a frame of its own; the wait ends when it is visible there.
  await page.frameLocator('.widget-svg iframe').locator('img').waitFor()
  await mark('.widget-svg iframe')
  await show(song('光', { widgets }))
  await settled()
  expect(await isMarked('.widget-svg iframe')).toBe(true)
  expect(await page.isVisible('.slide-text')).toBe(true)

  await page.evaluate(() => standIn.sent.splice(0))
  await page.mouse.click(100, 100)
  // If Tab could move the focus into the frame, the PageDown after it would go to the frame's
  // document and be lost.
  await page.keyboard.press('Tab')
  await page.keyboard.press('PageDown')
  expect(await page.evaluate(() => standIn.sent)).toEqual([
    ['sendNavigate', 'next'],
    ['sendNavigate', 'next'],
  ])
  expect(await page.evaluate(() => document.activeElement?.localName)).toBe('body')
})
