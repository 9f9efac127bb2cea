import { UserOutlined } from '@ant-design/icons'
import { App, Calendar, Drawer, Spin, Tag } from 'antd'
import dayjs, { type Dayjs } from 'dayjs'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type AvailabilityEntry, schedule } from '../../../../bridge/platform/schedule'
import { type TeamMember, teams } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { NotLoaded } from '../../../cloud/NotLoaded'
import { useAnswer } from '../../../cloud/use-answer'
import { AvatarDisplay } from '../../../settings/account/AvatarDisplay'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { memberLabel } from '../team/members'
import { asDate } from './events'
import { MonthHeader } from './MonthHeader'
import styles from './schedule.module.css'

const MOST_NAMES = 3
const NOBODY: { readonly entries: readonly AvailabilityEntry[]; readonly members: readonly TeamMember[] } = {
  entries: [],
  members: [],
}

interface MemberAvailabilityPanelProps {
  readonly open: boolean
  readonly teamId: string
  onClose(): void
}

/** Where members mark the days on which they can't serve, and see those of the others. */
export function MemberAvailabilityPanel({ open, teamId, onClose }: MemberAvailabilityPanelProps) {
  const { t } = useTranslation('common')
  const [month, setMonth] = useState(() => dayjs())
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)
  return (
    <Drawer
      destroyOnHidden
      size={440}
      open={open}
      // The window's own buttons stay free.
      rootStyle={{ top: 'var(--qz-title-bar-height)' }}
      closable={{ placement: 'end' }}
      title={t('schedule.memberAvailability')}
      onClose={onClose}
    >
      <Availability teamId={teamId} month={month} onMonthChange={setMonth} />
    </Drawer>
  )
}

interface AvailabilityProps {
  readonly teamId: string
  readonly month: Dayjs
  onMonthChange(month: Dayjs): void
}

function Availability({ teamId, month, onMonthChange }: AvailabilityProps) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const myId = useAuthStore((state) => state.user?.id)
  /** as they will be once the platform has heard of the last click */
  const [ownDays, setOwnDays] = useState<readonly string[]>([])
  const [isSaving, setSaving] = useState(false)
  const from = asDate(month.startOf('month'))
  const to = asDate(month.endOf('month'))

  const ask = useCallback(async () => {
    const [absences, team] = await Promise.all([
      askPlatform(schedule.unavailable, { teamId, from, to }),
      askPlatform(teams.members, { teamId }),
    ])
    return absences && team && { entries: absences.entries, members: team.members }
  }, [teamId, from, to])
  const { answer, failure, isLoading, load } = useAnswer(ask, t('schedule.loadFailed'))
  const { entries, members } = answer ?? NOBODY
  useEffect(
    () => setOwnDays(entries.flatMap((entry) => (entry.user_id === myId ? [entry.unavailable_date] : []))),
    [entries, myId],
  )

  const toggleDate = async (date: string) => {
    if (!myId) return
    const before = ownDays
    const dates = before.includes(date) ? before.filter((day) => day !== date) : [...before, date]
    setOwnDays(dates)
    setSaving(true)
    try {
      const reply = await askPlatform(schedule.setUnavailable, { teamId, userId: myId }, { dates })
      if (reply !== undefined) await load()
    } catch (error) {
      setOwnDays(before)
      message.error((error as Partial<Error>).message || t('schedule.saveFailed'))
    } finally {
      setSaving(false)
    }
  }

  const entriesByDay = useMemo(() => Map.groupBy(entries, (entry) => entry.unavailable_date), [entries])
  const nameOf = (entry: AvailabilityEntry) =>
    memberLabel(members.find(({ user_id }) => user_id === entry.user_id) ?? entry)
  const drawDay = (day: Dayjs) => {
    const date = asDate(day)
    const absent = entriesByDay.get(date) ?? []
    return (
      <button
        type="button"
        className={styles.day}
        aria-pressed={ownDays.includes(date)}
        data-other-month={!day.isSame(month, 'month')}
        onClick={(click) => {
          // The calendar would turn to the month of the day.
          click.stopPropagation()
          void toggleDate(date)
        }}
      >
        <time data-is-today={day.isSame(dayjs(), 'day')}>{day.date()}</time>
        {absent.slice(0, MOST_NAMES).map((entry) => (
          <span key={entry.id}>{nameOf(entry)}</span>
        ))}
        {absent.length > MOST_NAMES && <span>+{absent.length - MOST_NAMES}</span>}
      </button>
    )
  }

  if (failure) return <NotLoaded failure={failure} isLoading={isLoading} onRetry={load} />
  return (
    <Spin spinning={isLoading}>
      <p className={styles.dim}>{t('schedule.availabilityHint')}</p>
      <Calendar
        fullscreen={false}
        className={styles.days}
        value={month}
        headerRender={({ value, onChange }) => <MonthHeader value={value} onChange={onChange} />}
        fullCellRender={drawDay}
        onChange={onMonthChange}
      />
      {isSaving && <small className={styles.dim}>{t('schedule.saving')}...</small>}
      <h3 className={styles.heading}>{t('schedule.unavailableSummary')}</h3>
      {members.length === 0 && <p className={styles.dim}>{t('schedule.noMembers')}</p>}
      <ul className={styles.members}>
        {members.map((member) => {
          const days = entries.filter((entry) => entry.user_id === member.user_id)
          return (
            <li key={member.user_id}>
              {member.profiles?.avatar_url || member.profiles?.display_name ? (
                <AvatarDisplay
                  size={24}
                  displayName={member.profiles.display_name}
                  avatarUrl={member.profiles.avatar_url}
                />
              ) : (
                <UserOutlined aria-hidden />
              )}
              <span>{memberLabel(member)}</span>
              {days.length === 0 && <small className={styles.dim}>{t('schedule.allAvailable')}</small>}
              {days.map(({ id, unavailable_date }) => (
                <Tag key={id} color="red" variant="filled">
                  {dayjs(unavailable_date).format('M/D')}
                </Tag>
              ))}
            </li>
          )
        })}
      </ul>
    </Spin>
  )
}
