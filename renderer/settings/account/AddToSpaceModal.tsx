/*
 * Lists the team spaces into which the person who used an invitation code can be taken, with a
 * role to choose and a button for each. The list is asked from the platform by the code's id.
 * Joining sends the chosen role and, if that succeeds, loads the list again, so a row turns into a
 * member's row through the platform's answer and not through a local change.
 */
import { App, Button, Modal, Table, type TableColumnsType, Tag } from 'antd'
import { useCallback, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { GivenRole } from '../../../bridge/platform/fields'
import { type FriendsTeam, invitations } from '../../../bridge/platform/users'
import { askPlatform } from '../../cloud/ask-platform'
import { NotLoaded } from '../../cloud/NotLoaded'
import { useAnswer } from '../../cloud/use-answer'
import { usePlatformChange } from '../../cloud/use-platform-change'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { Select } from '../../ui/popups'
import { AvatarDisplay } from './AvatarDisplay'
import type { InvitationCode } from './invitations'
import styles from './invitations.module.css'

const ROLE_LABELS = {
  owner: 'account.roleOwner',
  admin: 'account.roleAdmin',
  editor: 'account.roleEditor',
  viewer: 'account.roleViewer',
} as const
/**
 * Without 'owner': that role can be shown for a member but not given here.
 */
const GIVEN_ROLES = ['admin', 'editor', 'viewer'] as const

interface AddToSpaceModalProps {
  readonly code: InvitationCode
  onClose(): void
}

/** Takes a friend who has come with a code into the teams that one manages. */
export function AddToSpaceModal({ code, onClose }: AddToSpaceModalProps) {
  const { t } = useTranslation(['settings', 'common'])
  const { message } = App.useApp()
  const { id: invitationId } = code
  // Stays the same function until the id changes, since useAnswer is handed the function itself.
  const ask = useCallback(() => askPlatform(invitations.teams, { invitationId }), [invitationId])
  // During a retry failure and isLoading can both be set. The table then leaves its own spinner
  // off, and NotLoaded shows the loading. In a first load the empty text is a blank, so the words
  // for no teams don't appear before there is an answer.
  const { answer, failure, isLoading, load } = useAnswer(ask, t('account.loadSpacesFailed'))
  const invitee = answer?.invitee
  // Holds only roles that were picked, by spaceId. A space without an entry counts as 'viewer', in
  // the list as well as in the request.
  const [roles, setRoles] = useState<Readonly<Record<string, GivenRole>>>({})
  // The spaceId of the row whose request is under way; only that row's button shows it.
  const [joining, setJoining] = useState<string | null>(null)
  const { change } = usePlatformChange()
  // Before the settings dialog, which it lies on.
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.MODAL - 1)

  const join = async ({ spaceId, spaceName, teamId }: FriendsTeam) => {
    // The id of the user who redeemed the code. Without it there is nobody to add, so join stops
    // with a message before a request is made.
    const friend = code.used_by
    if (!friend) {
      message.error(t('account.missingInviteeInfo'))
      return
    }
    setJoining(spaceId)
    const isDone = await change({
      request: () =>
        askPlatform(
          invitations.takeIntoTeam,
          { teamId },
          { userId: friend, role: roles[spaceId] ?? 'viewer' },
        ),
      success: t('account.joinedSpace', { spaceName }),
      failure: t('account.joinSpaceFailed'),
    })
    setJoining(null)
    // After a failure the picked roles stay, so the same choice can be sent again.
    if (!isDone) return
    // Empties the choices of all rows, so a role picked for another space falls back to 'viewer'
    // as well.
    setRoles({})
    await load()
  }

  // Translates a known role, shows an unknown one as it came, and gives '-' for null, undefined or
  // an empty string: 'admin' gets its label, 'guest' would stay 'guest'.
  const labelOf = (role: string | null | undefined) =>
    role && role in ROLE_LABELS ? t(ROLE_LABELS[role as keyof typeof ROLE_LABELS]) : role || '-'
  const columns: TableColumnsType<FriendsTeam> = [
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
      // For a member the role is only told, as the platform reports it; the list to choose from
      // appears for those who can still join.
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
      // The button stays in a member's row but is disabled, so the same person isn't added twice
      // from here.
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
  // The loaded answer goes before the profile that came with the code, which fills in until the
  // answer arrives or if it fails. Empty names are passed over too, because of ||.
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
        loading={isLoading && !failure}
        columns={columns}
        dataSource={answer?.spaces}
        locale={{
          emptyText: failure ? (
            <NotLoaded failure={failure} isLoading={isLoading} onRetry={load} />
          ) : isLoading ? (
            ' '
          ) : (
            t('account.noTeamSpaces')
          ),
        }}
      />
    </Modal>
  )
}
