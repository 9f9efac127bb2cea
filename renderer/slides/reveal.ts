import type { ProjectionData } from '../../bridge/records/payload'
import { sameJson } from '../program/plain-data'

/** Whether only points of the page on show come or go: it is then drawn again in place instead of changing pages. */
export function isSermonRevealOnlyUpdate(
  previous: ProjectionData | null | undefined,
  next: ProjectionData,
): boolean {
  if (!previous || !isPointsPage(previous) || !isPointsPage(next)) return false
  if (previous.sermonReveal?.revealedCount === next.sermonReveal?.revealedCount) return false
  return sameJson(withoutCount(previous), withoutCount(next))
}

function isPointsPage({ type, sermonProjectionType, sermonReveal }: ProjectionData): boolean {
  return type === 'sermon' && sermonProjectionType === 'points' && Boolean(sermonReveal)
}

const withoutCount = (data: ProjectionData) => ({
  ...data,
  sermonReveal: { ...data.sermonReveal, revealedCount: 0 },
})
