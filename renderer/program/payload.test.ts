import { describe, expect, test } from 'vitest'
import { DEFAULT_OUTPUT, type SermonProjectionSlide, type Slide } from '../../bridge/records/program'
import type { Widget } from '../../bridge/records/widgets'
import {
  bible,
  deck,
  held,
  notice,
  openProgram,
  output,
  pageOn,
  screens,
  sermon,
  song,
  video,
} from './samples.fixture'
import { DEFAULT_TELEPROMPTER_CONFIG } from './style'

const clock = (id: string): Widget => ({
  id,
  type: 'clock',
  position: 'center',
  format: '24h',
  showSeconds: true,
})
const red = { text: { color: 'red' } }
const blue = { text: { color: 'blue' } }

const stage = output('stage', {
  teleprompterConfig: { ...DEFAULT_TELEPROMPTER_CONFIG, enabled: true },
  styleOverrides: {
    text: { fontSize: 99 },
    slideOverrides: { s: { sectionOverrides: { 0: red } }, b: { text: { fontSize: 33 } } },
  },
})

function show(slide: Slide, profileId = 'stage') {
  openProgram({ program: [slide], profiles: [stage] })
  return pageOn(profileId)
}

test('the fields come in one order and none is there without a value', () => {
  const fields = (slide: Slide) => Object.keys(show(slide) ?? {}).join(' ')
  const start = 'type title content style canvasWidth canvasHeight'
  expect(fields(song('a', [{ content: 'x', label: '弟兄' }, 'y']))).toBe(
    `${start} slideIndex totalSlides sectionLabel teleprompter`,
  )
  expect(fields(notice('a', { widgets: [clock('1')] }))).toBe(`${start} widgets widgetStates`)
  expect(fields(video('a'))).toBe(`${start} videoUrl videoState`)
  expect(fields(deck('a', 2))).toBe(`${start} slideIndex totalSlides`)
  expect(fields(sermon('a', [{ projectionType: 'heading', title: 'Grace', items: ['x'] }]))).toBe(
    `${start} slideIndex totalSlides sermonProjectionType sermonReveal`,
  )
})

test('there is nothing to show without an item or for an unknown output', () => {
  expect(show(notice('a'), 'gone')).toBeNull()
  openProgram({ program: [], currentIndex: -1 })
  expect(pageOn(DEFAULT_OUTPUT)).toBeNull()
  expect(pageOn()).toBeNull()
})

test('the built-in output knows no canvas, teleprompter or override', () => {
  const data = show(song('s', ['x', 'y']), DEFAULT_OUTPUT)
  expect(data).not.toHaveProperty('canvasWidth')
  expect(data).not.toHaveProperty('teleprompter')
  expect(data?.style.text).toMatchObject({ fontSize: 48, color: '#ffffff' })
})

describe('lyrics', () => {
  test('the strip shows the first lines of the next section, and none after the last', () => {
    const next = show(song('a', ['x', '1\n2\n3']))?.teleprompter
    expect(next).toMatchObject({ nextContent: '1\n2', previewLines: 2, previewOpacity: 50 })
    expect(show(song('a', ['x', '1'], 1))).not.toHaveProperty('teleprompter')
  })

  test('everyone singing needs no label', () => {
    expect(show(song('a', [{ content: 'x', label: '合唱' }]))).not.toHaveProperty('sectionLabel')
  })

  test('an unfilled song is empty', () => {
    expect(show(song('a', []))).toMatchObject({ content: '', slideIndex: 0, totalSlides: 0 })
  })
})

test.each([
  ['song', song('s', [{ content: 'x', style: blue }])],
  ['sermon page', sermon('s', [{ style: blue }])],
])('the own style of a %s counts, but for an output that has another', (_name, slide) => {
  expect(show(slide)?.style.text).toMatchObject({ color: 'red', fontSize: 99 })
  expect(show(slide, DEFAULT_OUTPUT)?.style.text).toMatchObject({ color: 'blue', fontSize: 48 })
  held().setActiveProfile('stage')
  expect(pageOn()).toEqual(pageOn('stage'))
})

test('each output counts its own Bible screens against the longest', () => {
  const slide = bible('b', { stage: screens(3, 2), [DEFAULT_OUTPUT]: screens(5, 4) })
  expect(show(slide)).toMatchObject({ slideIndex: 2, totalSlides: 5, title: '' })
  expect(show(slide, DEFAULT_OUTPUT)).toMatchObject({ slideIndex: 4, totalSlides: 5 })
  const unmeasured = show(bible('b'))
  expect(unmeasured).not.toHaveProperty('slideIndex')
  expect(unmeasured?.content).toContain('verse 3:6')
  expect(unmeasured?.style).toMatchObject({ text: { fontSize: 33 }, layout: { horizontalAlign: 'left' } })
})

test.each<[string, Partial<SermonProjectionSlide>, object, number]>([
  ['points start hidden', { projectionType: 'points' }, {}, 0],
  ['other pages start shown', { projectionType: 'custom' }, {}, 3],
  [
    'a count is held to the points',
    { projectionType: 'points' },
    { _revealedCountByProjection: { 0: 7 } },
    3,
  ],
  ['the count of old files is for other pages', { projectionType: 'custom' }, { _revealedCount: 1 }, 1],
  ['and not for points', { projectionType: 'points' }, { _revealedCount: 1 }, 0],
])('sermon: %s', (_name, page, fields, revealedCount) => {
  const slide = { ...sermon('a', [{ ...page, items: ['a', 'b', 'c'] }]), ...fields }
  expect(show(slide)?.sermonReveal).toEqual({ enabled: true, items: ['a', 'b', 'c'], revealedCount })
})

test('only a heading page has its own title', () => {
  const page = { title: 'Grace', content: 'text' }
  expect(show(sermon('a', [{ ...page, projectionType: 'heading' }]))?.title).toBe('Grace')
  expect(show(sermon('a', [{ ...page, projectionType: 'custom' }]))?.title).toBe('Sermon a')
})

test('a quoted verse stands left like a reading, unless its sermon or page says otherwise', () => {
  const place = (page: Partial<SermonProjectionSlide>, fields = {}) =>
    show({ ...sermon('a', [page]), ...fields }, DEFAULT_OUTPUT)?.style.layout.horizontalAlign
  const standing = (horizontalAlign: 'center' | 'right') => ({ style: { layout: { horizontalAlign } } })
  expect(place({ projectionType: 'heading' })).toBe('center')
  expect(place({ projectionType: 'verse' })).toBe('left')
  expect(place({ projectionType: 'verse' }, standing('right'))).toBe('right')
  expect(place({ projectionType: 'verse', ...standing('center') })).toBe('center')
})

test('a title page names the speaker below the title, once', () => {
  const page = { projectionType: 'title', title: 'Grace' } as const
  expect(show(sermon('a', [{ ...page, subtitle: 'Lydia | 8 March' }]))?.content).toBe('Lydia | 8 March')
  expect(show(sermon('a', [page]))?.content).toBe('')
})

test("the item's widgets come before the programme's", () => {
  openProgram({
    program: [notice('a', { widgets: [clock('own')] })],
    globalWidgets: [clock('1'), clock('2')],
  })
  expect(pageOn()?.widgets?.map((widget) => widget.id)).toEqual(['own', '1', '2'])
})

test('the style of what is being worked on', () => {
  const { getCurrentStyle, getSectionStyleForDesign, setCreationDraft, setActiveProfile } = openProgram({
    program: [song('s', [{ content: 'x', style: blue }])],
    profiles: [stage],
    designingSectionIndex: 0,
  })
  expect(getSectionStyleForDesign()).toBe(blue)
  setActiveProfile('stage')
  expect(getSectionStyleForDesign()).toBe(red)
  expect(getCurrentStyle().text.fontSize).toBe(99)
  // A page that uses this as a selector would draw for ever if it got a new object each time.
  expect(getCurrentStyle()).toBe(getCurrentStyle())
  setCreationDraft({ ...bible('b'), id: '__creation_draft__' })
  expect(getCurrentStyle()).toMatchObject({ text: { fontSize: 99 }, layout: { horizontalAlign: 'left' } })
})

test('what is typed is shown only where the outputs follow it, and no more after a cancel', () => {
  openProgram({ program: [song('a', ['x', 'y'], 1), notice('b')] })
  const shown = () => pageOn()
  const before = shown()
  held().startEditing('a')
  expect(shown()).toEqual(before)
  held().updateEditingDraft({ title: 'Typed', sections: ['new'] })
  expect(shown()).toEqual(before)
  held().setWatchers({ isProjecting: true, isFollowed: true })
  expect(shown()).toMatchObject({ title: 'Typed', content: 'new', slideIndex: 0, totalSlides: 1 })
  held().stopEditing()
  expect(shown()).toEqual(before)
  // Whoever opens the form of another item has that one in hand.
  held().startEditing('b')
  held().updateEditingDraft({ title: 'Typed' })
  expect(shown()).toMatchObject({ type: 'announcement', title: 'Typed' })
})
