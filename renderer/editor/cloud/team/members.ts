import { useCallback, useEffect, useState } from 'react'
import { type RoleAssignment, type TeamMember, teams } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'

export const memberLabel = ({
  user_id,
  profiles,
}: Pick<TeamMember, 'user_id'> & Partial<Pick<TeamMember, 'profiles'>>) =>
  profiles?.display_name || user_id.slice(0, 8)

interface Option {
  readonly value: string
  readonly label: string
}

/** Whoever serves somewhere stands in the choice there, also after leaving the team. */
export function withServing(
  members: readonly Option[],
  serving: readonly (RoleAssignment & { readonly displayName?: string })[],
): readonly Option[] {
  const options = new Map(members.map((option) => [option.value, option]))
  for (const { userId, displayName } of serving) {
    if (options.has(userId)) continue
    options.set(userId, {
      value: userId,
      label: memberLabel({ user_id: userId, profiles: { display_name: displayName } }),
    })
  }
  return [...options.values()]
}

/** The members for a choice among them, as long as it is open. One that can't be loaded offers nobody. */
export function useMemberOptions(teamId: string, isOpen: boolean) {
  const [options, setOptions] = useState<readonly Option[]>([])
  const [isLoading, setLoading] = useState(isOpen)
  const load = useCallback(async () => {
    setLoading(true)
    const reply = await askPlatform(teams.members, { teamId }).catch(() => undefined)
    setOptions(
      (reply?.members ?? []).map((member) => ({ value: member.user_id, label: memberLabel(member) })),
    )
    setLoading(false)
  }, [teamId])
  useEffect(() => {
    if (isOpen) void load()
  }, [isOpen, load])
  return { options, isLoading }
}
