import { randomUUID } from 'node:crypto'
import type { Platform } from '../platform'

const GIB = 1024 ** 3
const PERSONAL_QUOTA = 10 * GIB
const TEAM_QUOTA = 50 * GIB

export function createPersonalSpace(platform: Platform, ownerId: string): string {
  const id = randomUUID()
  platform.database
    .prepare(
      `INSERT INTO spaces (id, type, name, owner_id, quota_bytes) VALUES (?, 'personal', '我的空间', ?, ?)`,
    )
    .run(id, ownerId, PERSONAL_QUOTA)
  return id
}

/** A team's space has no name of its own: it is called what the team is called, also after a renaming. */
export function createTeamSpace(platform: Platform, teamId: string): string {
  const id = randomUUID()
  platform.database
    .prepare(`INSERT INTO spaces (id, type, name, team_id, quota_bytes) VALUES (?, 'team', '', ?, ?)`)
    .run(id, teamId, TEAM_QUOTA)
  return id
}
