import { findPlaces } from '../../program/keep-place'
import { sameJson } from '../../program/plain-data'

/**
 * What was typed into a form some time ago, over what the item holds by now: only the lines, verses or pictures that were
 * touched there count. `before` is what the item held then. Where both have changed the same lines, the form's stand.
 */
export function joinEdits(before: unknown, typed: unknown, now: unknown): unknown {
  if (sameJson(before, now) || sameJson(typed, now)) return typed
  if (typeof before === 'string' && typeof typed === 'string' && typeof now === 'string') {
    return joinLists(before.split('\n'), typed.split('\n'), now.split('\n')).join('\n')
  }
  return Array.isArray(before) && Array.isArray(typed) && Array.isArray(now)
    ? joinLists(before, typed, now)
    : typed
}

function joinLists(
  before: readonly unknown[],
  typed: readonly unknown[],
  now: readonly unknown[],
): unknown[] {
  const asText = (list: readonly unknown[]) =>
    list.map((entry) => (typeof entry === 'string' ? entry : JSON.stringify(entry)))
  const [old, form, item] = [before, typed, now].map(asText)
  const [inForm, inItem] = [findPlaces(old, form), findPlaces(old, item)]
  const joined: unknown[] = []
  let start = { old: 0, form: 0, item: 0 }
  /** Between two entries that stand in all three. */
  const takeStretch = (end: typeof start) => {
    const [was, here, there] = [
      old.slice(start.old, end.old),
      form.slice(start.form, end.form),
      item.slice(start.item, end.item),
    ]
    const isTouched = !sameJson(was, here) && !sameJson(here, there)
    if (!isTouched) joined.push(...now.slice(start.item, end.item))
    else joined.push(...(joinNeighbours(end) ?? typed.slice(start.form, end.form)))
  }
  /** Entries side by side, each changed in one place only. Nothing where both have changed the same one. */
  const joinNeighbours = (end: typeof start): unknown[] | undefined => {
    const neighbours: unknown[] = []
    const places = { form: inForm, item: inItem }
    const reached = { ...start }
    while (reached.old < end.old) {
      const first = reached.old
      const [changed, kept] = inForm[first] < 0 ? (['form', 'item'] as const) : (['item', 'form'] as const)
      while (reached.old < end.old && places[changed][reached.old] < 0) {
        // It stands where it stood, with nothing new before it.
        if (places[kept][reached.old] !== reached[kept]) return undefined
        reached[kept] += 1
        reached.old += 1
      }
      const next = reached.old < end.old ? places[changed][reached.old] : end[changed]
      neighbours.push(...(changed === 'form' ? typed : now).slice(reached[changed], next))
      reached[changed] = next
    }
    return reached.form === end.form && reached.item === end.item ? neighbours : undefined
  }
  for (const index of old.keys()) {
    if (inForm[index] < start.form || inItem[index] < start.item) continue
    const end = { old: index, form: inForm[index], item: inItem[index] }
    takeStretch(end)
    joined.push(now[end.item])
    start = { old: index + 1, form: end.form + 1, item: end.item + 1 }
  }
  takeStretch({ old: old.length, form: form.length, item: item.length })
  return joined
}
