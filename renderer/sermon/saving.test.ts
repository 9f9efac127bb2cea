import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { SermonSavePayload, SermonWindowData } from '../../bridge/records'
import type { SermonProjectionSlide } from '../../bridge/records/program'
import { loadSermon } from './opening'
import { makePages } from './page-making'
import { SERMON_TEMPLATES } from './preaching/sermon-templates'
import { listenForItems } from './save-queue'
import { finishSermon, save } from './saving'
import { isChanged, useSermon } from './sermon-document'
import { beginWith, changeBody, changeMeta, toggleHidden, togglePinned } from './writing'

/** What the editor window holds: it takes saves in and answers a moment later, unless it has gone. */
let program: Map<string, SermonSavePayload>
/**
 * The item each draft has become, so that a second save without a slide id lands in the same item.
 */
let drafts: Map<string, string>
/**
 * While false, a save is refused at once and `program` stays as it is.
 */
let isEditorThere: boolean
/**
 * The listener that `listenForItems` hands over. Saves wait until it is called.
 */
let answer: (slideId: string, draftId: string) => void
/**
 * The last unsaved sermon reported outside the page, or null when nothing is unsaved.
 */
let draft: SermonSavePayload | null
/**
 * Answers the look-up of Bible verses. A test can replace it by one that never ends.
 */
let lookUp: () => Promise<unknown[]>
let stop: () => void

/**
 * Long enough to type or change the sermon while a save is under way, and far shorter than the
 * three seconds before an automatic save.
 */
const ANSWER_MS = 50

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  program = new Map()
  drafts = new Map()
  isEditorThere = true
  draft = null
  lookUp = async () => []
  vi.stubGlobal('church', {
    onSermonSlideIdUpdate: (listener: typeof answer) => {
      answer = listener
      return () => {}
    },
    saveSermonToProgram: async (payload: SermonSavePayload) => {
      // Thrown before the timer is set, so the save fails immediately and doesn't sit out the
      // queue's 15 seconds for an answer.
      if (!isEditorThere) throw new Error('No editor')
      setTimeout(() => {
        // Worked out when the answer is due. The payload's own id comes first, then the one its
        // draft got earlier, then a new one: with an empty `program` that is `item 0`.
        const id = payload.slideId ?? drafts.get(payload.draftId) ?? `item ${program.size}`
        drafts.set(payload.draftId, id)
        program.set(id, payload)
        answer(id, payload.draftId)
      }, ANSWER_MS)
    },
    getBibleVerses: () => lookUp(),
  })
  vi.stubGlobal('sermonDesk', {
    keepDraft: (unsaved: SermonSavePayload | null) => {
      draft = unsaved
    },
  })
  stop = listenForItems()
})
afterEach(async () => {
  // A sermon that was left is tried again every three seconds until it is taken. With the editor
  // still gone, running all timers would find no end.
  isEditorThere = true
  await vi.runAllTimersAsync()
  stop()
  vi.useRealTimers()
})

/**
 * A null `slideId` stands for a sermon that has no item in the running order yet.
 */
const data = (slideId: string | null, manuscript = '', projectionSlides: SermonProjectionSlide[] = []) =>
  ({
    mark: 'sunday',
    slideId,
    manuscript,
    projectionSlides,
    manuscriptFilePath: '',
    meta: null,
  }) satisfies SermonWindowData
/**
 * The async form lets promises settle between timers. A save needs this, as it awaits several
 * steps around its timers.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/**
 * Takes off the front matter, so that only the body is compared. Gives undefined for an item that
 * was never saved.
 */
const text = (id: string) => program.get(id)?.manuscript.replace(/^---[\s\S]*?---\n\n/, '')
const isDirty = () => isChanged(useSermon.getState())

test('whoever follows a sermon at its pauses has it from the start, and never the last one’s text', async () => {
  loadSermon(data('a', '# One'))
  expect(useSermon.getState()).toMatchObject({ settledBody: '# One', stats: { wordCount: 2 } })
  changeBody('# One and two')
  loadSermon(data('b', '# Three'))
  expect(useSermon.getState().settledBody).toBe('# Three')
  loadSermon(data('a', '# One'))
  // The text handed in is the old one, but the sermon was left with changes, and those win.
  expect(useSermon.getState()).toMatchObject({ settledBody: '# One and two', stats: { wordCount: 4 } })
  await wait(10_000)
})

test('what is typed is saved three seconds later, and not before', async () => {
  loadSermon(data('a', '# One'))
  expect(isDirty()).toBe(false)
  changeBody('# One!')
  await wait(2900)
  // Starts the three seconds anew: the save is now due at 5900 ms, not at 3000. At 5800 ms nothing
  // has gone out, and at 6000 ms the answer of 5950 ms is in.
  changeBody('# One!!')
  await wait(2900)
  expect(program.size).toBe(0)
  await wait(200)
  expect(text('a')).toBe('# One!!')
  expect(isDirty()).toBe(false)
})

test('nothing is written yet while a template stands there alone, and again when all is deleted', async () => {
  loadSermon(data('a'))
  const changes = [
    () => beginWith(SERMON_TEMPLATES.at(-1)!),
    () => changeMeta({ ...useSermon.getState().meta, title: '在光中行走' }),
    () => changeMeta({ ...useSermon.getState().meta, title: '' }),
    () => changeBody('神就是光'),
    () => changeBody(''),
  ]
  const places = []
  for (const change of changes) {
    change()
    // Covers the delay of 3000 ms and the answer after 50 ms, so each change is saved before the
    // next is made.
    await wait(4000)
    places.push(program.get('a')?.placeholder)
  }
  // The title alone counts as writing, and so does the body alone. Taking either away again brings
  // the placeholder back.
  expect(places).toEqual([true, undefined, true, undefined, true])
})

test('a new sermon becomes one item, however often it is saved', async () => {
  loadSermon(data(null))
  changeMeta({ title: '在光中行走' })
  // Both are asked for before the item has an id. The first answer writes the id into the shared
  // item, and the saves behind it carry it along.
  const saves = [save(), save()]
  changeBody('神就是光')
  saves.push(save())
  await wait(1000)
  await Promise.all(saves)
  expect([...program.keys()]).toEqual(['item 0'])
  expect(text('item 0')).toBe('神就是光')
  expect(useSermon.getState()).toMatchObject({ isInProgram: true, item: { slideId: 'item 0' } })
})

test('a new sermon whose page is lost with the browser goes on in the item that its last save became', async () => {
  // The editor took a save of this draft, but the page was gone before it heard the id. Only the
  // draft id still ties the two together.
  drafts.set('lost', 'item 0')
  loadSermon({ ...data(null, '神就是光'), draftId: 'lost' })
  // Nothing is changed here: a draft that comes back is saved by itself.
  await wait(4000)
  expect([...program.keys()]).toEqual(['item 0'])
})

test('another sermon whose page is lost before its first save hides nothing that was hidden of the last one', async () => {
  const [last, next] = ['以撒问父亲燔祭的羊羔在哪里', '保罗写信给罗马教会谈到患难'].map(
    (words) => `# 引言\n\n${words}`,
  )
  const page = {
    id: 'p',
    projectionType: 'heading',
    title: '引言',
    sourceLineStart: 0,
    sourceLineEnd: 0,
  } as const
  const hidden = { ...page, hidden: true }
  const isHidden = async (manuscript: string) => {
    // Both texts come with the same hidden page and the same slide id, and `decidedFor` names the
    // text for which it was hidden. Only the likeness of the texts can tell the cases apart.
    loadSermon({ ...data('a', manuscript, [hidden]), draftId: manuscript, decidedFor: last })
    makePages()
    await wait(4000)
    return program.get('a')?.projectionSlides[0].hidden === true
  }
  // One more character is still the same sermon, so its page stays hidden. The other text shares
  // just the heading, and its page is shown.
  expect([await isHidden(`${last}呢`), await isHidden(next)]).toEqual([true, false])
})

test('ten quick changes of the sermon leave each text in its own item', async () => {
  // The fifth sermon is a new one, in the midst of nine that have their items.
  const ids = Array.from({ length: 10 }, (_, index) => (index === 4 ? null : `s${index}`))
  for (const id of ids) {
    loadSermon(data(id, 'old'))
    changeBody(`text of ${id}`)
    // Shorter than the 50 ms of an answer, so the next sermon is loaded while saves of earlier
    // ones are still open.
    await wait(30)
  }
  await wait(10_000)
  const texts = Object.fromEntries([...program.keys()].map((id) => [id, text(id)]))
  const expected = ids.map((id) => [id ?? 'item 4', `text of ${id}`])
  // The texts are compared without their ids, since the new sermon's id is given out by the stub.
  // The known ids are checked one by one below.
  expect(Object.values(texts).sort()).toEqual(expected.map(([, words]) => words).sort())
  for (const id of ids) if (id) expect(texts[id]).toBe(`text of ${id}`)
})

test('coming back before the editor has the last words goes on with them', async () => {
  loadSermon(data('a', 'old'))
  changeBody('new')
  loadSermon(data('b', 'other'))
  // Sent before the editor got the save.
  loadSermon(data('a', 'old'))
  expect(useSermon.getState().body).toBe('new')
  changeBody('newer')
  await wait(10_000)
  expect(text('a')).toBe('newer')
  // It was loaded but never changed, so leaving it saves nothing.
  expect(program.has('b')).toBe(false)
})

test('without an editor the text stays unsaved, is tried again, and is known outside this page', async () => {
  loadSermon(data('a', 'old'))
  isEditorThere = false
  changeBody('new')
  // The failure reaches the caller, and a new try is set for three seconds later all the same.
  await expect(save()).rejects.toThrow()
  expect(isDirty()).toBe(true)
  await wait(600)
  expect(draft).toMatchObject({ slideId: 'a', manuscript: expect.stringContaining('new') })
  // The unsaved sermon is now tried on its own, at once and after 3 seconds, both in vain. The
  // editor is back after 5, and the try at 6 seconds succeeds.
  loadSermon(data('b', 'other'))
  await wait(5000)
  isEditorThere = true
  await wait(5000)
  expect(text('a')).toBe('new')
})

test('what can’t be saved keeps nothing else from being saved', async () => {
  loadSermon(data('a', 'old'))
  changeBody('new')
  isEditorThere = false
  loadSermon(data('b', 'other'))
  await wait(2000)
  changeBody('another')
  // The queue has to go on after a failure. The first sermon is tried again 3 and 6 seconds after
  // it was left, this one at 5, and the editor is back at 3.5.
  await expect(save()).rejects.toThrow()
  await wait(1500)
  isEditorThere = true
  await wait(5000)
  expect([text('a'), text('b')]).toEqual(['new', 'another'])
  expect(draft).toBeNull()
})

describe('closing', () => {
  test('saves at once, also what is typed meanwhile', async () => {
    loadSermon(data('a', 'old'))
    changeBody('new')
    const closed = finishSermon()
    await wait(20)
    // The first save is composed but not answered. Its revision is then no longer the newest, so
    // closing saves once more.
    changeBody('newer')
    // Less than the three seconds of an automatic save: only the closing itself can have saved the
    // text.
    await wait(1000)
    await closed
    expect(text('a')).toBe('newer')
  })

  test('doesn’t wait for Scripture that nobody finds', async () => {
    lookUp = () => new Promise(() => {})
    loadSermon(data('a', 'old'))
    changeBody('> 约翰福音 3:16')
    const closed = finishSermon()
    // Closing gives a look-up two seconds and then saves the pages as they are, here with the
    // reference as title.
    await wait(3000)
    await closed
    expect(program.get('a')?.projectionSlides).toMatchObject([{ title: '约翰福音 3:16' }])
  })
})

test('pages are hidden, pinned and given free again', async () => {
  loadSermon(data('a', '# One\n\n# Two'))
  toggleHidden(1)
  expect(togglePinned(5, 'a < b')).toBe('pinned')
  const { projectionSlides } = useSermon.getState()
  expect(projectionSlides.map(({ title, hidden }) => [title, hidden])).toEqual([
    ['One', undefined],
    ['Two', true],
    ['a &lt; b', undefined],
  ])
  // The text finds the pinned page, whatever the number: it was pinned with 5 and is freed with 7.
  expect(togglePinned(7, 'a < b')).toBe('unpinned')
  await wait(10_000)
  // The hidden page has stayed hidden through the making of pages that comes before a save.
  expect(program.get('a')?.projectionSlides.map(({ hidden }) => hidden)).toEqual([undefined, true])
})
