// @vitest-environment happy-dom
import { beforeAll, expect, test } from 'vitest'
import type { ImportedBackground } from '../../../bridge/records'
import i18n from '../../texts'
import {
  addPages,
  clearReferences,
  clearSelection,
  deleteCurrent,
  deleteSelected,
  duplicateCurrent,
  makeTitle,
  moveCurrent,
  movePage,
  moveSelected,
  openPages,
  type PageList,
  replacePages,
  selectAll,
  selectRange,
  type TitleRule,
  toggleSelected,
  toImagePage,
} from './image-pages'
import { toExternalImagePage } from './picture-files'

/**
 * The index given here doesn't matter: `openPages` and `addPages` number the pages anew.
 */
const external = (name: string) => toExternalImagePage(`/photos/${name}`, 0)

/** Pages named by letters, e.g. `a [b] >c* d`: b and c selected, c current, the anchor on c. */
function read(text: string): PageList {
  // An empty text gives no words and so an empty list, not one page without a name.
  const words = text.split(' ').filter(Boolean)
  const find = (mark: string) => words.findIndex((word) => word.includes(mark))
  return {
    ...openPages(
      words.map((word) => external(word.replace(/\W/g, ''))),
      find('>'),
    ),
    selection: words.flatMap((word, position) => (word.includes('[') ? [position] : [])),
    anchor: find('*') < 0 ? null : find('*'),
  }
}

/**
 * The reverse of `read`, so that a result can be compared as text. Marks come in a fixed order, as
 * in `>[a]*`, and the expected texts have to keep to it.
 */
function write({ pages, currentPage, selection, anchor }: PageList): string {
  // Checked for each row of the table: whatever a change does, the pages must be numbered from 0
  // without gaps.
  expect(pages.map(({ index }) => index)).toEqual([...pages.keys()])
  const mark = (name: string, position: number) =>
    (position === currentPage ? '>' : '') +
    (selection.includes(position) ? `[${name}]` : name) +
    (position === anchor ? '*' : '')
  return pages.map(({ imageUrl }, position) => mark(imageUrl.slice('/photos/'.length), position)).join(' ')
}

// Each row gives a change, the list before and the list after. In 'move to the start' the block is
// 2 and 4 and the others are 0, 1 and 3, so the new order is 2, 4, 0, 1, 3: b, at 1 before, is now
// at 3, and both the current page and the anchor follow it. In 'delete the selected' one kept page
// stands before the current one, so position 1 becomes current, which is d; the anchor goes,
// although its page stays.
test.each<[string, (list: PageList) => PageList, string, string]>([
  ['add to none', (list) => addPages(list, [external('a'), external('b')]), '', '>a b'],
  ['add to some', (list) => addPages(list, [external('c')]), 'a >[b]*', 'a >[b]* c'],
  ['move to the start', (list) => moveSelected(list, 'start'), 'a >b* [c] d [e]', '[c] [e] a >b* d'],
  ['move to the end', (list) => moveSelected(list, 'end'), 'a [b]* >c [d] e', 'a >c e [b]* [d]'],
  ['move before', (list) => moveSelected(list, 'beforeCurrent'), '[a] b >c d [e]*', 'b [a] [e]* >c d'],
  ['move after', (list) => moveSelected(list, 'afterCurrent'), '[a] b >c d [e]', 'b >c [a] [e] d'],
  ['move after itself', (list) => moveSelected(list, 'afterCurrent'), '[a] >[b] c', '[a] >[b] c'],
  ['delete the selected', deleteSelected, 'a [b] >[c] d* e', 'a >d e'],
  ['delete selected ones before', deleteSelected, '[a] [b] c >d', 'c >d'],
  ['delete the selected end', deleteSelected, 'a [b] >[c]', '>a'],
  ['delete all selected', deleteSelected, '>[a]* [b]', ''],
  ['delete the current', deleteCurrent, 'a >[b]* [c]', 'a >[c]'],
  ['delete the last', deleteCurrent, '[a] b* >c', '[a] >b*'],
  ['delete before the anchor', deleteCurrent, '>a b [c]*', '>b [c]*'],
  ['delete the only one', deleteCurrent, '>[a]', ''],
  ['duplicate', duplicateCurrent, '[a]* >[b] [c]', '[a] [b] >b* [c]'],
  ['move left', (list) => moveCurrent(list, -1), '[a]* >b c', '>b [a]* c'],
  ['move right at the end', (list) => moveCurrent(list, 1), 'a >b', 'a >b'],
  ['drag', (list) => movePage(list, 0, 2), '[a]* >b c [d]', '>b c [a]* [d]'],
  ['toggle on', (list) => toggleSelected(list, 0), '>a [b]*', '>[a]* [b]'],
  ['toggle off', (list) => toggleSelected(list, 1), '>a [b]', '>a b*'],
  ['range', (list) => selectRange(list, 0), '>a b [c]* [d]', '>[a] [b] [c]* [d]'],
  ['range without anchor', (list) => selectRange(list, 1), '>a b', '>a [b]*'],
  ['select all', selectAll, 'a >b', '[a]* >[b]'],
  ['select none', clearSelection, '[a]* >b', 'a >b'],
])('%s', (_name, change, before, after) => {
  expect(write(change(read(before)))).toBe(after)
})

test('the selection is in page order, except after dragging', () => {
  expect(toggleSelected(read('>a b [c]'), 0).selection).toEqual([0, 2])
  // After the swap the followed positions are 1 and 0; `moveCurrent` sorts them.
  expect(moveCurrent(read('[a] >[b]'), -1).selection).toEqual([0, 1])
  // The order becomes 1, 2, 0, so a is found at 2 and c at 1. `movePage` leaves them unsorted, and
  // a title made from the selection would still begin with a.
  expect(movePage(read('>[a] b [c]'), 0, 2).selection).toEqual([2, 1])
})

/**
 * Has no thumbnail path, so a page made from it uses the picture itself as its thumbnail.
 */
const picture = {
  id: 'user:image:1',
  localPath: 'user:image/a_1.jpg',
  width: 4,
  height: 3,
} as ImportedBackground

test('a copied picture takes the place that its page has by now', () => {
  const list = read('>a b c')
  const replacements = [
    { old: list.pages[0], page: toImagePage(picture, 0) },
    { old: list.pages[1], page: toImagePage(picture, 1) },
  ]
  // Dragging gives b, c, a, and deleting the current page leaves c, a. The first replacement
  // doesn't find its old page at index 0 any more and looks it up at 1; the second finds b nowhere
  // and is dropped.
  const changed = replacePages(deleteCurrent({ ...movePage(list, 0, 2), currentPage: 0 }), replacements)
  expect(changed.pages.map(({ imageUrl }) => imageUrl)).toEqual(['/photos/c', 'user:image/a_1.jpg'])
  expect(changed.pages[1]).toMatchObject({ index: 1, resourceId: 'user:image:1', storageMode: 'managed' })
})

test('without references a page still shows its picture', () => {
  // Everything is selected first, because `clearReferences` leaves unselected pages as they are.
  const list = selectAll(openPages([toImagePage(picture, 0)], 0))
  expect(clearReferences(list).pages).toEqual([
    {
      index: 0,
      imageUrl: 'user:image/a_1.jpg',
      thumbnailUrl: 'user:image/a_1.jpg',
      storageMode: 'managed',
      width: 4,
      height: 3,
    },
  ])
})

// The title of an empty set is expected in English below. The hook runs before the first test of
// the file, wherever it stands.
beforeAll(() => i18n.changeLanguage('en'))

// A selection is named in its own order: [2, 1] gives 'c ~ b'. Equal names are written once, and a
// single selected page gets its own name even under 'count'. Of 'image_0123abcd_0123abcd' both
// digest parts go, since the suffix may be repeated.
test.each<[TitleRule, readonly string[], readonly number[], string]>([
  ['first-file', ['a.jpg', 'b.png'], [], 'a'],
  ['first-last', ['a.jpg', 'b.png', 'c.jpg'], [], 'a ~ c'],
  ['first-last', ['a.jpg', 'b.png', 'c.jpg'], [2, 1], 'c ~ b'],
  ['first-last', ['x.jpg', 'x.png'], [], 'x'],
  ['count', ['a.jpg', 'b.png'], [], '2 pictures'],
  ['count', ['a.jpg', 'b.png'], [1], 'b'],
  ['count', [], [], 'Image Show'],
  ['first-last', ['a_0123abcd.jpg', 'image_0123abcd_0123abcd.png'], [], 'a ~ image'],
])('the title by %s of %j', (rule, names, selection, title) => {
  // The source path begins with 'user:', and only for such pages is the library's suffix cut off.
  const copies = names.map((name) => toImagePage({ ...picture, localPath: `user:image/${name}` }, 0))
  // The selection is set directly, because `toggleSelected` would sort [2, 1] into page order.
  const list = { ...openPages(copies, 0), selection }
  expect(makeTitle(list, rule, (count) => `${count} pictures`)).toBe(title)
})
