import { useCallback, useEffect, useMemo, useState } from 'react'
import { type MemberRoleAssignment, serviceRoles } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import { usePresetRoles, type WorshipRole } from './roles'

/** the roles of each member, by user id */
type MemberRoles = Readonly<Record<string, readonly MemberRoleAssignment[]>>

/** The service roles of a team, and who has which. */
export function useWorshipRoles(teamId: string | undefined) {
  const presetRoles = usePresetRoles()
  const [customRoles, setCustomRoles] = useState<readonly WorshipRole[]>([])
  /** undefined as long as nobody knows: edited from nothing, a member's roles would be lost */
  const [assignments, setAssignments] = useState<MemberRoles>()
  const [loading, setLoading] = useState(false)

  const reload = useCallback(async () => {
    if (!teamId) return
    setLoading(true)
    try {
      const [listed, held] = await Promise.all([
        askPlatform(serviceRoles.list, { teamId }),
        askPlatform(serviceRoles.ofMembers, { teamId }),
      ])
      if (!listed || !held) return
      setCustomRoles(
        listed.roles.map(({ id, name, color }) => ({
          id,
          name,
          color: color || 'default',
          isPreset: false,
        })),
      )
      setAssignments(held.assignments)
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
