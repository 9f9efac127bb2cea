// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnnouncementSlide, LyricsSlide } from '../../../bridge/records/program'
import { held, notice, openProgram, pageOn, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import i18n from '../../texts'
import { button, closeEditor, field, press, show, type } from '../../ui/form.fixture'
import { showSampleSong } from '../onboarding/sample-song'
import { AnnouncementEditor } from './AnnouncementEditor'
import { restoreDrafts } from './form-drafts'
import { LyricsEditor } from './LyricsEditor'

/**
 * Moves the fake clock inside act, so that React has handled what the timers set off before the
 * test looks.
 */
const pause = (ms: number) => act(async () => vi.advanceTimersByTime(ms))

/**
 * Hands the edited item from the store to the form, so startEditing in a test reaches the form as
 * it does through a parent. The cast checks nothing: a test must open a song here.
 */
function Songs() {
  return (
    <LyricsEditor editingSlide={useProgramStore((state) => state.getEditingSlide()) as LyricsSlide | null} />
  )
}

function Notices() {
  const editingSlide = useProgramStore((state) => state.getEditingSlide()) as AnnouncementSlide | null
  return <AnnouncementEditor editingSlide={editingSlide} />
}

// The store isn't reset here, so each test begins with openProgram. The fake clock has to run
// before a form is shown, or its delays would be real.
beforeEach(() => {
  vi.stubGlobal('church', { onEscape: () => {} })
  vi.useFakeTimers()
})
afterEach(async () => {
  // The form closes while the clock is still fake, the one its timers were started on.
  await closeEditor()
  vi.useRealTimers()
})

test('a song shows in the preview once the typing rests, and is added from there', async () => {
  openProgram({ program: [song('a', ['A'])] })
  await show(<Songs />)
  await type('Song Name', ' Lamp ')
  await type('Lyrics', 'One\n   \n\nTwo')
  // The preview follows 50 ms after the last key: at 49 there is no draft yet. The line of blanks
  // parts the sections like an empty one, and the title loses its outer spaces.
  await pause(49)
  expect(held().creationDraft).toBeNull()
  await pause(1)
  const lamp = { type: 'lyrics', title: 'Lamp', sections: ['One', 'Two'], currentSection: 0 }
  expect(held().creationDraft).toMatchObject(lamp)

  // This typing is still waiting when the song is added. Once the 50 ms are over, it must not
  // bring the draft back.
  await type('Lyrics', 'One\n\nTwo')
  await press('Add to Program')
  await pause(50)
  expect(held()).toMatchObject({ currentIndex: 1, creationDraft: null, program: [{ id: 'a' }, lamp] })
  expect(field('Lyrics')?.value).toBe('')
})

test('an edit is live, and leaves nothing when it is cancelled', async () => {
  const stored = { ...song('a', ['A', { content: 'B', label: '女声' }]), placeholder: true }
  openProgram({ program: [stored] })
  await show(<Songs />)
  await act(async () => held().startEditing('a'))
  expect(field('Lyrics')?.value).toBe('A\n\nB')
  await type('Lyrics', 'A\n\nB2 ')
  await pause(50)
  // The rewritten second section keeps its label, and the program itself stays as stored until
  // Done.
  expect(held().editingDraft?.sections).toEqual(['A', { content: 'B2', label: '女声' }])
  expect(held().program).toEqual([stored])

  await press('Cancel')
  expect(held()).toMatchObject({ program: [stored], editingSlideId: null, editingDraft: null })
  expect(field('Lyrics')?.value).toBe('')

  await act(async () => held().startEditing('a'))
  // Done comes without a pause, so it has to save what stands in the field and not wait for the
  // preview.
  await type('Lyrics', 'A\n\nB3')
  await press('Done')
  expect(held().program[0]).toMatchObject({
    sections: ['A', { content: 'B3', label: '女声' }],
    placeholder: false,
  })
})

test('what was left in a form is seen by nobody who watches before the typing goes on', async () => {
  openProgram({ program: [notice('a')], isProjecting: true, isFollowed: true })
  const seen = () => pageOn()?.title
  await show(<Notices />)
  await act(async () => held().startEditing('a'))
  await type('Title', 'Te')
  await pause(50)
  expect(seen()).toBe('Te')
  // Ends the editing without Cancel, so the form may keep what was typed. Opened again, "Te" is
  // back in the field and in the draft, but the screen shows the stored "Notice a" until the next
  // typing.
  await act(async () => held().stopEditing())
  await act(async () => held().startEditing('a'))
  expect(field('Title')?.value).toBe('Te')
  expect(held().editingDraft?.title).toBe('Te')
  expect(seen()).toBe('Notice a')
  await type('Title', 'Tea')
  await pause(50)
  expect(seen()).toBe('Tea')
})

// The form was opened on an empty song and the words come from outside it. It has to take them up,
// or Done would save the empty fields over them.
test('an empty song that the tour fills while it is open shows its words in the form', async () => {
  openProgram({ program: [{ ...song('a', []), placeholder: true }] })
  await show(<Songs />)
  await act(async () => held().startEditing('a'))
  await act(async () => showSampleSong(i18n.getFixedT('en', 'onboarding')))
  expect(field('Song Name')?.value).toBe('Amazing Grace')
  expect(field('Lyrics')?.value).toMatch(/^Amazing grace/)
  await press('Done')
  expect(held()).toMatchObject({ editingSlideId: null, program: [{ title: 'Amazing Grace' }] })
})

test('half a notice is seen but can’t be added, and keeps the look it was given', async () => {
  openProgram({ program: [notice('a')] })
  await show(<Notices />)
  await type('Title', 'Tea')
  await pause(50)
  expect(held().creationDraft).toMatchObject({ title: 'Tea', content: '' })
  expect(button('Add to Program')?.disabled).toBe(true)

  const style = { text: { fontSize: 80 } }
  // The look is set in the store and not through the form. The next typing has to change the title
  // within that draft, since building it anew would lose the style.
  await act(async () => held().setCreationDraft({ ...held().creationDraft!, style }))
  await type('Title', 'Tea time')
  await pause(50)
  expect(held().creationDraft).toMatchObject({ title: 'Tea time', style })

  await press('Cancel')
  // Cancel asks first when a new item would be thrown away.
  await press('OK')
  expect(held().creationDraft).toBeNull()
  expect(field('Title')?.value).toBe('')
  await type('Title', 'Tea')
  // Closes the form with the typing still waiting. The 50 ms that follow must not leave a draft of
  // a form that is gone.
  await closeEditor()
  await pause(50)
  expect(held().creationDraft).toBeNull()
})

test('a new item that comes back after a crash leaves the preview to the service until somebody goes on writing', async () => {
  openProgram({ program: [notice('a')] })
  // The draft has to be there before the form is shown. It fills the fields alone, and the first
  // typing then brings the whole of it to the preview, the untouched "At ten" included.
  restoreDrafts({ 'new announcement': { fields: { title: 'Tea', content: 'At ten' } } })
  await show(<Notices />)
  await pause(50)
  expect(field('Title')?.value).toBe('Tea')
  expect(held().creationDraft).toBeNull()
  await type('Title', 'Tea time')
  await pause(50)
  expect(held().creationDraft).toMatchObject({ title: 'Tea time', content: 'At ten' })
})
