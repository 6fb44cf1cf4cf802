/*
 * Draws the form for creating or editing an attendance group: its name, its hours, its workdays
 * and its people. The mode decides which hours are asked for: start, end and grace for fixed
 * times, or a daily amount for flexible ones. Every change goes to editing.edit as a partial form,
 * and the new values return through the form prop.
 */
import { useTr } from '#i18n/locale.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { TimePickerSheet } from '#ui/wheels/TimePickerSheet.tsx'
import type { FieldsProps } from './AttendanceFields.tsx'
import styles from './groups.module.css'
import { NextDayGraceEditor } from './NextDayGraceEditor.tsx'
import { NumberField } from './NumberField.tsx'
import { PeopleField } from './PeopleField.tsx'

/**
 * Numbered as JavaScript's getDay does, with Sunday as 0, but listed from Monday because the chips
 * follow this order.
 */
const weekdays = [
  { day: 1, label: '周一' },
  { day: 2, label: '周二' },
  { day: 3, label: '周三' },
  { day: 4, label: '周四' },
  { day: 5, label: '周五' },
  { day: 6, label: '周六' },
  { day: 0, label: '周日' },
]

/** When the people of a group work, and who they are. */
export function GroupFields({ editing, editor, form, knowsGrace, organisation }: FieldsProps) {
  const tr = useTr()
  const { edit } = editing
  const { mode, workdays } = form
  // Builds a new array and leaves the one in the form untouched. A day added goes to the end:
  // tapping 2 in [1, 2, 3] gives [1, 3], and tapping it again [1, 3, 2], so nothing may rely on
  // the days being sorted.
  const toggle = (day: number) =>
    edit({
      workdays: workdays.includes(day) ? workdays.filter((other) => other !== day) : [...workdays, day],
    })
  // Daily hours are shown in hours but kept in minutes: 450 appears as 7.5, and one step of 0.5
  // adds 30. The limits of 1 and 16 hours stand for 60 and 960 minutes. The default group gets a
  // note in place of the people field, since whoever is in no other group belongs to it.
  return (
    <>
      <TextField label={tr('组名')} value={form.name} onChange={(name) => edit({ name })} />
      <div className={styles.mode}>
        <Segments
          label={tr('考勤安排')}
          value={mode}
          options={[
            { value: 'fixed', label: tr('固定时间') },
            { value: 'flex', label: tr('弹性工时') },
          ]}
          onChange={(chosen) => edit({ mode: chosen })}
        />
      </div>
      {mode === 'fixed' ? (
        <>
          <div className={styles.pair}>
            <Field label={tr('上班时间')}>
              <TimePickerSheet value={form.workStart} onChange={(workStart) => edit({ workStart })} />
            </Field>
            <Field label={tr('下班时间')}>
              <TimePickerSheet value={form.workEnd} onChange={(workEnd) => edit({ workEnd })} />
            </Field>
          </div>
          <NumberField
            label={tr('迟到宽限（分钟）')}
            value={form.lateGraceMin}
            min={0}
            step={1}
            onChange={(lateGraceMin) => edit({ lateGraceMin })}
          />
          <NextDayGraceEditor
            value={form.nextDayGrace}
            supported={knowsGrace}
            onChange={(nextDayGrace) => edit({ nextDayGrace })}
          />
        </>
      ) : (
        <NumberField
          label={tr('每日工时（小时）')}
          value={form.requiredMinutes / 60}
          min={1}
          max={16}
          step={0.5}
          onChange={(hours) => edit({ requiredMinutes: hours * 60 })}
        />
      )}
      <Field label={tr('工作日')}>
        <div className={styles.chips}>
          {weekdays.map(({ day, label }) => (
            <Chip key={day} selected={workdays.includes(day)} onClick={() => toggle(day)}>
              {tr(label)}
            </Chip>
          ))}
        </div>
      </Field>
      {editor.group?.isDefault ? (
        <p className={styles.note}>{tr('未分组人员自动归入默认组')}</p>
      ) : (
        <PeopleField
          organisation={organisation}
          title={tr('选择人员')}
          value={form.people}
          onChange={(people) => edit({ people })}
          onError={editing.fail}
        />
      )}
    </>
  )
}
