/*
 * Lists invitation codes in two tabs: those still waiting for a friend and those redeemed. Both
 * come from one answer of the platform, split by whether a code has a user. Generating, renewing,
 * deleting and cleaning up each ask the platform first and then load the whole list again, so the
 * tables show what the platform holds and not a local guess. From a redeemed row, a dialog opens
 * that adds that friend to a space.
 */
import {
  CopyOutlined,
  DeleteOutlined,
  PlusOutlined,
  ReloadOutlined,
  ShareAltOutlined,
} from '@ant-design/icons'
import { App, Button, Table, type TableColumnsType, Tabs, Tag, Tooltip } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { invitations } from '../../../bridge/platform/users'
import { askPlatform } from '../../cloud/ask-platform'
import { NotLoaded } from '../../cloud/NotLoaded'
import { useAnswer } from '../../cloud/use-answer'
import { usePlatformChange } from '../../cloud/use-platform-change'
import { IconButton } from '../../ui/IconButton'
import { Popconfirm } from '../../ui/popups'
import { AddToSpaceModal } from './AddToSpaceModal'
import { AvatarDisplay } from './AvatarDisplay'
import {
  canFriendsCome,
  countThisMonth,
  formatMoment,
  formatRemaining,
  hasExpired,
  type InvitationCode,
  shareText,
} from './invitations'
import styles from './invitations.module.css'

const askForCodes = () => askPlatform(invitations.list, {})

/** Codes for friends, and who has come with one. */
export function InvitationSection() {
  const { t } = useTranslation(['settings', 'common'])
  const { answer, failure, isLoading, load } = useAnswer(askForCodes, t('account.loadCodesFailed'))
  // The code whose friend is being added to a space; null keeps the dialog closed.
  const [friendsCode, setFriendsCode] = useState<InvitationCode | null>(null)

  // Without an answer both lists are empty and both tabs count 0.
  const codes = answer?.codes ?? []
  // The exact opposite of the filter for waiting below, so a code stands in one tab and never in
  // both.
  const redeemed = codes.filter(({ used_by }) => used_by)
  // Without "as const" the size would widen to string and pagination to boolean, which the table's
  // types refuse.
  const table = { size: 'small', rowKey: 'id', pagination: false, loading: isLoading } as const
  const columns: TableColumnsType<InvitationCode> = [
    {
      title: t('account.friend'),
      // A friend's profile may be missing. The row then says that the user is unknown, and the
      // picture falls back to a "?" because no email is handed to it.
      render: (_, { profiles }) => (
        <span className={styles.friend}>
          <AvatarDisplay size={28} displayName={profiles?.display_name} avatarUrl={profiles?.avatar_url} />
          {profiles?.display_name || t('account.unknownUser')}
        </span>
      ),
    },
    {
      title: t('account.email'),
      render: (_, { profiles }) => <span className={styles.address}>{profiles?.email || '-'}</span>,
    },
    {
      title: t('account.invitedAt'),
      width: 180,
      render: (_, { used_at }) => (used_at ? formatMoment(used_at) : '-'),
    },
    {
      title: t('common:action'),
      width: 130,
      render: (_, code) => (
        <Button size="small" onClick={() => setFriendsCode(code)}>
          {t('account.joinSpace')}
        </Button>
      ),
    },
  ]
  const waiting = codes.filter(({ used_by }) => !used_by)
  // A failure takes the place of both tabs, and its retry uses the same load that follows a
  // change. This return has to stay below the hooks, which must run in the same order on every
  // render.
  if (failure) return <NotLoaded failure={failure} isLoading={isLoading} onRetry={load} />
  return (
    <>
      <Tabs
        items={[
          {
            key: 'available',
            label: t('account.availableTab', { count: waiting.length }),
            children: (
              <WaitingCodes {...{ waiting, isLoading }} quota={answer?.quota ?? null} onChange={load} />
            ),
          },
          {
            key: 'redeemed',
            label: t('account.redeemedTab', { count: redeemed.length }),
            children:
              redeemed.length > 0 ? (
                <Table {...table} scroll={{ x: true }} columns={columns} dataSource={redeemed} />
              ) : (
                <p className={styles.dim}>{t('account.noRedeemedCodes')}</p>
              ),
          },
        ]}
      />
      {friendsCode && <AddToSpaceModal code={friendsCode} onClose={() => setFriendsCode(null)} />}
    </>
  )
}

interface WaitingCodesProps {
  readonly waiting: readonly InvitationCode[]
  /**
   * Null while there is no answer or the answer names no quota; the header then shows the count
   * alone.
   */
  readonly quota: number | null
  readonly isLoading: boolean
  onChange(): void
}

/**
 * Works on the codes it is given and keeps no copy of them. Every successful change calls
 * onChange, and the new rows arrive as props.
 */
function WaitingCodes({ waiting, quota, isLoading, onChange }: WaitingCodesProps) {
  const { t } = useTranslation(['settings', 'common'])
  const { message } = App.useApp()
  // Generating and cleaning have a change each, so that only the button that was pressed shows as
  // loading. Renewing and deleting a single code share the third.
  const generating = usePlatformChange()
  const cleaning = usePlatformChange()
  const single = usePlatformChange()
  const count = countThisMonth(waiting)
  // The arrow function matters: filter also passes the index, which hasExpired would take for the
  // current time. The first code would be compared with 0, the start of 1970, and never count as
  // expired.
  const expiredCount = waiting.filter((code) => hasExpired(code)).length

  // The change is already running when it gets here. Only a true result loads the list again;
  // after a false one the rows stay as they are.
  const after = async (change: Promise<boolean>) => {
    if (await change) onChange()
  }
  const generate = () =>
    after(
      generating.change({
        request: () => askPlatform(invitations.create, {}),
        success: t('account.codeGenerated'),
        failure: t('account.codeGenerateFailed'),
      }),
    )
  const cleanExpired = () =>
    after(
      cleaning.change({
        request: () => askPlatform(invitations.deleteExpired, {}),
        // The platform says how many codes it deleted, which may differ from the number in the
        // question if more have expired since. An answer without a number counts as 0.
        success: ({ deleted_count = 0 }) => t('account.expiredCleaned', { count: deleted_count }),
        failure: t('account.cleanFailed'),
      }),
    )
  // Renewing goes by the id of the existing code. What the platform changed about it, such as its
  // expiry, shows only after the reload.
  const renew = (id: string) =>
    after(
      single.change({
        request: () => askPlatform(invitations.refresh, { invitationId: id }),
        success: t('account.codeRefreshed'),
        failure: t('account.codeRefreshFailed'),
      }),
    )
  const remove = (id: string) =>
    after(
      single.change({
        request: () => askPlatform(invitations.delete, { invitationId: id }),
        success: t('account.codeDeleted'),
        failure: t('account.codeDeleteFailed'),
      }),
    )
  // The success message waits until the clipboard has really taken the text. Used both for the
  // bare code and for the whole invitation text.
  const copy = (text: string, success: string) =>
    void navigator.clipboard.writeText(text).then(
      () => message.success(success),
      // Nothing is said that isn't so; the code can still be read.
      () => {},
    )

  const columns: TableColumnsType<InvitationCode> = [
    {
      title: t('account.invitationCode'),
      render: (_, { code }) => (
        <>
          <code className={styles.code}>{code}</code>
          <IconButton
            label={t('account.copyCode')}
            icon={<CopyOutlined aria-hidden />}
            onClick={() => copy(code, t('account.codeCopied'))}
          />
        </>
      ),
    },
    {
      title: t('common:status'),
      width: 200,
      render: (_, code) => {
        // Worked out at each render from the clock of this computer; no timer here refreshes it. A
        // code with 25.5 hours left reads as 1 day and 1 hour.
        const remaining = formatRemaining(t, code.expires_at)
        return hasExpired(code) ? (
          <Tooltip title={`${formatMoment(code.expires_at)} ${t('account.expiredLabel')}`}>
            <Tag variant="filled">{t('account.codeExpired')}</Tag>
          </Tooltip>
        ) : (
          <Tooltip title={remaining}>
            <Tag color="green" variant="filled">
              {t('account.codeAvailable')}
            </Tag>
            <div className={styles.dim}>{remaining}</div>
          </Tooltip>
        )
      },
    },
    {
      title: t('account.expiresAt'),
      width: 160,
      // The date stays readable after expiry and is only dimmed.
      render: (_, code) => (
        <time className={hasExpired(code) ? styles.dim : undefined}>{formatMoment(code.expires_at)}</time>
      ),
    },
    {
      title: t('common:action'),
      width: 100,
      render: (_, code) =>
        hasExpired(code) ? (
          <>
            <IconButton
              label={t('account.refreshRenew')}
              icon={<ReloadOutlined aria-hidden />}
              onClick={() => renew(code.id)}
            />
            <Popconfirm
              title={t('account.deleteExpiredConfirm')}
              okText={t('common:delete')}
              cancelText={t('common:cancel')}
              onConfirm={() => remove(code.id)}
            >
              <Button
                danger
                type="text"
                size="small"
                title={t('common:delete')}
                aria-label={`${t('common:delete')} ${code.code}`}
                icon={<DeleteOutlined aria-hidden />}
              />
            </Popconfirm>
          </>
        ) : (
          <IconButton
            label={t('account.copyShareInfo')}
            icon={<ShareAltOutlined aria-hidden />}
            onClick={() =>
              canFriendsCome()
                ? copy(shareText(code.code), t('account.shareInfoCopied'))
                : message.warning({ content: t('account.onlyOnThisComputer'), duration: 10 })
            }
          />
        ),
    },
  ]
  return (
    <>
      <header className={styles.header}>
        <span className={styles.dim}>
          {quota === null
            ? t('account.monthlyGenerated', { count })
            : t('account.monthlyGeneratedWithQuota', { count, quota })}
        </span>
        {expiredCount > 0 && (
          <Popconfirm
            title={t('account.cleanExpiredConfirm', { count: expiredCount })}
            okText={t('account.clean')}
            cancelText={t('common:cancel')}
            onConfirm={cleanExpired}
          >
            <Button danger size="small" loading={cleaning.isBusy}>
              {t('account.cleanExpired')}
            </Button>
          </Popconfirm>
        )}
        <Button
          type="primary"
          size="small"
          icon={<PlusOutlined aria-hidden />}
          loading={generating.isBusy}
          onClick={generate}
        >
          {t('account.generateCode')}
        </Button>
      </header>
      {waiting.length > 0 ? (
        <Table
          size="small"
          rowKey="id"
          pagination={false}
          loading={isLoading}
          columns={columns}
          dataSource={waiting}
        />
      ) : (
        <p className={styles.dim}>{t('account.noAvailableCodes')}</p>
      )}
    </>
  )
}
