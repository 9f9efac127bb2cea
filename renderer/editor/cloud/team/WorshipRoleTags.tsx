/*
 * Turns role ids into coloured tags, for one member's service roles and for the people who served
 * with a file. Both components look each id up in allRoles and leave out an id that isn't found
 * there. They hold no state, and a missing list is treated as an empty one.
 */
import { EditOutlined, StarFilled } from '@ant-design/icons'
import { Tag } from 'antd'
import { useTranslation } from 'react-i18next'
import type { MemberRoleAssignment } from '../../../../bridge/platform/teams'
import type { WorshipRole } from './roles'
import styles from './roles.module.css'

interface WorshipRoleTagsProps {
  readonly assignments: readonly MemberRoleAssignment[] | undefined
  readonly allRoles: readonly WorshipRole[]
  readonly canEdit: boolean
  onEdit(): void
}

/** What a member does in services, the main thing first. */
export function WorshipRoleTags({ assignments = [], allRoles, canEdit, onEdit }: WorshipRoleTagsProps) {
  const { t } = useTranslation('common')
  // Sorted in a copy, as sort works in place and the array belongs to the caller. For a plain a
  // and a primary b the result is 1 - 0 = 1, which puts b first; equal ones keep their order.
  const inOrder = [...assignments].sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
  const tags = (
    <span className={styles.tags}>
      {assignments.length === 0 && <small>{t('team.wr_noRoles')}</small>}
      {inOrder.map(({ roleId, isPrimary }) => {
        const role = allRoles.find(({ id }) => id === roleId)
        return (
          role && (
            <Tag
              key={roleId}
              color={role.color}
              variant={isPrimary ? 'filled' : 'outlined'}
              icon={isPrimary && <StarFilled aria-hidden />}
            >
              {role.name}
            </Tag>
          )
        )
      })}
      {canEdit && <EditOutlined aria-hidden />}
    </span>
  )
  // Only those who may edit get a button around the tags; for others there is nothing to focus or
  // click.
  if (!canEdit) return tags
  return (
    <button type="button" className={styles.edit} title={t('team.wr_worshipRoles')} onClick={onEdit}>
      {tags}
    </button>
  )
}

export interface FileRoleEntry {
  readonly roleId: string
  readonly displayName: string
}

interface FileRoleSummaryTagsProps {
  readonly summary: readonly FileRoleEntry[] | undefined
  readonly allRoles: readonly WorshipRole[]
}

/** Who served in which role with a programme. */
export function FileRoleSummaryTags({ summary = [], allRoles }: FileRoleSummaryTagsProps) {
  // Gathers the names by role in the order in which the roles first occur: keys/Ann, bass/Ben,
  // keys/Cleo becomes keys: Ann, Cleo and then bass: Ben.
  const names = new Map<string, string[]>()
  for (const { roleId, displayName } of summary)
    names.set(roleId, [...(names.get(roleId) ?? []), displayName])
  return (
    <>
      {[...names].map(([roleId, people]) => {
        const role = allRoles.find(({ id }) => id === roleId)
        return (
          role && (
            <Tag key={roleId} color={role.color} variant="filled">
              {role.name}: {people.join(', ')}
            </Tag>
          )
        )
      })}
    </>
  )
}
