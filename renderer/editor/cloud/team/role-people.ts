import type { RoleAssignment } from '../../../../bridge/platform/teams'

/** Who serves in which role: user ids by role id, in the order in which the roles were filled. */
export type RolePeople = ReadonlyMap<string, readonly string[]>

export function groupByRole(assignments: readonly RoleAssignment[]): RolePeople {
  const people = new Map<string, string[]>()
  for (const { roleId, userId } of assignments) people.set(roleId, [...(people.get(roleId) ?? []), userId])
  return people
}

export function withPeople(people: RolePeople, roleId: string, userIds: readonly string[]): RolePeople {
  const changed = new Map(people)
  if (userIds.length > 0) changed.set(roleId, userIds)
  else changed.delete(roleId)
  return changed
}

export const flattenAssignments = (people: RolePeople): RoleAssignment[] =>
  [...people].flatMap(([roleId, userIds]) => userIds.map((userId) => ({ userId, roleId })))
