import { App, Button, Modal, Table, type TableColumnsType, Tag } from 'antd'
import { useCallback, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { askPlatform, pathOf } from '../../cloud/ask-platform'
import { usePlatformChange } from '../../cloud/use-platform-change'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { Select } from '../../ui/popups'
import { AvatarDisplay } from './AvatarDisplay'
import type { InvitationCode } from './invitations'
import styles from './invitations.module.css'

/** A team's space, and where the friend stands in it. */
interface InviteeSpaceCandidate {
  readonly spaceId: string
  readonly spaceName: string
  readonly teamId: string
  readonly teamName?: string | null
  readonly isMember?: boolean
  readonly inviteeRole?: string | null
}

interface Invitee {
  readonly displayName?: string | null
  readonly avatarUrl?: string | null
  readonly email?: string | null
}

const ROLE_LABELS = {
  owner: 'account.roleOwner',
  admin: 'account.roleAdmin',
  editor: 'account.roleEditor',
  viewer: 'account.roleViewer',
} as const
const GIVEN_ROLES = ['admin', 'editor', 'viewer'] as const
type GivenRole = (typeof GIVEN_ROLES)[number]

interface AddToSpaceModalProps {
  readonly code: InvitationCode
  onClose(): void
}

/** Takes a friend who has come with a code into the teams that one manages. */
export function AddToSpaceModal({ code, onClose }: AddToSpaceModalProps) {
  const { t } = useTranslation(['settings', 'common'])
  const { message } = App.useApp()
  const [spaces, setSpaces] = useState<readonly InviteeSpaceCandidate[]>([])
  const [invitee, setInvitee] = useState<Invitee>()
  const [roles, setRoles] = useState<Readonly<Record<string, GivenRole>>>({})
  const [isLoading, setLoading] = useState(false)
  const [joining, setJoining] = useState<string | null>(null)
  const { change } = usePlatformChange()
  // Before the settings dialog, which it lies on.
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.MODAL - 1)

  const load = useCallback(async () => {
    setLoading(true)
    setRoles({})
    try {
      const reply = await askPlatform<{
        readonly spaces?: readonly InviteeSpaceCandidate[]
        readonly invitee?: Invitee
      }>(pathOf('user', 'invitations', code.id, 'team-spaces'))
      setSpaces(reply?.spaces ?? [])
      setInvitee(reply?.invitee)
    } catch (error) {
      message.error((error as Partial<Error>).message || '加载空间状态失败')
    } finally {
      setLoading(false)
    }
  }, [code.id, message])
  useEffect(() => void load(), [load])

  const join = async ({ spaceId, spaceName, teamId }: InviteeSpaceCandidate) => {
    if (!code.used_by) {
      message.error(t('account.missingInviteeInfo'))
      return
    }
    setJoining(spaceId)
    const isDone = await change({
      request: () =>
        askPlatform(pathOf('teams', teamId, 'invite'), 'POST', {
          userId: code.used_by,
          role: roles[spaceId] ?? 'viewer',
        }),
      success: t('account.joinedSpace', { spaceName }),
      failure: t('account.joinSpaceFailed'),
    })
    setJoining(null)
    if (isDone) await load()
  }

  const labelOf = (role: string | null | undefined) =>
    role && role in ROLE_LABELS ? t(ROLE_LABELS[role as keyof typeof ROLE_LABELS]) : role || '-'
  const columns: TableColumnsType<InviteeSpaceCandidate> = [
    {
      title: t('account.space'),
      render: (_, { spaceName, teamName }) => (
        <>
          {spaceName}
          {teamName && <div className={styles.dim}>{teamName}</div>}
        </>
      ),
    },
    {
      title: t('common:status'),
      width: 150,
      render: (_, { isMember }) => (
        <Tag color={isMember ? 'blue' : 'green'} variant="filled">
          {t(isMember ? 'account.inSpace' : 'account.canJoin')}
        </Tag>
      ),
    },
    {
      title: t('account.role'),
      width: 180,
      render: (_, { spaceId, spaceName, isMember, inviteeRole }) =>
        isMember ? (
          labelOf(inviteeRole)
        ) : (
          <Select<GivenRole>
            size="small"
            className={styles.role}
            aria-label={`${t('account.role')} ${spaceName}`}
            value={roles[spaceId] ?? 'viewer'}
            options={GIVEN_ROLES.map((value) => ({ value, label: t(ROLE_LABELS[value]) }))}
            onChange={(role) => setRoles({ ...roles, [spaceId]: role })}
          />
        ),
    },
    {
      title: t('common:action'),
      width: 120,
      render: (_, space) => (
        <Button
          type="primary"
          size="small"
          disabled={space.isMember}
          loading={joining === space.spaceId}
          onClick={() => join(space)}
        >
          {t('account.join')}
        </Button>
      ),
    },
  ]
  const { profiles } = code
  const name = invitee?.displayName || profiles?.display_name || t('account.unknownUser')
  return (
    <Modal
      open
      centered
      destroyOnHidden
      width={760}
      footer={null}
      title={t('account.addToSpaceTitle')}
      onCancel={onClose}
    >
      <div className={styles.friend}>
        <AvatarDisplay size={32} displayName={name} avatarUrl={invitee?.avatarUrl ?? profiles?.avatar_url} />
        <div>
          <b>{name}</b>
          <div className={styles.dim}>{invitee?.email || profiles?.email || '-'}</div>
        </div>
      </div>
      <Table
        size="small"
        rowKey="spaceId"
        pagination={false}
        loading={isLoading}
        columns={columns}
        dataSource={spaces}
        locale={{ emptyText: t('account.noTeamSpaces') }}
      />
    </Modal>
  )
}
