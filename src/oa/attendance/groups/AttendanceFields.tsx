/*
 * Holds the form for each kind of editor and the table by which AttendanceEditor picks one. The
 * forms keep no state themselves: they draw the form they are given and send each change to
 * editing.edit as an object with just the changed fields, after which the store's new snapshot
 * comes back down as props. What is not part of the form, such as history and specialDays, is read
 * from the same store directly.
 */
import type { ComponentType } from 'react'
import { useTr } from '#i18n/locale.ts'
import { OaMemberPicker } from '#people/picker/OaMemberPicker.tsx'
import type { Translate } from '#shared/text/translate.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { DatePickerSheet } from '#ui/wheels/DatePickerSheet.tsx'
import type { Organisation } from '../../Organisation.ts'
import type { AttendanceEditing } from './AttendanceEditing.ts'
import {
  type AttendanceForm,
  type EditorKind,
  managersAmong,
  memberIdsOf,
  mostPeople,
  type OpenEditor,
  targetGroup,
} from './attendanceForm.ts'
import { GroupFields } from './GroupFields.tsx'
import { groupName } from './groupName.ts'
import type { AttendanceGroupsReply, SpecialDay } from './groupRecords.ts'
import styles from './groups.module.css'
import { LocationFields } from './LocationFields.tsx'
import { PeopleField } from './PeopleField.tsx'

/**
 * One shape for every kind, so that AttendanceEditor can render whichever form it looked up
 * without telling them apart; a form takes just the props it needs.
 */
export interface FieldsProps {
  organisation: Organisation
  editor: OpenEditor
  editing: AttendanceEditing
  form: AttendanceForm
  reply: AttendanceGroupsReply
  /** The relay can do with next-day grace. */
  knowsGrace: boolean
  /** The address from which the relay sees this phone. */
  yourIp?: string | undefined
}

/** Which group people are in, and whether they clock in at all. */
function MembersFields({ editing, form, organisation, reply }: FieldsProps) {
  const tr = useTr()
  // Both are called without editing in front of them, so they have to remain bound to their
  // instance.
  const { edit, fail } = editing
  // The selected group is worked out by targetGroup from the form and the reply together, not
  // taken straight from form.group, so the choice shown and the groups offered rest on the same
  // reply.
  return (
    <>
      <PeopleField
        organisation={organisation}
        title={tr('选择人员')}
        value={form.people}
        onChange={(people) => edit({ people })}
        onError={fail}
      />
      <Field label={tr('考勤组')}>
        <SelectSheet
          ariaLabel={tr('考勤组')}
          value={targetGroup(form, reply)}
          options={reply.groups.map((group) => ({ value: group.id, label: groupName(group, tr) }))}
          onChange={(group) => edit({ group })}
        />
      </Field>
      <Checkbox checked={form.exempt} onChange={(exempt) => edit({ exempt })}>
        {tr('无需打卡')}
      </Checkbox>
    </>
  )
}

/** Who needn't clock in; saving it for the first time switches attendance on. */
function RosterFields(props: FieldsProps) {
  const { editing, form, organisation, reply } = props
  const tr = useTr()
  const { history } = useStore(editing)
  // Empty until attendance has been switched on; the note then explains what confirming the list
  // will start.
  const { statsSince } = reply.settings
  // The reminder fields get the same props and so edit the same form: one save covers the list and
  // the reminders.
  return (
    <>
      <p className={styles.note}>{statsSince || tr('确认无需打卡名单，缺卡统计从明天开始。')}</p>
      {history && (
        <p className={styles.note} role="status">
          {history}
        </p>
      )}
      <PeopleField
        organisation={organisation}
        title={tr('无需打卡名单')}
        value={form.people}
        onChange={(people) => editing.edit({ people })}
        onError={editing.fail}
      />
      <ReminderFields {...props} />
    </>
  )
}

/** Who is reminded, and who hears of the rest. */
function ReminderFields({ editing, form, organisation }: FieldsProps) {
  const tr = useTr()
  const members = useStore(organisation, (view) => view.members)
  // Only managers are offered as recipients, while names and ids below are looked up among all
  // members.
  const managers = managersAmong(members)
  // The form stores member ids but the picker works with usernames, so values are translated both
  // ways. An id without a member yields an empty list, which flatMap drops: for ids 3 and 9 with
  // only 3 known, the picker gets one name. After a pick, digestTo is rebuilt from the usernames
  // the picker returns.
  const names = new Map(members.map(({ memberId, username }) => [memberId, username]))
  return (
    <>
      <div className={styles.check}>
        <Checkbox
          checked={form.remindEmployees}
          onChange={(remindEmployees) => editing.edit({ remindEmployees })}
        >
          {tr('提醒员工打卡')}
        </Checkbox>
      </div>
      <OaMemberPicker
        members={managers}
        value={form.digestTo.flatMap((id) => names.get(id) ?? [])}
        onChange={(usernames) => editing.edit({ digestTo: memberIdsOf(usernames, members) })}
        title={tr('汇总接收人')}
        limit={mostPeople}
        ordered={false}
      />
    </>
  )
}

const kindLabels = { rest: '放假', work: '补班' } as const

/**
 * Also names the day in the question before deleting. Empty parts are filtered out, so a day
 * without a note gives the date and the label with one dot between them and none trailing.
 */
export const specialDayText = ({ day, kind, note }: SpecialDay, tr: Translate) =>
  [day, tr(kindLabels[kind]), note].filter(Boolean).join(' · ')

/** Days on which nobody works, or everybody although it is a weekend. */
function HolidayFields({ editing, form }: FieldsProps) {
  const tr = useTr()
  // Taken from the store and not from the reply, so rows appear once the store has them, even if
  // the form is already in use.
  const { specialDays } = useStore(editing)
  const { edit } = editing
  return (
    <>
      {specialDays.length > 0 && (
        // It comes late, and a tap on it replaces what was typed.
        <div className={styles.days} ref={ignoreEarlyTaps}>
          <Card>
            {specialDays.map((special) => {
              // The record's kind is called holiday in the form. A row is marked only while day,
              // kind and note all match, so changing the note of a chosen day clears the mark. The
              // day is also the React key, so the list may hold each day once.
              const { day, kind, note } = special
              return (
                <Row
                  key={day}
                  title={specialDayText(special, tr)}
                  selected={day === form.day && kind === form.holiday && note === form.note}
                  onClick={() => edit({ day, holiday: kind, note })}
                />
              )
            })}
          </Card>
        </div>
      )}
      <Field label={tr('日期')}>
        <DatePickerSheet value={form.day} onChange={(day) => edit({ day })} />
      </Field>
      <Field label={tr('节假日')}>
        <SelectSheet<SpecialDay['kind']>
          ariaLabel={tr('节假日')}
          value={form.holiday}
          options={[
            { value: 'rest', label: tr('放假') },
            { value: 'work', label: tr('补班') },
          ]}
          onChange={(holiday) => edit({ holiday })}
        />
      </Field>
      <TextField label={tr('备注')} value={form.note} onChange={(note) => edit({ note })} />
    </>
  )
}

/**
 * The Record type makes the compiler ask for a form as soon as EditorKind gains a member.
 */
export const attendanceFields: Record<EditorKind, ComponentType<FieldsProps>> = {
  group: GroupFields,
  members: MembersFields,
  roster: RosterFields,
  location: LocationFields,
  reminders: ReminderFields,
  holidays: HolidayFields,
}
