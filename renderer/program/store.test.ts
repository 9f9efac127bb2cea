import { afterEach, describe, expect, test, vi } from 'vitest'
import type { LyricsSection, LyricsSlide, Slide } from '../../bridge/records/program'
import { LAYOUT_STORAGE_KEY, readLayoutFlags } from './layout-flags'
import {
  bible,
  deck,
  held,
  notice,
  openProgram,
  output,
  screens,
  sermon,
  song,
  steer,
  video,
} from './samples.fixture'
import { useProgramStore } from './store'

const order = () =>
  held()
    .program.map((slide) => slide.id)
    .join('')
const notices = (ids: string) => [...ids].map((id) => notice(id))

describe('the running order', () => {
  test.each([
    ['an item before the current one moves behind it', 0, 2, 1, 'bcade', 0],
    ['an item behind the current one moves before it', 2, 0, 1, 'cabde', 2],
    ['the current item itself moves', 1, 3, 1, 'acdbe', 3],
    ['a drop behind the last item', 0, 5, 0, 'bcdea', 4],
    ['a move that doesn’t pass the current item', 3, 4, 1, 'abced', 1],
  ])('%s', (_name, from, to, currentIndex, expected, current) => {
    openProgram({ program: notices('abcde'), currentIndex }).moveSlide(from, to)
    expect([order(), held().currentIndex, held().isDirty]).toEqual([expected, current, true])
  })

  test('a move from a row that is gone changes nothing', () => {
    openProgram({ program: notices('ab') }).moveSlide(7, 0)
    expect(held().isDirty).toBe(false)
  })

  test.each([
    ['the last item while it is current', 'abc', 2, 'c', 1],
    ['the only item', 'a', 0, 'a', -1],
    ['an item before the current one', 'abc', 1, 'a', 0],
    ['the current item', 'abc', 1, 'b', 1],
  ])('removing %s', (_name, ids, currentIndex, id, expected) => {
    openProgram({ program: notices(ids), currentIndex }).removeSlide(id)
    expect(held().currentIndex).toBe(expected)
  })

  test('an item takes its looks on the outputs along when it is copied or removed', () => {
    const slideOverrides = { a: { text: { fontSize: 9 } } }
    const { duplicateSlide, removeSlide } = openProgram({
      program: [{ ...song('a', ['1', '2', '3'], 2), note: 'from a newer version' } as Slide, notice('b')],
      currentIndex: 1,
      profiles: [output('stage', { styleOverrides: { slideOverrides } })],
    })
    duplicateSlide('a')
    const copy = held().program[1]
    expect(copy).toMatchObject({ title: 'Song a', currentSection: 0, note: 'from a newer version' })
    expect(held().currentIndex).toBe(2)
    expect(held().hasProfileSlideOverride('stage', copy.id)).toBe(true)
    removeSlide('a')
    removeSlide(copy.id)
    expect(held().profiles[0].styleOverrides).toEqual({})
  })

  test('new items', () => {
    const { addSlide, addSlides, insertPlaceholderSlide, loadTemplate } = openProgram({
      program: notices('a'),
    })
    addSlide({ ...bible('x'), style: { layout: { horizontalAlign: 'right' }, text: { fontSize: 9 } } })
    expect(held().program[1]).toMatchObject({
      style: { layout: { horizontalAlign: 'right', verticalAlign: 'center' }, text: { fontSize: 9 } },
    })
    expect([held().program[1].id === 'x', held().currentIndex]).toEqual([false, 1])
    const preached = { ...sermon('x', [{ hidden: true }, {}, {}]), currentProjectionIndex: 2 }
    addSlides([song('x', ['1', '2'], 1), deck('x', 3, 2), preached])
    expect(held().program.slice(2)).toMatchObject([
      { currentSection: 0 },
      { currentPage: 0 },
      { currentProjectionIndex: 1 },
    ])
    insertPlaceholderSlide('video', 'Opening', 0)
    expect(held().program[1]).toEqual({
      id: expect.stringMatching(/^[0-9a-z]{9}$/),
      type: 'video',
      title: 'Opening',
      placeholder: true,
      filePath: '',
      playbackState: video('x').playbackState,
    })
    loadTemplate([{ type: 'lyrics', title: 'Praise' }], false)
    expect(held().currentIndex).toBe(6)
    loadTemplate([{ type: 'lyrics', title: 'Praise' }], true)
    expect([held().program.length, held().currentIndex]).toEqual([1, 0])
  })

  test('new items leave a service that is on air where it is', () => {
    const { addSlide, insertPlaceholderSlide, loadTemplate, setWatchers } = openProgram({
      program: notices('ab'),
      currentIndex: 1,
    })
    setWatchers({ isProjecting: true })
    addSlide(notice('c'))
    insertPlaceholderSlide('video', 'Opening', 0)
    loadTemplate([{ type: 'lyrics', title: 'Praise' }], false)
    expect(held().program[held().currentIndex].id).toBe('b')
    openProgram({ program: [] }).setWatchers({ isProjecting: true })
    addSlide(notice('a'))
    expect(held().currentIndex).toBe(0)
  })

  test('text styles go to the selected items, beside what they have', () => {
    const own = { style: { text: { color: 'red' }, background: null } }
    const { selectAllSlides, toggleSlideSelection, batchUpdateTextStyle } = openProgram({
      program: [notice('a', own), notice('b'), notice('c')],
    })
    batchUpdateTextStyle({ fontSize: 60 })
    expect(held().isDirty).toBe(false)
    selectAllSlides()
    toggleSlideSelection('b')
    batchUpdateTextStyle({ fontSize: 60 })
    expect(held().program.map((slide) => slide.style)).toEqual([
      { text: { color: 'red', fontSize: 60 }, background: null },
      undefined,
      { text: { fontSize: 60 } },
    ])
  })
})

describe('lyrics sections', () => {
  const styled = { content: 'b', style: { text: { fontSize: 9 } } }
  type Edit = (store: ReturnType<typeof held>) => void
  test.each<[string, Edit, LyricsSection[], number]>([
    [
      'a label makes a record',
      (store) => store.updateSectionLabel('s', 0, '姊妹'),
      [{ content: 'a', label: '姊妹' }, styled, 'c'],
      1,
    ],
    ['everyone is no label', (store) => store.updateSectionLabel('s', 0, '合唱'), ['a', styled, 'c'], 1],
    [
      'without its style a section is text again',
      (store) => store.updateSectionStyle('s', 1),
      ['a', 'b', 'c'],
      1,
    ],
    [
      'new text keeps the style',
      (store) => store.updateSectionContent('s', 1, 'x'),
      ['a', { ...styled, content: 'x' }, 'c'],
      1,
    ],
    ['a place that doesn’t exist', (store) => store.updateSectionContent('s', 3, 'x'), ['a', styled, 'c'], 1],
    ['the shown section moves', (store) => store.moveSection('s', 1, 0), [styled, 'a', 'c'], 0],
    ['a move to nowhere', (store) => store.moveSection('s', 1, 3), ['a', styled, 'c'], 1],
    ['a copy stands behind', (store) => store.duplicateSection('s', 1), ['a', styled, styled, 'c'], 1],
    ['one before the shown one goes', (store) => store.deleteSection('s', 0), [styled, 'c'], 0],
    ['one behind it goes', (store) => store.deleteSection('s', 2), ['a', styled], 1],
  ])('%s', (_name, edit, sections, currentSection) => {
    edit(openProgram({ program: [song('s', ['a', styled, 'c'], 1)] }))
    expect(held().program[0]).toStrictEqual({ ...song('s', sections), currentSection })
    expect(held().isDirty).toBe(true)
  })

  test('the last one shown goes, but never the last there is', () => {
    const { deleteSection } = openProgram({ program: [song('s', ['a', 'b'], 1)] })
    deleteSection('s', 1)
    deleteSection('s', 0)
    expect(held().program[0]).toMatchObject({ sections: ['a'], currentSection: 0 })
  })

  test('a field of a newer version keeps the section a record', () => {
    const section = { content: 'a', label: '弟兄', key: 'G' }
    openProgram({ program: [song('s', [section])] }).updateSectionLabel('s', 0)
    expect((held().program[0] as LyricsSlide).sections[0]).toEqual({ content: 'a', key: 'G' })
  })
})

test.each<[string, (store: ReturnType<typeof held>) => void, string]>([
  ['moved', (store) => store.moveSection('a', 1, 0), 'b!ac'],
  ['copied', (store) => store.duplicateSection('a', 1), 'ab!b!c'],
  ['made room for', (store) => store.duplicateSection('a', 0), 'aab!c'],
  ['left alone while another goes', (store) => store.deleteSection('a', 0), 'b!c'],
  ['deleted', (store) => store.deleteSection('a', 1), 'ac'],
  ['written anew, like the whole song', (store) => store.updateSlide('a', { sections: [...'xyz'] }), 'xy!z'],
  ['written into a longer song', (store) => store.updateSlide('a', { sections: [...'xyabc'] }), 'xyab!c'],
  [
    'corrected with the one before it',
    (store) => store.updateSlide('a', { sections: ['a.', 'b.', 'c'] }),
    'a.b.!c',
  ],
])('the look that an output has for a section goes with it when it is %s', (_name, edit, expected) => {
  const style = { text: { color: 'red' } }
  const styleOverrides = { slideOverrides: { a: { sectionOverrides: { 1: style } } } }
  openProgram({ program: [song('a', [...'abc'])], profiles: [output('Hall', { styleOverrides })] })
  edit(held())
  const { program, profiles } = held()
  const looks = profiles[0].styleOverrides?.slideOverrides?.a?.sectionOverrides ?? {}
  const sections = (program[0] as LyricsSlide).sections.map((text, index) =>
    index in looks ? `${text}!` : text,
  )
  expect(sections.join('')).toBe(expected)
})

test('the parts of a long passage share one style', () => {
  const part = { projectionType: 'verse', pmPos: 7, splitPageTotal: 3 } as const
  const pages = [{}, part, { ...part, pmPos: 8 }, part, part, { ...part, splitPageTotal: undefined }]
  const { updateSermonProjectionStyleGroup } = openProgram({ program: [sermon('s', pages)] })
  const styledPages = () => {
    const [slide] = held().program
    return slide.type === 'sermon'
      ? slide.projectionSlides.flatMap((page, index) => (page.style ? [index] : []))
      : []
  }
  updateSermonProjectionStyleGroup('s', 3, { text: { fontSize: 9 } })
  expect(styledPages()).toEqual([1, 3, 4])
  updateSermonProjectionStyleGroup('s', 5, { text: { fontSize: 9 } })
  expect(styledPages()).toEqual([1, 3, 4, 5])
})

test('a film that is steered is nobody’s unsaved work', () => {
  openProgram({ program: [video('v')] })
  steer('v', { currentTime: 3, volume: 0.5 })
  expect(held().program[0]).toMatchObject({ playbackState: { currentTime: 3, volume: 0.5 } })
  expect(held().isDirty).toBe(false)
})

describe('the overview', () => {
  test.each([
    ['returns to the item before', 'abc', undefined, 1],
    ['finds it where it was moved to', 'cab', undefined, 2],
    ['keeps an item that was picked', 'abc', 2, 2],
    ['goes on with what follows one that was deleted', 'ac', undefined, 1],
    ['goes on with the last when nothing follows', 'a', undefined, 0],
    ['returns to nothing when all is deleted', '', undefined, -1],
  ])('%s', (_name, left, picked, expected) => {
    const { toggleOverviewMode, setCurrentIndex } = openProgram({ program: notices('abc'), currentIndex: 1 })
    toggleOverviewMode()
    expect(held().currentIndex).toBe(-1)
    useProgramStore.setState({ program: notices(left) })
    if (picked) setCurrentIndex(picked)
    toggleOverviewMode()
    expect([held().currentIndex, held().overviewMode]).toEqual([expected, false])
  })
})

test('songs of the ticked slots enter the programme', () => {
  const proposed = (songId: number, lyricsContent?: string) => ({
    songId,
    title: `Song ${songId}`,
    reason: '',
    confidence: 1,
    lyricsContent,
  })
  const slot = (slotId: string, songs: ReturnType<typeof proposed>[]) => ({
    slotId,
    slotName: slotId,
    songs,
    alternatives: [proposed(9)],
    checked: true,
  })
  const store = openProgram({ program: notices('a'), currentIndex: 0 })
  store.setArrangementResult({
    request: { inputText: '', templateId: '' },
    templateName: '',
    slots: [slot('praise', [proposed(1, 'a\r\n \r\nb\nc'), proposed(2)]), slot('reply', [proposed(3)])],
    intentJson: null,
    createdAt: '',
  })
  store.toggleArrangementSlot('reply')
  store.replaceArrangementSong('praise', 2, proposed(4))
  store.applyArrangementAsSlides()
  expect(held().program.slice(1)).toMatchObject([
    { title: 'Song 1', sections: ['a', 'b\nc'], placeholder: false },
    { title: 'Song 4', sections: [] },
  ])
  expect([held().currentIndex, held().arrangementResult]).toEqual([0, null])
})

describe('Bible screens that an edit made wrong are measured again', () => {
  const dirtyOutputs = () => {
    const [slide] = held().program
    const states = slide.type === 'bible' ? Object.entries(slide.framesByProfile ?? {}) : []
    return states.flatMap(([key, state]) => (state.dirty ? [key] : [])).join(' ')
  }
  type Edit = (store: ReturnType<typeof held>) => void
  test.each<[string, Edit, string]>([
    ['other verses', (store) => store.updateSlide('b', { passages: [] }), '__default__ stage hall'],
    [
      'the same verses saved again',
      (store) => store.updateSlide('b', { passages: structuredClone(bible('b').passages) }),
      '',
    ],
    [
      'a larger default text',
      (store) =>
        store.setDefaultStyle({ ...store.defaultStyle, text: { ...store.defaultStyle.text, fontSize: 60 } }),
      '__default__ stage',
    ],
    ['another colour', (store) => store.updateSlideStyle('b', { text: { color: 'red' } }), ''],
    ['another canvas', (store) => store.updateProfile('stage', { canvasWidth: 800 }), 'stage'],
    [
      'an override for this item',
      (store) => store.setProfileSlideOverride('stage', 'b', { layout: { paddingTop: 1 } }),
      'stage',
    ],
    [
      'an override for another item',
      (store) => store.setProfileSlideOverride('stage', 'x', { layout: { paddingTop: 1 } }),
      '',
    ],
    ['another place in the order', (store) => store.moveSlide(0, 1), ''],
  ])('after %s', (_name, edit, expected) => {
    const framesByProfile = { __default__: screens(2), stage: screens(2), hall: screens(2), gone: screens(2) }
    const hall = output('hall', { styleOverrides: { text: { fontSize: 70 } } })
    edit(openProgram({ program: [bible('b', framesByProfile)], profiles: [output('stage'), hall] }))
    expect(dirtyOutputs().replace(' gone', '')).toBe(expected)
  })
})

test('an action that changes nothing tells nobody, and other items stay the same objects', () => {
  const { setCurrentSection, navigateNext, stopEditing } = openProgram({
    program: [song('a', ['1', '2']), notice('b')],
  })
  const before = held()
  const listener = vi.fn()
  const stop = useProgramStore.subscribe(listener)
  setCurrentSection('a', 0)
  setCurrentSection('b', 1)
  stopEditing()
  expect(listener).not.toHaveBeenCalled()
  navigateNext()
  stop()
  expect(listener).toHaveBeenCalledOnce()
  expect(held().program[1]).toBe(before.program[1])
  expect(held().profiles).toBe(before.profiles)
})

describe('the panels’ places', () => {
  afterEach(() => vi.unstubAllGlobals())

  test('are kept in the page storage', () => {
    const stored = new Map<string, string>()
    vi.stubGlobal('localStorage', {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, value: string) => stored.set(key, value),
    })
    const { setEditorCollapsed, toggleBothCollapsed } = openProgram({})
    setEditorCollapsed(true)
    expect(readLayoutFlags()).toEqual({ editorCollapsed: true, stylePanelCollapsed: false })
    toggleBothCollapsed()
    expect(readLayoutFlags()).toEqual({ editorCollapsed: true, stylePanelCollapsed: true })
    toggleBothCollapsed()
    expect(stored.get(LAYOUT_STORAGE_KEY)).toBe('{"editorCollapsed":false,"stylePanelCollapsed":false}')
  })

  test.each(['not JSON', 'null', '7', undefined])('are the usual ones when %s is stored', (value) => {
    vi.stubGlobal('localStorage', { getItem: () => value ?? null })
    expect(readLayoutFlags()).toEqual({ editorCollapsed: false, stylePanelCollapsed: false })
  })
})
