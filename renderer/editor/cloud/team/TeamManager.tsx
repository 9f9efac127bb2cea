import { DeleteOutlined, UserAddOutlined } from '@ant-design/icons'
import { App, Button, Input, Modal, Table, type TableColumnsType, Tag } from 'antd'
import { useCallback, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { askPlatform, pathOf } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { usePlatformChange } from '../../../cloud/use-platform-change'
import { AvatarDisplay } from '../../../settings/account/AvatarDisplay'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { Field } from '../../../ui/Field'
import { Popconfirm, Select } from '../../../ui/popups'
import { formatMoment } from '../files/records'
import table from '../table.module.css'
import { MemberRolesEditor } from './MemberRolesEditor'
import { askForMembers, type TeamMember } from './members'
import { type MemberRole, roleConfig } from './roles'
import styles from './TeamManager.module.css'
import { type MemberRoleAssignment, useWorshipRoles } from './use-worship-roles'
import { WorshipRoleTags } from './WorshipRoleTags'

const ROLE_CHOICES = [
  { value: 'admin', labelKey: 'team.roleAdminDesc' },
  { value: 'editor', labelKey: 'team.roleEditorDesc' },
  { value: 'viewer', labelKey: 'team.roleViewerDesc' },
] as const

const NO_ROLES: readonly MemberRoleAssignment[] = []

const knownRole = (role: string): MemberRole => (role in roleConfig ? (role as MemberRole) : 'viewer')

/** The people of a team: what they may do here, and what they do in services. */
export function TeamManager({ teamId }: { readonly teamId: string }) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const myId = useAuthStore((state) => state.user?.id)
  const [members, setMembers] = useState<readonly TeamMember[]>([])
  const [myRole, setMyRole] = useState('')
  const [isLoading, setLoading] = useState(false)
  const [edited, setEdited] = useState<TeamMember | null>(null)
  const { allRoles, assignments, reload } = useWorshipRoles(teamId)
  const { change } = usePlatformChange()
  const canManage = myRole === 'owner' || myRole === 'admin'

  const loadMembers = useCallback(async () => {
    setLoading(true)
    try {
      const reply = await askForMembers(teamId)
      if (!reply) return
      setMembers(reply.members ?? [])
      setMyRole(reply.myRole ?? '')
    } catch (error) {
      message.error((error as Partial<Error>).message || t('team.loadMembersFailed'))
    } finally {
      setLoading(false)
    }
  }, [teamId, message, t])
  useEffect(() => void loadMembers(), [loadMembers])

  const pathOfMember = (userId: string) => pathOf('teams', teamId, 'members', userId)
  const changeRole = async (userId: string, role: string) => {
    const isChanged = await change({
      request: () => askPlatform(pathOfMember(userId), 'PATCH', { role }),
      success: t('team.roleUpdated'),
      failure: t('team.updateFailed'),
    })
    if (isChanged) await loadMembers()
  }
  const remove = async (userId: string) => {
    const isRemoved = await change({
      request: () => askPlatform(pathOfMember(userId), 'DELETE'),
      success: t('team.memberRemoved'),
      failure: t('team.removeFailed'),
    })
    if (isRemoved) await loadMembers()
  }

  /** Nobody changes the owner, or themselves. */
  const isFixed = ({ role, user_id }: TeamMember) => !canManage || role === 'owner' || user_id === myId
  const nameOf = ({ profiles }: TeamMember) => profiles?.display_name || t('unknown')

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
      render: (_, member) => {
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
            value={knownRole(member.role)}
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
      render: (_, member) => (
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
  if (canManage) {
    columns.push({
      title: t('action'),
      width: 80,
      align: 'end',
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

  return (
    <div className={styles.team}>
      {canManage && <Invitation teamId={teamId} onInvited={loadMembers} />}
      <Table
        size="small"
        className={table.plain}
        rowKey="user_id"
        pagination={false}
        loading={isLoading}
        columns={columns}
        dataSource={members}
        scroll={{ x: 'max-content' }}
      />
      {edited && (
        <MemberRolesEditor
          key={edited.user_id}
          open
          teamId={teamId}
          userId={edited.user_id}
          displayName={nameOf(edited)}
          currentAssignments={assignments[edited.user_id] ?? NO_ROLES}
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
  onInvited(): void
}

function Invitation({ teamId, onInvited }: InvitationProps) {
  const { t } = useTranslation('common')
  const [isOpen, setOpen] = useState(false)
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<(typeof ROLE_CHOICES)[number]['value']>('editor')
  const { isBusy, change } = usePlatformChange()
  const close = () => {
    setOpen(false)
    setEmail('')
  }
  useEscapeToClose(isOpen, close, ESCAPE_PRIORITY.MODAL)

  const invite = async () => {
    const isInvited = await change({
      request: () => askPlatform(pathOf('teams', teamId, 'invite-by-email'), 'POST', { email, role }),
      success: t('team.memberInvited'),
      failure: t('team.inviteFailed'),
    })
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
        confirmLoading={isBusy}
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
