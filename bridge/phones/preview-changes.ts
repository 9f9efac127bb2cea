import type { PreviewState } from '../records'

/** Fields that are laid over another preview of the same kind. One that has gone is null. */
export type PreviewChanges = { readonly [Field in keyof PreviewState]?: PreviewState[Field] | null }

/** A whole preview, or what has changed since the last one. */
export type PreviewNews = PreviewState | { readonly changes: PreviewChanges } | null

/**
 * What a preview has otherwise than another one. A long manuscript then isn't sent again with every page that is turned,
 * and for every output. Nothing when they are of two kinds, or one is missing: it then has to be told whole.
 */
export function findChanges(
  before: PreviewState | null | undefined,
  now: PreviewState | null,
  isSame: (one: unknown, other: unknown) => boolean = Object.is,
): PreviewChanges | undefined {
  if (!before || !now || before.slideType !== now.slideType) return undefined
  const fields = Object.keys({ ...before, ...now }) as (keyof PreviewState)[]
  const changed = fields.filter((field) => !isSame(before[field], now[field]))
  return Object.fromEntries(changed.map((field) => [field, now[field] ?? null]))
}

/** Only these two hold null themselves. */
const isNeverMissing = (field: string) => field === 'content' || field === 'items'

export function layChanges(preview: PreviewState, changes: PreviewChanges): PreviewState {
  const fields = Object.entries({ ...preview, ...changes })
  return Object.fromEntries(
    fields.filter(([field, value]) => value !== null || isNeverMissing(field)),
  ) as unknown as PreviewState
}

export const isEmpty = (changes: PreviewChanges): boolean => Object.keys(changes).length === 0
