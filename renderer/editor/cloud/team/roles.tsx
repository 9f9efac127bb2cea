import { CrownOutlined, EditOutlined, EyeOutlined, SafetyCertificateOutlined } from '@ant-design/icons'
import type { ReactNode } from 'react'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { Role } from '../../../../bridge/platform/fields'

interface RoleConfig {
  readonly labelKey: `team.role${'Owner' | 'Admin' | 'Editor' | 'Viewer'}`
  /** of the kit's tags */
  readonly color: string
  readonly icon: ReactNode
}

/** What a member may do in a team. Their service roles are another matter. */
export const roleConfig: Readonly<Record<Role, RoleConfig>> = {
  owner: { labelKey: 'team.roleOwner', color: 'gold', icon: <CrownOutlined aria-hidden /> },
  admin: { labelKey: 'team.roleAdmin', color: 'blue', icon: <SafetyCertificateOutlined aria-hidden /> },
  editor: { labelKey: 'team.roleEditor', color: 'green', icon: <EditOutlined aria-hidden /> },
  viewer: { labelKey: 'team.roleViewer', color: 'default', icon: <EyeOutlined aria-hidden /> },
}

/** Who serves in which function at a service. */
export interface WorshipRole {
  readonly id: string
  readonly name: string
  /** of the kit's tags */
  readonly color: string
  readonly isPreset: boolean
}

export const PRESET_ROLE_DEFS = [
  { id: 'worship_leader', nameKey: 'team.wr_worshipLeader', color: 'magenta' },
  { id: 'keys', nameKey: 'team.wr_keys', color: 'blue' },
  { id: 'guitar', nameKey: 'team.wr_guitar', color: 'orange' },
  { id: 'bass', nameKey: 'team.wr_bass', color: 'green' },
  { id: 'drums', nameKey: 'team.wr_drums', color: 'volcano' },
  { id: 'backing_vocals', nameKey: 'team.wr_backingVocals', color: 'purple' },
  { id: 'sound', nameKey: 'team.wr_sound', color: 'cyan' },
  { id: 'projection', nameKey: 'team.wr_projection', color: 'geekblue' },
] as const

/** The roles that every team has, before those of its own. */
export function usePresetRoles(): readonly WorshipRole[] {
  const { t } = useTranslation('common')
  return useMemo(
    () => PRESET_ROLE_DEFS.map(({ id, nameKey, color }) => ({ id, name: t(nameKey), color, isPreset: true })),
    [t],
  )
}
