/*
 * Shows the members of one team in a table and lets an owner or admin change roles, remove people,
 * invite by email and edit service roles. The member list and the service roles are loaded
 * separately, so the table can stand before the service roles are known. Changes to membership go
 * through usePlatformChange and, once they succeed, the member list is asked for again instead of
 * being patched here. Service roles are edited in a separate editor, opened by putting a member
 * into state, and reloaded when it has saved.
 */
import { DeleteOutlined, UserAddOutlined } from '@ant-design/icons'
import { Button, Input, Modal, Table, type TableColumnsType, Tag } from 'antd'
import { useCallback, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { GivenRole, Role } from '../../../../bridge/platform/fields'
import { type MemberRoleAssignment, type TeamMember, teams } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { NotLoaded } from '../../../cloud/NotLoaded'
import { useAnswer } from '../../../cloud/use-answer'
import { usePlatformChange } from '../../../cloud/use-platform-change'
import { AvatarDisplay } from '../../../settings/account/AvatarDisplay'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { Field } from '../../../ui/Field'
import { Popconfirm, Select } from '../../../ui/popups'
import { formatMoment } from '../files/records'
import table from '../table.module.css'
import { MemberRolesEditor } from './MemberRolesEditor'
import { roleConfig } from './roles'
import styles from './TeamManager.module.css'
import { useWorshipRoles } from './use-worship-roles'
import { WorshipRoleTags } from './WorshipRoleTags'

/**
 * Owner is missing on purpose of type: GivenRole is what the platform is sent, and neither the
 * table nor the invitation offers ownership. These keys name the longer texts that explain a role,
 * while roleConfig holds the short names.
 */
const ROLE_CHOICES = [
  { value: 'admin', labelKey: 'team.roleAdminDesc' },
  { value: 'editor', labelKey: 'team.roleEditorDesc' },
  { value: 'viewer', labelKey: 'team.roleViewerDesc' },
] as const

/**
 * One shared array, so that the editor gets the same reference on each render for a member without
 * roles. A literal in the JSX would be a new array every time.
 */
const NO_ROLES: readonly MemberRoleAssignment[] = []

/** A newer platform may have more of them. */
const knownRole = (role: Role): Role => (role in roleConfig ? role : 'viewer')

/** The people of a team: what they may do here, and what they do in services. */
export function TeamManager({ teamId }: { readonly teamId: string }) {
  const { t } = useTranslation('common')
  // Undefined without a signed-in user; then no row is taken for one's own.
  const myId = useAuthStore((state) => state.user?.id)
  // The function keeps its identity until teamId changes, as useAnswer is handed the function
  // itself and not the team.
  const ask = useCallback(() => askPlatform(teams.members, { teamId }), [teamId])
  const { answer, failure, isLoading, load: loadMembers } = useAnswer(ask, t('team.loadMembersFailed'))
  // Holds the row as it was when the editor was opened. The roles are not taken from it but looked
  // up in assignments by user id on each render.
  const [edited, setEdited] = useState<TeamMember | null>(null)
  const { allRoles, assignments, reload } = useWorshipRoles(teamId)
  const { change } = usePlatformChange()
  // Both comparisons are false until the answer is there, so the invitation and the column for
  // removing appear only once the caller's own role is known.
  const canManage = answer?.myRole === 'owner' || answer?.myRole === 'admin'

  // The list in the row is controlled by the loaded member, so it goes on showing the old role
  // until loadMembers brings the new one. After a failed request nothing is reloaded and the old
  // role simply stays.
  const changeRole = async (userId: string, role: GivenRole) => {
    const isChanged = await change({
      request: () => askPlatform(teams.changeRole, { teamId, userId }, { role }),
      success: t('team.roleUpdated'),
      failure: t('team.updateFailed'),
    })
    if (isChanged) await loadMembers()
  }
  const remove = async (userId: string) => {
    const isRemoved = await change({
      request: () => askPlatform(teams.removeMember, { teamId, userId }),
      success: t('team.memberRemoved'),
      failure: t('team.removeFailed'),
    })
    // The row goes when the fresh list arrives; nothing is taken out of the table beforehand.
    if (isRemoved) await loadMembers()
  }

  /** Nobody changes the owner, or themselves. */
  const isFixed = ({ role, user_id }: TeamMember) => !canManage || role === 'owner' || user_id === myId
  // With || an empty display name falls back too, not only a missing one.
  const nameOf = ({ profiles }: TeamMember) => profiles?.display_name || t('unknown')

  // Built anew on each render, since the cells close over assignments, canManage and the user's
  // own id. That also makes the push below harmless: it adds to a fresh array.
  const columns: TableColumnsType<TeamMember> = [
    {
      title: t('team.member'),
      render: (_, member) => (
        <span className={styles.member}>
          <AvatarDisplay
            size={24}
            displayName={member.profiles?.display_name}
            avatarUrl={member.profiles?.avatar_url}
          />
          <span title={nameOf(member)}>{nameOf(member)}</span>
          {member.user_id === myId && <Tag variant="filled">{t('team.me')}</Tag>}
        </span>
      ),
    },
    {
      title: t('team.role'),
      width: 160,
      // An admin sees a list in the rows of editors, viewers and other admins, but a plain tag in
      // the owner's row and in their own. The cast to GivenRole holds because isFixed has already
      // sent the owner to the tag.
      render: (_, member) => {
        // Without knownRole a role that is not in roleConfig would give undefined here and the
        // destructuring would throw. Such a member is shown as a viewer.
        const { labelKey, color, icon } = roleConfig[knownRole(member.role)]
        return isFixed(member) ? (
          <Tag color={color} icon={icon} variant="filled">
            {t(labelKey)}
          </Tag>
        ) : (
          <Select
            size="small"
            className={styles.role}
            aria-label={`${t('team.role')} ${nameOf(member)}`}
            value={knownRole(member.role) as GivenRole}
            popupMatchSelectWidth={false}
            // The list explains each role; the row only names it.
            labelRender={() => t(labelKey)}
            options={ROLE_CHOICES.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
            onChange={(role) => changeRole(member.user_id, role)}
          />
        )
      },
    },
    {
      title: t('team.wr_worshipRoles'),
      width: 240,
      // Nothing is drawn while assignments is undefined, so the editor can't be opened from roles
      // that nobody has loaded yet. A member who is absent from the loaded record counts as having
      // none. Editing depends on canManage and not on isFixed: service roles may also be set for
      // the owner and for oneself.
      render: (_, member) =>
        assignments && (
          <WorshipRoleTags
            assignments={assignments[member.user_id]}
            allRoles={allRoles}
            canEdit={canManage}
            onEdit={() => setEdited(member)}
          />
        ),
    },
    {
      title: t('team.joinedAt'),
      width: 'max(160px, 15rem)',
      render: (_, { joined_at }) => <time className={styles.dim}>{formatMoment(joined_at)}</time>,
    },
  ]
  // Others don't get an empty column but none at all.
  if (canManage) {
    columns.push({
      title: t('action'),
      width: 80,
      align: 'end',
      // A fixed row yields false, which React draws as an empty cell.
      render: (_, member) =>
        !isFixed(member) && (
          <Popconfirm
            title={t('team.confirmRemoveMember')}
            okText={t('confirm')}
            cancelText={t('cancel')}
            onConfirm={() => remove(member.user_id)}
          >
            <Button
              danger
              type="text"
              size="small"
              aria-label={`${t('delete')} ${nameOf(member)}`}
              icon={<DeleteOutlined aria-hidden />}
            />
          </Popconfirm>
        ),
    })
  }

  // Has to stay below all the hooks, which must run in the same order on each render. The failure
  // takes the place of the whole view, the invitation and the open editor included.
  if (failure) return <NotLoaded failure={failure} isLoading={isLoading} onRetry={loadMembers} />
  return (
    <div className={styles.team}>
      {canManage && <Invitation teamId={teamId} onInvited={loadMembers} />}
      <Table
        size="small"
        className={table.plain}
        rowKey="user_id"
        pagination={false}
        loading={isLoading && !failure}
        columns={columns}
        dataSource={answer?.members}
        scroll={{ x: 'max-content' }}
      />
      {edited && (
        <MemberRolesEditor
          key={edited.user_id}
          open
          teamId={teamId}
          userId={edited.user_id}
          displayName={nameOf(edited)}
          currentAssignments={assignments?.[edited.user_id] ?? NO_ROLES}
          allRoles={allRoles}
          onClose={() => setEdited(null)}
          onSaved={reload}
        />
      )}
    </div>
  )
}

interface InvitationProps {
  readonly teamId: string
  /**
   * Called after the platform has accepted the invitation, not when the dialog is merely closed.
   */
  onInvited(): void
}

/**
 * A button and its dialog. The address and role live here and not in the dialog, so they outlast
 * destroyOnHidden, which only removes the fields.
 */
function Invitation({ teamId, onInvited }: InvitationProps) {
  const { t } = useTranslation('common')
  const [isOpen, setOpen] = useState(false)
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<GivenRole>('editor')
  const { isBusy, change } = usePlatformChange()
  // Shared by cancelling, Escape and a successful invitation. The address is cleared by hand
  // because it would otherwise stand there at the next opening; the role last chosen is kept.
  const close = () => {
    setOpen(false)
    setEmail('')
  }
  useEscapeToClose(isOpen, close, ESCAPE_PRIORITY.MODAL)

  // Runs from the dialog's button and from Enter in the address field.
  const invite = async () => {
    const isInvited = await change({
      request: () => askPlatform(teams.inviteByEmail, { teamId }, { email, role }),
      success: t('team.memberInvited'),
      failure: t('team.inviteFailed'),
    })
    // After a failure the dialog stays open with the address in it, so it can be corrected and
    // sent again.
    if (!isInvited) return
    close()
    onInvited()
  }
  return (
    <>
      <Button
        type="primary"
        className={styles.invite}
        icon={<UserAddOutlined aria-hidden />}
        onClick={() => setOpen(true)}
      >
        {t('team.inviteMember')}
      </Button>
      <Modal
        centered
        destroyOnHidden
        className={styles.invitation}
        open={isOpen}
        title={t('team.inviteMember')}
        okText={t('team.invite')}
        cancelText={t('cancel')}
        okButtonProps={{ loading: isBusy }}
        onOk={invite}
        onCancel={close}
      >
        <Field label={t('team.emailAddress')}>
          {(id) => (
            <Input
              autoFocus
              id={id}
              type="email"
              placeholder={t('team.emailPlaceholder')}
              value={email}
              onChange={(event) => setEmail(event.target.value)}
              onPressEnter={invite}
            />
          )}
        </Field>
        <Field label={t('team.role')}>
          {(id) => (
            <Select
              id={id}
              value={role}
              options={ROLE_CHOICES.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
              onChange={setRole}
            />
          )}
        </Field>
      </Modal>
    </>
  )
}
