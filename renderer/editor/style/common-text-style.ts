import type { TextStyle } from '../../../bridge/records/style'
import { sameJson } from '../../program/plain-data'
import { DEFAULT_TEXT_STYLE } from '../../program/style'

/** What all the styles agree on; a field in which they differ, or which none of them sets, is absent. */
export function commonTextStyle(texts: readonly (Partial<TextStyle> | undefined)[]): Partial<TextStyle> {
  const [first, ...others] = texts
  const agreed = (Object.keys(DEFAULT_TEXT_STYLE) as (keyof TextStyle)[]).filter((key) =>
    others.every((text) => sameJson(text?.[key], first?.[key])),
  )
  return Object.fromEntries(agreed.map((key) => [key, first?.[key]]))
}
