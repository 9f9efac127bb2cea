import type { Slide } from '../../../bridge/records/program'
import { getHallIndex } from '../../program/hall'
import { findFilled } from '../../program/items'
import { selectSlide, stepInside } from '../../program/navigation'
import { isReplaced } from '../../program/replaced'
import { useProgramStore } from '../../program/store'
import { findTurn, isUnseen, type Press } from '../../program/turning'
import { finishTurn, isForLater, isProjecting, projectSoon, showSoon } from './on-air'

const programme = () => useProgramStore.getState()

/**
 * The one door for turning the page. Whatever turns one comes through here: the operator's keys, remote controls, taps on a
 * screen and phones.
 */
export function turnPage(press: Press): void {
  finishTurn()
  keepSongOnAir()
  // Also while the only phone sleeps: whoever wakes it goes on where the service is by then.
  if (isProjecting() && !isForLater()) {
    const turn = findTurn(programme(), press)
    if (!turn) return
    programme().goTo(turn)
    showSoon(turn.program[turn.shown].id)
  } else if (press.by === 'operator' && !programme().editingSlideId) {
    walk(press)
  }
}

/**
 * With the live switch on, people may already sing another song that is only being put into the item. Its pages can be
 * turned once the item has it. Whatever else is typed there waits.
 */
export function keepSongOnAir(): void {
  const { program, hall, editingSlideId, editingDraft, updateSlide } = programme()
  const item = program[getHallIndex(programme())]
  if (!item || item.id !== editingSlideId || !hall?.slide || !editingDraft?.sections) return
  const { title = '', sections } = editingDraft
  const isSung = isReplaced(item, hall.slide) && !isReplaced({ ...item, sections } as Slide, hall.slide)
  if (isSung) updateSlide(item.id, { title: title.trim() || item.title, sections })
}

/** Nobody sees it: up and down lead from item to item, and only a sermon is walked page by page. */
function walk({ direction, staysInside }: Press): void {
  const { program, currentIndex, overviewMode, ...store } = programme()
  const slide = program[currentIndex]
  if (slide && (slide.type === 'sermon' || (staysInside && overviewMode))) {
    if (direction === 1) store.navigateNext()
    else store.navigatePrev()
  } else if (staysInside && !overviewMode) {
    const turned = slide && stepInside(slide, direction, store.seenOutputs)
    if (turned) store.goTo({ program: program.with(currentIndex, turned), currentIndex })
  } else {
    const end = direction === 1 ? 0 : program.length - 1
    const target = slide || !staysInside ? currentIndex + direction : end
    if (target in program) store.setCurrentIndex(target)
  }
}

/**
 * To the first item or the last, of those that can be shown while people watch. An open form keeps the key for its text,
 * except at a screen, where the hall alone goes there.
 */
export function goToEnd(direction: 1 | -1, isAtScreen = false): void {
  finishTurn()
  const state = programme()
  const { program, editingSlideId, currentIndex } = state
  const isSeen = isProjecting() && !isForLater()
  const beyond = direction === 1 ? program.length : -1
  const outermost = direction === 1 ? program.length - 1 : 0
  const target = isSeen ? findFilled(program, beyond, direction === 1 ? -1 : 1) : outermost
  const isNew =
    isSeen && (state.hall?.phase === 'black' || isUnseen(state, { by: 'operator', direction }, target))
  if (!(target in program) || (target === currentIndex && !isNew)) return
  if (editingSlideId) {
    if (!isAtScreen || !isNew) return
    state.goTo({ ...selectSlide(state, target), currentIndex })
    showSoon(program[target].id)
    return
  }
  if (target !== currentIndex) state.setCurrentIndex(target)
  if (isSeen) projectSoon()
}
