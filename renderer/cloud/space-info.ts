/*
 * Turns a space as the platform sends it into the `SpaceInfo` record. The camel case spelling goes
 * before the snake case one, and figures that can't be read fall back to 0 bytes used and an
 * endless quota.
 */
import type { SpaceInfo } from '../../bridge/records'

type Figure = number | string | null

/** A space as the platform writes it, in camel case or in snake case. */
interface WrittenSpace {
  readonly id: string
  readonly name?: string | null
  readonly type: SpaceInfo['type']
  readonly storageUsedBytes?: Figure
  readonly storage_used_bytes?: Figure
  readonly storageQuotaBytes?: Figure
  readonly storage_quota_bytes?: Figure
  readonly teamId?: string | null
  readonly team_id?: string | null
  readonly teamName?: string | null
  readonly teams?: PlatformTeam | readonly PlatformTeam[] | null
}

interface PlatformTeam {
  readonly name?: string | null
}

export function normalizeSpaceInfo(space: WrittenSpace): SpaceInfo {
  // Wrapping and flattening lets one team, a list or null be read alike; an empty list gives
  // undefined.
  const team = [space.teams].flat()[0]
  const teamId = space.teamId ?? space.team_id
  const teamName = space.teamName ?? team?.name
  return {
    id: space.id,
    name: space.name || teamName || '未命名空间',
    type: space.type,
    storageUsedBytes: toNumber(space.storageUsedBytes ?? space.storage_used_bytes) ?? 0,
    // A space without a limit must never look full.
    storageQuotaBytes:
      toNumber(space.storageQuotaBytes ?? space.storage_quota_bytes) ?? Number.POSITIVE_INFINITY,
    ...(teamId != null && { teamId }),
    ...(teamName != null && { teamName }),
  }
}

function toNumber(figure: Figure | undefined): number | undefined {
  // `Number(null)` and `Number('')` are 0, which would turn a missing quota into a full space. A
  // string such as '1024' becomes 1024.
  if (figure == null || figure === '') return undefined
  const number = Number(figure)
  return Number.isNaN(number) ? undefined : number
}
