import { useCallback, useEffect, useMemo, useState } from 'react'
import { askPlatform, pathOf } from '../../../cloud/ask-platform'
import { usePresetRoles, type WorshipRole } from './roles'

export interface MemberRoleAssignment {
  readonly roleId: string
  readonly isPrimary: boolean
}

export interface RoleAssignment {
  readonly userId: string
  readonly roleId: string
}

/** the roles of each member, by user id */
export type MemberRoles = Readonly<Record<string, readonly MemberRoleAssignment[]>>

/** The service roles of a team, and who has which. */
export function useWorshipRoles(teamId: string | undefined) {
  const presetRoles = usePresetRoles()
  const [customRoles, setCustomRoles] = useState<readonly WorshipRole[]>([])
  const [assignments, setAssignments] = useState<MemberRoles>({})
  const [loading, setLoading] = useState(false)

  const reload = useCallback(async () => {
    if (!teamId) return
    setLoading(true)
    try {
      const [listed, held] = await Promise.all([
        askPlatform<{ readonly roles?: readonly { id: string; name: string; color?: string }[] }>(
          pathOf('teams', teamId, 'worship-roles'),
        ),
        askPlatform<{ readonly assignments?: MemberRoles }>(pathOf('teams', teamId, 'member-worship-roles')),
      ])
      if (!listed || !held) return
      setCustomRoles(
        (listed.roles ?? []).map(({ id, name, color }) => ({
          id,
          name,
          color: color || 'default',
          isPreset: false,
        })),
      )
      setAssignments(held.assignments ?? {})
    } catch (error) {
      console.warn('[cloud] the service roles could not be loaded:', error)
    } finally {
      setLoading(false)
    }
  }, [teamId])
  useEffect(() => void reload(), [reload])

  const allRoles = useMemo(() => [...presetRoles, ...customRoles], [presetRoles, customRoles])
  return { allRoles, assignments, loading, reload }
}
