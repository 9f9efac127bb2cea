/*
 * Shows the events of a space in a calendar and opens the dialogs for events and for the
 * availability of members. The chosen month sets the range that is asked for, and the answer is
 * grouped by day and drawn as cards. A card opens its own event, a click on the day beside it the
 * dialog for a new one, and after a save the range is loaded again. Independent of the month, a
 * hook asks for the coming week and shows it as a notification.
 */
import {
  CalendarOutlined,
  PlusOutlined,
  ReloadOutlined,
  UserOutlined,
  WarningFilled,
} from '@ant-design/icons'
import { App, Badge, Button, Calendar, Spin, Tag } from 'antd'
import dayjs, { type Dayjs } from 'dayjs'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type ServiceEvent, schedule } from '../../../../bridge/platform/schedule'
import type { ServingPerson } from '../../../../bridge/platform/teams'
import { askPlatform } from '../../../cloud/ask-platform'
import { NotLoaded } from '../../../cloud/NotLoaded'
import { useAnswer } from '../../../cloud/use-answer'
import type { WorshipRole } from '../team/roles'
import { useWorshipRoles } from '../team/use-worship-roles'
import { EventDetailModal } from './EventDetailModal'
import { asDate } from './events'
import { MemberAvailabilityPanel } from './MemberAvailabilityPanel'
import { MonthHeader } from './MonthHeader'
import styles from './schedule.module.css'

/** The calendar shows a few days of the months on either side. */
const DAYS_AROUND = 7
/**
 * A card with five assignments shows three tags and "+2".
 */
const MOST_TAGS = 3
/**
 * One array for all renders. A fresh [] each time would count as a change and have the events
 * grouped anew.
 */
const NO_EVENTS: readonly ServiceEvent[] = []

interface WorshipScheduleProps {
  readonly spaceId: string
  readonly teamId: string
}

/** When the team serves, and who does what. */
export function WorshipSchedule({ spaceId, teamId }: WorshipScheduleProps) {
  const { t } = useTranslation('common')
  const [month, setMonth] = useState(() => dayjs())
  // This and the edited event share one dialog: it is open as long as either is set, and the
  // edited event decides its mode.
  const [newDay, setNewDay] = useState<string | null>(null)
  const [edited, setEdited] = useState<ServiceEvent | null>(null)
  const [showsAvailability, setShowsAvailability] = useState(false)
  const { allRoles } = useWorshipRoles(teamId)
  // For May 2025 the range runs from 2025-04-24 to 2025-06-07.
  const from = asDate(month.startOf('month').subtract(DAYS_AROUND, 'day'))
  const to = asDate(month.endOf('month').add(DAYS_AROUND, 'day'))

  // Both ends are strings, so another moment of the same month leaves the question as it is.
  const ask = useCallback(() => askPlatform(schedule.events, { spaceId, from, to }), [spaceId, from, to])
  const { answer, failure, isLoading, load } = useAnswer(ask, t('schedule.loadFailed'))
  const events = answer?.events ?? NO_EVENTS
  useUpcomingNotice(spaceId)

  // The keys are the platform's own days, so a cell finds its events only by a day written with
  // asDate.
  const eventsByDay = useMemo(() => Map.groupBy(events, (event) => event.event_date), [events])
  // Clears both, since either one left behind would keep the dialog open.
  const closeDialogs = () => {
    setNewDay(null)
    setEdited(null)
  }
  // Ant Design calls this for each cell of both views: type is "month" for the twelve cells of the
  // year view and "date" for a day.
  const drawCell = (day: Dayjs, { type }: { readonly type: string }) => {
    if (type === 'month') {
      // A day starts with its month, as "2025-05-18" does with "2025-05", so comparing the
      // beginning is enough.
      const count = events.filter(({ event_date }) => event_date.startsWith(day.format('YYYY-MM'))).length
      return count > 0 && <Badge count={count} />
    }
    // A day without events has no group; the result is undefined and nothing is drawn.
    return eventsByDay
      .get(asDate(day))
      ?.map((event) => (
        <EventCard
          key={event.id}
          event={event}
          allRoles={allRoles}
          isOpen={event === edited}
          onOpen={() => setEdited(event)}
        />
      ))
  }
  if (failure) return <NotLoaded failure={failure} isLoading={isLoading} onRetry={load} />
  return (
    <Spin spinning={isLoading} classNames={{ root: styles.schedule, container: styles.calendarBox }}>
      <Calendar
        className={styles.calendar}
        value={month}
        cellRender={drawCell}
        headerRender={({ value, type, onChange, onTypeChange }) => (
          <MonthHeader value={value} view={type} onChange={onChange} onViewChange={onTypeChange}>
            <Button
              type="primary"
              icon={<PlusOutlined aria-hidden />}
              onClick={() => setNewDay(asDate(dayjs()))}
            >
              {t('schedule.createEvent')}
            </Button>
            <Button icon={<ReloadOutlined aria-hidden />} loading={isLoading} onClick={load}>
              {t('refresh')}
            </Button>
            <Button icon={<UserOutlined aria-hidden />} onClick={() => setShowsAvailability(true)}>
              {t('schedule.memberAvailability')}
            </Button>
          </MonthHeader>
        )}
        onPanelChange={setMonth}
        onSelect={(day, { source }) => {
          // The calendar also reports a select when the year or month is changed in the header.
          // Without this check, turning the month would open the dialog for a new event.
          if (source === 'date') setNewDay(asDate(day))
        }}
      />
      {(newDay || edited) && (
        <EventDetailModal
          open
          mode={edited ? 'edit' : 'create'}
          spaceId={spaceId}
          teamId={teamId}
          initialDate={newDay ?? undefined}
          event={edited ?? undefined}
          allRoles={allRoles}
          onClose={closeDialogs}
          onSaved={load}
        />
      )}
      <MemberAvailabilityPanel
        open={showsAvailability}
        teamId={teamId}
        onClose={() => setShowsAvailability(false)}
      />
    </Spin>
  )
}

interface EventCardProps {
  readonly event: ServiceEvent
  readonly allRoles: readonly WorshipRole[]
  readonly isOpen: boolean
  onOpen(): void
}

function EventCard({ event, allRoles, isOpen, onOpen }: EventCardProps) {
  const { t } = useTranslation('common')
  // The assignments may be absent, and the code below counts and sorts them in any case.
  const { title, event_date, start_time, roleAssignments = [] } = event
  // Compared as text, which works for YYYY-MM-DD. Today still counts as to come.
  const isToCome = event_date >= asDate(dayjs())
  // Somebody who has left matters only while a replacement can still be found; on past events they
  // get an ordinary tag. The sort below puts the missing ones first and, being stable, leaves the
  // others in their order.
  const isMissing = ({ hasLeft }: ServingPerson) => Boolean(hasLeft) && isToCome
  // Whoever plans has to find somebody else for them, so they never stand behind the last tag.
  const people = roleAssignments.toSorted((one, other) => Number(isMissing(other)) - Number(isMissing(one)))
  // The start is cut to hours and minutes: "09:30:00" becomes "09:30". The full title stands in
  // the tooltip.
  return (
    <button
      type="button"
      className={styles.event}
      aria-pressed={isOpen}
      onClick={(click) => {
        // The day under it would open a new one.
        click.stopPropagation()
        onOpen()
      }}
    >
      <span className={styles.title} title={title}>
        {start_time && <small>{start_time.slice(0, 5)} </small>}
        {title}
      </span>
      {roleAssignments.length > 0 && (
        <span className={styles.people}>
          {people.slice(0, MOST_TAGS).map((person) => {
            // One person can serve in several roles, so only role and user together make a key.
            const { roleId, userId, displayName } = person
            // Undefined if the role isn't among those known; the tag then gets the default colour.
            const role = allRoles.find(({ id }) => id === roleId)
            if (isMissing(person)) {
              return (
                <Tag
                  key={`${roleId} ${userId}`}
                  color="red"
                  icon={<WarningFilled aria-hidden />}
                  title={displayName}
                >
                  {t('schedule.hasLeft', { name: displayName })}
                </Tag>
              )
            }
            // Without a name, the tag shows the first four characters of the role's name, or of
            // its id if the role is unknown.
            return (
              <Tag key={`${roleId} ${userId}`} color={role?.color ?? 'default'} variant="filled">
                {displayName || (role?.name ?? roleId).slice(0, 4)}
              </Tag>
            )
          })}
          {roleAssignments.length > MOST_TAGS && <small>+{roleAssignments.length - MOST_TAGS}</small>}
        </span>
      )}
    </button>
  )
}

/**
 * Of seven events, five are listed and the rest becomes "+2".
 */
const MOST_REMINDERS = 5

/** Reminds of what comes within a week, once for each space. */
function useUpcomingNotice(spaceId: string): void {
  const { t, i18n } = useTranslation('common')
  const { notification } = App.useApp()
  // Runs again for another space and also when the language changes. The fixed key makes a second
  // notice replace the first instead of standing beside it.
  useEffect(() => {
    const today = dayjs()
    const day = new Intl.DateTimeFormat(i18n.language, { month: 'numeric', day: 'numeric', weekday: 'short' })
    // Parts that are absent are dropped before joining, so an event without a start time leaves no
    // gap between day and title.
    const describe = ({ event_date, start_time, title }: ServiceEvent) =>
      [day.format(dayjs(event_date).toDate()), start_time?.slice(0, 5), title].filter(Boolean).join(' ')
    // The range starts today, not at the chosen month, so turning the calendar asks for nothing
    // here.
    askPlatform(schedule.events, { spaceId, from: asDate(today), to: asDate(today.add(7, 'day')) })
      .then((reply) => {
        // No reply counts as no events, and then no notice appears.
        const events = reply?.events ?? []
        if (events.length === 0) return
        notification.info({
          key: 'upcoming-events',
          icon: <CalendarOutlined aria-hidden style={{ color: 'var(--qz-blue)' }} />,
          title: t('schedule.upcomingEvents'),
          description: (
            <>
              {t('schedule.upcomingEventsDesc')}
              <ul className={styles.upcoming}>
                {events.slice(0, MOST_REMINDERS).map((event) => (
                  <li key={event.id}>{describe(event)}</li>
                ))}
                {events.length > MOST_REMINDERS && <li>+{events.length - MOST_REMINDERS}</li>}
              </ul>
            </>
          ),
          duration: 5,
          // Above stands the choice of the month.
          placement: 'bottomRight',
        })
      })
      // The calendar itself says when it can't be loaded.
      .catch(() => {})
  }, [spaceId, notification, t, i18n])
}
