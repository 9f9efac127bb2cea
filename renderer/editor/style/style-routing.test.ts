/*
 * Checks where an edited style ends up: in a new item, an item, an output, an item on one output,
 * or the default. Each test opens a program in the real store, reads the style on show, sends a
 * changed one through the routing functions and looks at what was stored. The cases rely on stored
 * styles holding only differences from the level below. The last group does the same for single
 * sections and sermon pages.
 */
import { describe, expect, test } from 'vitest'
import type { SlideStyle } from '../../../bridge/records/style'
import { bible, notice, openProgram, output, sermon, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { DEFAULT_STYLE } from '../../program/style'
import {
  clearProfileSlideOverride,
  clearSlideStyle,
  editingContext,
  resetStyleParts,
  routeSectionStyle,
  routeStyle,
  shownStyle,
  storedStyles,
} from './style-routing'

/**
 * Read anew at each call, because a state taken before an edit would still show the old values.
 */
const store = () => useProgramStore.getState()
const size = (fontSize: number) => ({ text: { fontSize } })
/**
 * Edits as the panel does: it takes the whole style on show, changes one field and hands all of it
 * back.
 */
const setSize = (fontSize: number) => {
  const shown = shownStyle()
  routeStyle({ ...shown, text: { ...shown.text, fontSize } })
}
const overrides = () => store().profiles[0].styleOverrides
const picture = { type: 'image', path: 'sky.jpg' } as const

describe('an edited style', () => {
  test('of an item keeps only what differs, and nothing when nothing does', () => {
    openProgram({ program: [bible('b')] })
    // The left alignment belongs to the base of a Bible item, so it must not turn up in the stored
    // difference below.
    expect(shownStyle().layout.horizontalAlign).toBe('left')
    setSize(60)
    expect(store().program[0].style).toEqual(size(60))
    expect([editingContext(), storedStyles().hasSlideStyle]).toEqual([
      { type: 'slide', slideName: 'Bible b' },
      true,
    ])
    // 48 is the default size, so nothing differs any more and the style key itself has to go.
    setSize(48)
    expect(store().program[0]).not.toHaveProperty('style')
  })

  test('without an item becomes the default whole', () => {
    openProgram({ program: [], currentIndex: -1 })
    setSize(60)
    expect(store().defaultStyle).toEqual({ ...DEFAULT_STYLE, text: { ...DEFAULT_STYLE.text, fontSize: 60 } })
    expect(editingContext()).toEqual({ type: 'default' })
  })

  // The output's own style is rewritten as a whole, so the styles of single items have to be
  // carried over into it.
  test('of an output leaves the default and the single items alone', () => {
    const slideOverrides = { n: size(20) }
    const profiles = [output('p', { styleOverrides: { slideOverrides } })]
    openProgram({ program: [notice('n')], currentIndex: -1, profiles, activeProfileId: 'p' })
    setSize(60)
    expect(overrides()).toEqual({ ...size(60), slideOverrides })
    expect(store().defaultStyle).toBe(DEFAULT_STYLE)
    expect(editingContext()).toEqual({ type: 'profile', profileName: 'p' })
  })

  // Four sizes lie over each other: the item has 50, the output 70, and the item on that output
  // 80, which is shown.
  test('of an item on one output is measured against what the item shows there', () => {
    const sectionOverrides = { 0: size(9) }
    const styleOverrides = { ...size(70), slideOverrides: { s: { ...size(80), sectionOverrides } } }
    const profiles = [output('p', { styleOverrides })]
    openProgram({ program: [{ ...song('s', ['a']), style: size(50) }], profiles, activeProfileId: 'p' })
    expect(shownStyle().text.fontSize).toBe(80)
    setSize(90)
    expect(overrides()?.slideOverrides?.s).toEqual({ ...size(90), sectionOverrides })
    // 70 is what the item would show there anyway, so its own size is dropped. The section styles
    // stay until the whole override is cleared.
    setSize(70)
    expect(overrides()?.slideOverrides?.s).toEqual({ sectionOverrides })
    clearProfileSlideOverride()
    expect(overrides()).toEqual(size(70))
    expect(store().program[0].style).toEqual(size(50))
  })

  test.each([-1, 0])(
    'of a small output leaves the margins that had to shrink there (item %i)',
    (currentIndex) => {
      // These margins are too wide for the small output, where 762 is shown as 411.
      const layout = { ...DEFAULT_STYLE.layout, paddingLeft: 187, paddingRight: 762 }
      const defaultStyle: SlideStyle = { ...DEFAULT_STYLE, layout }
      const profiles = [output('p')]
      openProgram({ program: [notice('n')], currentIndex, defaultStyle, profiles, activeProfileId: 'p' })
      expect(shownStyle().layout.paddingRight).toBe(411)
      setSize(60)
      // Only the size is stored. The edit is compared with the margins as they were shrunk;
      // compared with the original 762, the 411 would be kept as if somebody had chosen it.
      expect(overrides()).toEqual(currentIndex < 0 ? size(60) : { slideOverrides: { n: size(60) } })
    },
  )

  test('without a background takes it away on that output only', () => {
    const defaultStyle: SlideStyle = { ...DEFAULT_STYLE, background: picture }
    openProgram({ program: [notice('n')], defaultStyle, profiles: [output('p')], activeProfileId: 'p' })
    routeStyle({ ...shownStyle(), background: null })
    // Here null is a value of its own, meaning no background, while a missing key would let the
    // picture from below through.
    expect(overrides()?.slideOverrides).toEqual({ n: { background: null } })
    expect(shownStyle().background).toBeNull()
    store().setActiveProfile(null)
    expect(shownStyle().background).toEqual(picture)
  })

  test('of a new item goes to that item, whatever output is open', () => {
    const profiles = [output('p', { styleOverrides: size(70) })]
    openProgram({ program: [notice('n')], profiles, activeProfileId: 'p', creationDraft: notice('new') })
    // The page uses this as a snapshot, so two calls without a change between them must give the
    // very same object.
    expect(shownStyle()).toBe(shownStyle())
    // The 70 of the open output doesn't reach a new item, which shows the default 48.
    expect(shownStyle().text.fontSize).toBe(48)
    setSize(60)
    expect(store().creationDraft?.style).toEqual(size(60))
    expect([store().program, store().profiles]).toEqual([[notice('n')], profiles])
    expect(editingContext()).toEqual({ type: 'slide', slideName: 'Notice new' })
    // Resetting the layout must leave the text alone.
    resetStyleParts(['layout'])
    expect(store().creationDraft?.style).toEqual(size(60))
    clearSlideStyle()
    expect(store().creationDraft).toEqual(notice('new'))
  })
})

// Only what the output holds for itself counts. Its styles of single items are offered for reset
// elsewhere.
test.each([
  ['a null background', { background: null }, true],
  ['styles of single items only', { slideOverrides: { n: size(1) } }, false],
])('an output with %s offers its reset: %j', (_name, styleOverrides, expected) => {
  openProgram({ profiles: [output('p', { styleOverrides })], activeProfileId: 'p' })
  expect(storedStyles().hasProfileOverride).toBe(expected)
})

describe('the style of a section', () => {
  const verse = (pmPos: number, splitPageTotal = 3) =>
    ({ projectionType: 'verse', pmPos, splitPageTotal }) as const
  // Pages 1, 2 and 4 share position 5 and so are parts of one passage. Page 3 is a verse at
  // another position, and page 0 is no verse.
  const pages = [{}, verse(5), verse(5), verse(8), verse(5)]

  test('reaches all pages of a long passage', () => {
    openProgram({ program: [sermon('s', pages)], designingSectionIndex: 2, profiles: [output('p')] })
    routeSectionStyle(size(60))
    const [slide] = store().program
    expect(slide.type === 'sermon' && slide.projectionSlides.map((page) => Boolean(page.style))).toEqual([
      false,
      true,
      true,
      false,
      true,
    ])
    // On an output the same three pages are written one by one, each under its own index.
    store().setActiveProfile('p')
    routeSectionStyle(size(70))
    expect(Object.keys(overrides()?.slideOverrides?.s.sectionOverrides ?? {})).toEqual(['1', '2', '4'])
    routeSectionStyle(undefined)
    // Clearing also reaches all three pages, and the item's entry stays behind empty.
    expect(overrides()?.slideOverrides).toEqual({ s: {} })
  })

  test('can be taken away again', () => {
    openProgram({ program: [song('s', ['a'])], designingSectionIndex: 0 })
    routeSectionStyle(size(60))
    routeSectionStyle(undefined)
    expect(store().program[0]).toEqual(song('s', ['a']))
  })

  // Index 5 lies beyond the two sections, as when the design was begun on a longer item. With an
  // output open, the routing finds no page to write; without one, the store must leave the item
  // unchanged.
  test.each([null, 'p'])('goes nowhere when the item has no such section (output %s)', (activeProfileId) => {
    const program = [song('s', ['a', 'b'])]
    openProgram({ program, designingSectionIndex: 5, profiles: [output('p')], activeProfileId })
    routeSectionStyle(size(60))
    expect([store().program, store().profiles]).toEqual([program, [output('p')]])
  })
})
