/*
 * Shows the dialog in which a service is created, changed or deleted, together with the people who
 * serve at it. Title, time, place and recurrence live in the antd form, while the people are kept
 * in separate state, because the role table stands outside that form. Saving joins the two: the
 * event is written first, since the people can only be assigned to an event id, and the
 * assignments follow in a second request. What the platform warns about is shown after the dialog
 * has done its work. Days on which members can't come are fetched separately and only mark people
 * in the table.
 */
import { WarningOutlined } from '@ant-design/icons'
import { App, Button, Form, Input, Modal, Segmented } from 'antd'
import dayjs, { type Dayjs } from 'dayjs'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { type Recurrence, type ServiceEvent, schedule } from '../../../../bridge/platform/schedule'
import { readSentence } from '../../../../bridge/say'
import { askPlatform } from '../../../cloud/ask-platform'
import { usePlatformChange } from '../../../cloud/use-platform-change'
import { putIntoWords } from '../../../texts/from-main'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../../ui/escape-chain'
import { DatePicker, Popconfirm, TimeRangePicker } from '../../../ui/popups'
import { useWhileShown } from '../../../ui/use-while-shown'
import { useMemberOptions, withServing } from '../team/members'
import { RoleTable } from '../team/RoleTable'
import { flattenAssignments, groupByRole, type RolePeople } from '../team/role-people'
import type { WorshipRole } from '../team/roles'
import { asDate } from './events'
import styles from './schedule.module.css'

interface EventDetailModalProps {
  readonly open: boolean
  /**
   * Decides on texts, focus and the delete button. Whether a save creates or changes is decided by
   * the event id that is known by then.
   */
  readonly mode: 'create' | 'edit'
  readonly spaceId: string
  readonly teamId: string
  /** YYYY-MM-DD, of a new one */
  readonly initialDate?: string
  readonly event?: ServiceEvent
  readonly allRoles: readonly WorshipRole[]
  onClose(): void
  /**
   * Called after a successful save or deletion, before the dialog is closed.
   */
  onSaved(): void
}

interface EventForm {
  readonly title: string
  readonly date: Dayjs
  readonly time?: readonly [Dayjs, Dayjs] | null
  readonly location?: string
  /**
   * 'none' exists only in the form, where the choice needs a value; it is read from a missing rule
   * and written back as null.
   */
  readonly recurrence: Recurrence | 'none'
  readonly description?: string
}

/**
 * dayjs needs a day to parse a time, and any will do, because only hours and minutes are read
 * back: '09:30' becomes 09:30 on 2000-01-01 and is sent as '09:30:00'.
 */
const readTime = (text: string) => dayjs(`2000-01-01T${text}`)

/**
 * A new event without an initial date starts today, as dayjs(undefined) is now. The range is
 * filled only if both start and end are there; with one of them missing it stays empty.
 */
function fillForm(event: ServiceEvent | undefined, initialDate: string | undefined): Partial<EventForm> {
  if (!event) return { date: dayjs(initialDate), recurrence: 'none' }
  const { title, description, event_date, start_time, end_time, location, recurrence_rule } = event
  return {
    title,
    description,
    date: dayjs(event_date),
    time: start_time && end_time ? [readTime(start_time), readTime(end_time)] : null,
    location,
    recurrence: recurrence_rule?.type ?? 'none',
  }
}

/** The event as it is sent: what is empty is left out. */
function writeEvent({ title, date, time, location, recurrence, description }: EventForm) {
  // The recurrence is the exception to leaving things out: 'none' is sent as an explicit null. A
  // range from 09:30 to 11:00 gives startTime '09:30:00' and endTime '11:00:00'.
  return {
    title,
    eventDate: asDate(date),
    ...(description && { description }),
    ...(location && { location }),
    ...(time && { startTime: time[0].format('HH:mm:00'), endTime: time[1].format('HH:mm:00') }),
    recurrenceRule: recurrence === 'none' ? null : { type: recurrence },
  }
}

/** One service: when, where, and who serves. */
export function EventDetailModal(props: EventDetailModalProps) {
  const { open, mode, spaceId, teamId, initialDate, event, allRoles, onClose, onSaved } = props
  const { t } = useTranslation('common')
  const { notification } = App.useApp()
  // The save button stands in the footer, outside the form. It reaches the form through this
  // instance: submit validates, and only valid entries get to save.
  const [form] = Form.useForm<EventForm>()
  // Read from the event once, on mount. Later changes come from the role table alone, so another
  // event needs a newly mounted dialog.
  const [people, setPeople] = useState<RolePeople>(() => groupByRole(event?.roleAssignments ?? []))
  const members = useMemberOptions(teamId, open)
  const unavailable = useUnavailable(teamId, event?.event_date ?? initialDate)
  const serving = event?.roleAssignments ?? []
  // People who have left the team can still be assigned. They get a label that says so, are handed
  // to the options along with the members, and are marked as unavailable in the table.
  const left = serving.filter(({ hasLeft }) => hasLeft)
  const named = serving.map((person) =>
    person.hasLeft
      ? { ...person, displayName: t('schedule.hasLeftTeam', { name: person.displayName }) }
      : person,
  )
  // Saving and deleting each have their own state, so only the button that was pressed shows that
  // it is busy.
  const saving = usePlatformChange()
  const finish = useWhileShown(onClose)
  const deleting = usePlatformChange()
  /** Once it exists, saving again changes it, also when its people could not be saved. */
  const eventId = useRef(event?.id)
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)

  // Runs with the validated form values. If any request gets no answer, the rest is skipped and
  // the dialog stays open with everything entered, ready for another try.
  const save = async (entered: EventForm) => {
    const written = writeEvent(entered)
    const assignments = flattenAssignments(people)
    // Filled inside the request and read after it, since change only tells whether the save went
    // through.
    let warnings: readonly string[] = []

    const isSaved = await saving.change({
      request: async () => {
        // Taken before a create can set the id, so it tells whether the event existed before this
        // press. An existing event gets its assignments even if the list is empty, which is how
        // removing the last person reaches the platform. A new one without people needs no second
        // request.
        const isKnown = eventId.current !== undefined
        if (eventId.current === undefined) {
          const reply = await askPlatform(schedule.create, { spaceId }, written)
          if (!reply) return undefined
          // Kept at once, before the people are sent. If assigning them fails, the next press
          // finds the id and changes this event instead of creating a second one.
          eventId.current = reply.event?.id
        } else {
          const place = { spaceId, eventId: eventId.current }
          // Only undefined counts as no answer here, since nothing is read from the reply.
          if ((await askPlatform(schedule.change, place, written)) === undefined) return undefined
        }
        if (eventId.current !== undefined && (isKnown || assignments.length > 0)) {
          const place = { spaceId, eventId: eventId.current }
          const reply = await askPlatform(schedule.assign, place, { assignments })
          if (!reply) return undefined
          // Sentences belong to warnings by position: the one at index 1 goes with the second
          // warning. They may be missing, so each is looked up optionally.
          const { sentences } = reply
          warnings = (reply.warnings ?? []).map((message, index) =>
            putIntoWords({ message, said: readSentence(sentences?.[index]) }),
          )
        }
        return true
      },
      success: t(mode === 'create' ? 'schedule.eventCreated' : 'schedule.eventUpdated'),
      failure: t('schedule.saveFailed'),
    })
    if (!isSaved) return
    // They outlive the dialog, for as long as it takes to read them.
    if (warnings.length > 0) {
      // The time grows with the text: one warning stays for 6 seconds, three for 10.
      notification.warning({
        title: t('schedule.conflictWarnings'),
        description: warnings.map((warning) => <div key={warning}>• {warning}</div>),
        icon: <WarningOutlined aria-hidden style={{ color: 'var(--qz-amber)' }} />,
        duration: 4 + 2 * warnings.length,
      })
    }
    onSaved()
    finish()
  }
  // Offered only in edit mode, which is why the event is taken as given. If it fails, the dialog
  // stays open and onSaved isn't called.
  const remove = async () => {
    const isDeleted = await deleting.change({
      request: () => askPlatform(schedule.delete, { spaceId, eventId: event!.id }),
      success: t('schedule.eventDeleted'),
      failure: t('schedule.deleteFailed'),
    })
    if (!isDeleted) return
    onSaved()
    finish()
  }

  // The question before deleting goes by the rule the event was loaded with, not by a recurrence
  // chosen in the form but not saved yet.
  return (
    <Modal
      centered
      width={640}
      open={open}
      className={styles.dialog}
      title={t(mode === 'create' ? 'schedule.createEvent' : 'schedule.editEvent')}
      footer={
        <div className={styles.footer}>
          {mode === 'edit' && (
            <Popconfirm
              title={t(
                event?.recurrence_rule ? 'schedule.confirmDeleteSeries' : 'schedule.confirmDeleteEvent',
              )}
              okText={t('delete')}
              okButtonProps={{ danger: true }}
              cancelText={t('cancel')}
              onConfirm={remove}
            >
              <Button danger loading={deleting.isBusy}>
                {t('delete')}
              </Button>
            </Popconfirm>
          )}
          <Button type="text" onClick={onClose}>
            {t('cancel')}
          </Button>
          <Button type="primary" loading={saving.isBusy} onClick={form.submit}>
            {t('save')}
          </Button>
        </div>
      }
      onCancel={onClose}
    >
      <Form
        form={form}
        colon={false}
        labelAlign="left"
        labelCol={{ flex: '12rem' }}
        requiredMark={false}
        initialValues={fillForm(event, initialDate)}
        onFinish={save}
      >
        <Form.Item
          name="title"
          label={t('schedule.eventTitle')}
          rules={[{ required: true, whitespace: true, message: t('schedule.titleRequired') }]}
        >
          <Input autoFocus={mode === 'create'} maxLength={200} placeholder={t('schedule.titlePlaceholder')} />
        </Form.Item>
        <div className={styles.when}>
          <Form.Item
            name="date"
            label={t('schedule.eventDate')}
            rules={[{ required: true, message: t('schedule.dateRequired') }]}
          >
            <DatePicker />
          </Form.Item>
          <Form.Item name="time" label={t('schedule.timeRange')} labelCol={{ flex: 'var(--time-label)' }}>
            <TimeRangePicker format="HH:mm" minuteStep={5} needConfirm={false} />
          </Form.Item>
        </div>
        <Form.Item name="location" label={t('schedule.location')}>
          <Input maxLength={200} placeholder={t('schedule.locationPlaceholder')} />
        </Form.Item>
        <Form.Item
          name="recurrence"
          label={t('schedule.recurrence')}
          extra={event?.recurrence_rule && t('schedule.seriesHint')}
        >
          <Segmented
            options={[
              { value: 'none', label: t('schedule.recurrenceNone') },
              { value: 'weekly', label: t('schedule.recurrenceWeekly') },
              { value: 'biweekly', label: t('schedule.recurrenceBiweekly') },
              { value: 'monthly', label: t('schedule.recurrenceMonthly') },
            ]}
          />
        </Form.Item>
        <Form.Item name="description" label={t('schedule.description')}>
          <Input.TextArea rows={2} maxLength={2000} placeholder={t('schedule.descriptionPlaceholder')} />
        </Form.Item>
      </Form>
      <h3>{t('schedule.roleAssignment')}</h3>
      <RoleTable
        roles={allRoles}
        people={people}
        options={withServing(members.options, named)}
        isLoading={members.isLoading}
        unavailable={new Set([...unavailable, ...left.map(({ userId }) => userId)])}
        headings={{
          role: t('schedule.roleName'),
          people: t('schedule.assignedMembers'),
          placeholder: t('schedule.selectMembers'),
        }}
        onChange={setPeople}
      />
    </Modal>
  )
}

/** Who can't come on a day, by user id. */
function useUnavailable(teamId: string, date: string | undefined): ReadonlySet<string> {
  const [unavailable, setUnavailable] = useState<ReadonlySet<string>>(new Set())
  useEffect(() => {
    // Without a day there is nothing to ask. Otherwise from and to are the same day, so the answer
    // covers just that one; a missing reply gives an empty set.
    if (!date) return
    askPlatform(schedule.unavailable, { teamId, from: date, to: date })
      .then((reply) => setUnavailable(new Set(reply?.entries.map(({ user_id }) => user_id))))
      // Then nobody is marked; the platform still warns when the event is saved.
      .catch(() => {})
  }, [teamId, date])
  return unavailable
}
