/*
 * Shows a team's absences for one month in a drawer and lets the signed-in user mark days of their
 * own. The outer component keeps the chosen month; the inner one asks for that month's absences
 * together with the team's members and draws the calendar and the summary list from the one
 * answer. A click counts locally first, is then sent as the whole list of own days within a
 * period, and the month is loaded again afterwards. Saves wait for one another, so they reach the
 * platform in the order of the clicks.
 */
import { UserOutlined } from '@ant-design/icons'
import { App, Calendar, Drawer, Spin, Tag } from 'antd'
import dayjs, { type Dayjs } from 'dayjs'
import { useCallback, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type AvailabilityEntry, schedule } from '../../../../bridge/platform/schedule'
import { type TeamMember, teams } from '../../../../bridge/platform/teams'
import { askPlatform, askWithToken, requireToken } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { NotLoaded } from '../../../cloud/NotLoaded'
import { useAnswer } from '../../../cloud/use-answer'
import { AvatarDisplay } from '../../../settings/account/AvatarDisplay'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { memberLabel } from '../team/members'
import { asDate } from './events'
import { MonthHeader } from './MonthHeader'
import styles from './schedule.module.css'

/**
 * With five people absent on a day, its cell shows three names and "+2".
 */
const MOST_NAMES = 3

/** A month as the platform knows it. */
interface KnownMonth {
  /** its first day */
  readonly from: string
  readonly entries: readonly AvailabilityEntry[]
  readonly members: readonly TeamMember[]
}

interface MemberAvailabilityPanelProps {
  readonly open: boolean
  readonly teamId: string
  onClose(): void
}

/** Where members mark the days on which they can't serve, and see those of the others. */
export function MemberAvailabilityPanel({ open, teamId, onClose }: MemberAvailabilityPanelProps) {
  const { t } = useTranslation('common')
  // Kept out here because destroyOnHidden unmounts the drawer's content on closing. The recorded
  // clicks go with it, while a reopened panel still stands at the month it was left at.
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
  /** What was clicked here, by day. It counts from the click on, whatever a slow answer still says. */
  const [clicked, setClicked] = useState<ReadonlyMap<string, boolean>>(new Map())
  // A number rather than a flag: when the first of two quick saves ends, the note has to stay for
  // the second.
  const [savesLeft, setSavesLeft] = useState(0)
  // The end of the queue of saves. It never rejects, and as nothing is drawn from it, a ref will
  // do.
  const lastSave = useRef<Promise<unknown>>(Promise.resolve())
  // A string, so that two moments of the same month compare as equal and ask below keeps its
  // identity.
  const wantedFrom = asDate(month.startOf('month'))

  const ask = useCallback(async (): Promise<KnownMonth | undefined> => {
    // For 2024-02-01 this is 2024-02-29.
    const to = asDate(dayjs(wantedFrom).endOf('month'))
    const [absences, team] = await Promise.all([
      askPlatform(schedule.unavailable, { teamId, from: wantedFrom, to }),
      askPlatform(teams.members, { teamId }),
    ])
    // Without either reply there is no answer at all. The month travels with its entries, so they
    // can't be taken for those of a month chosen in the meantime.
    return absences && team && { from: wantedFrom, entries: absences.entries, members: team.members }
  }, [teamId, wantedFrom])
  const { answer, failure, isLoading, load } = useAnswer(ask, t('schedule.loadFailed'))
  // A month that is still on its way shows nobody's days, and a click there would say that there are none.
  const { from, entries, members } = answer ?? { from: wantedFrom, entries: [], members: [] }
  // The month of the answer, not the wanted one: days, names and the period of a save then always
  // belong together.
  const shown = dayjs(from)

  const ownDays = useMemo(() => {
    const days = new Set(entries.flatMap((entry) => (entry.user_id === myId ? [entry.unavailable_date] : [])))
    // Clicks win over the answer in both directions: a day clicked on is added though the platform
    // doesn't list it yet, and one clicked off goes though it still does.
    for (const [day, isAway] of clicked) isAway ? days.add(day) : days.delete(day)
    return days
  }, [entries, myId, clicked])

  const toggleDate = async (day: Dayjs) => {
    if (!myId) return
    const date = asDate(day)
    const days = new Set(ownDays)
    // delete() tells whether the day was in the set. If it was, the click has taken it out; if
    // not, it is put in.
    if (!days.delete(date)) days.add(date)
    setClicked((before) => new Map(before).set(date, days.has(date)))
    // Of the neighbouring months only the clicked day is known.
    const period = day.isSame(shown, 'month')
      ? { from, to: asDate(shown.endOf('month')) }
      : { from: date, to: date }
    // Days written as YYYY-MM-DD sort as text just as they do in time. With May shown, a click on
    // 3 June sends the period 06-03 to 06-03 and either that day or an empty list, so no other day
    // of June is touched.
    const dates = [...days].filter((one) => one >= period.from && one <= period.to)
    setSavesLeft((left) => left + 1)
    // Two on their way at once could arrive the wrong way round.
    const place = { teamId, userId: myId }
    // The days are fixed at the click, but the token is asked for only when the turn of this save
    // comes, as it may have waited for others.
    const save = lastSave.current.then(async () =>
      askWithToken(await requireToken(), schedule.setUnavailable, place, { dates, ...period }),
    )
    // Only the queue swallows the error; without this, one failed save would make every later one
    // fail unsent. The await below still sees it.
    lastSave.current = save.catch(() => {})
    try {
      await save
      await load()
    } catch (error) {
      // With the click forgotten, the day shows again what the answer says of it.
      setClicked((before) => new Map([...before].filter(([one]) => one !== date)))
      message.error((error as Partial<Error>).message || t('schedule.saveFailed'))
    } finally {
      setSavesLeft((left) => left - 1)
    }
  }

  const turnTo = (wanted: Dayjs) => {
    // One that couldn't be loaded is asked for again.
    if (wanted.isSame(month, 'month')) void load()
    else onMonthChange(wanted)
  }

  // Somebody with an entry who isn't among the members is named from the entry itself.
  const nameOf = (entry: AvailabilityEntry) =>
    memberLabel(members.find(({ user_id }) => user_id === entry.user_id) ?? entry)
  // The pressed state comes from ownDays and follows a click at once. The names come from the
  // entries and, like the tags in the list below, change only with the next answer.
  const drawDay = (day: Dayjs) => {
    const date = asDate(day)
    const absent = entries.filter((entry) => entry.unavailable_date === date)
    return (
      <button
        type="button"
        className={styles.day}
        aria-pressed={ownDays.has(date)}
        data-other-month={!day.isSame(shown, 'month')}
        onClick={(click) => {
          // The calendar would turn to the month of the day.
          click.stopPropagation()
          void toggleDate(day)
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
  // The spinner covers the calendar only while the wanted month isn't the one at hand. During the
  // reload after a save the days stay free for further clicks.
  return (
    <Spin spinning={isLoading && answer?.from !== wantedFrom}>
      <p className={styles.dim}>{t('schedule.availabilityHint')}</p>
      <Calendar
        fullscreen={false}
        className={styles.days}
        value={shown}
        headerRender={({ value, onChange }) => <MonthHeader value={value} onChange={onChange} />}
        fullCellRender={drawDay}
        onChange={turnTo}
      />
      {savesLeft > 0 && <small className={styles.dim}>{t('schedule.saving')}...</small>}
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
