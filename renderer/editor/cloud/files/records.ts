import type { CloudFile } from '../../../../bridge/platform/files'
import type { PlatformProfile } from '../../../../bridge/platform/teams'

/** The platform gives a joined profile as a record or as a list of one. */
export const pickSingleProfile = (
  profile: PlatformProfile | readonly PlatformProfile[] | null | undefined,
): PlatformProfile | null | undefined => [profile].flat()[0]

/** What the newest version is about: for the tooltip as it was written, for the row in one line. */
export function getFileSummary({
  latestComment,
  latestSummaryText,
}: Pick<CloudFile, 'latestComment' | 'latestSummaryText'>): { full: string; inline: string } | null {
  const full = latestComment?.trim() || latestSummaryText?.trim()
  return full ? { full, inline: full.replace(/\s+/g, ' ') } : null
}

/** A programme's name in a space always ends in ".qz". */
export function normalizeQzFileName(name: string): string {
  const trimmed = name.trim()
  return !trimmed || trimmed.endsWith('.qz') ? trimmed : `${trimmed}.qz`
}

export const withoutQz = (name: string) => name.replace(/\.qz$/, '')

/** Made once: a new one for every cell would take longer than drawing the list. */
const moments = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
  hourCycle: 'h23',
})

/** Moments in the cloud read the same in every interface language: "2026/3/12 18:52:07". */
export const formatMoment = (iso: string) => moments.format(new Date(iso))
