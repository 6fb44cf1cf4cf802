/*
 * Lets the user choose the month or day of a report and, for admins, the member and group, and
 * offers the CSV export. Month, day and member are passed to reports.show and come back through
 * its filter, so the fields show the store's state and keep none of their own. The group is
 * different: the parent holds it and gets it back through onGroup. While an export runs the fields
 * are told to wait.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { DatePickerSheet } from '#ui/wheels/DatePickerSheet.tsx'
import { MonthPickerSheet } from '#ui/wheels/MonthPickerSheet.tsx'
import type { Organisation } from '../../Organisation.ts'
import { activePeople, namesApart } from '../../people/memberRules.ts'
import { groupTitle } from '../groups/groupName.ts'
import type { DailyReports } from './DailyReports.ts'
import styles from './statistics.module.css'

interface Props {
  organisation: Organisation
  reports: DailyReports
  admin: boolean
  /** The id of the group that is shown; empty for all. */
  group: string
  /**
   * Gets the chosen id, or an empty string for all groups.
   */
  onGroup: (group: string) => void
}

/** Which days, and for admins whose. */
export function ReportFilters({ admin, group, onGroup, organisation, reports }: Props) {
  const tr = useTr()
  const members = useStore(organisation, (view) => view.members)
  const { filter, isExporting, isLoading, report } = useStore(reports)
  // An empty day means the whole month. Choosing a month therefore clears the day, while choosing
  // a day sets its month along with it: 2026-03-15 gives 2026-03.
  const { day, member, month } = filter
  const present = activePeople(members)
  // Built from all present people, before those without an id are dropped.
  const nameOf = namesApart(present)
  // The id is what the filter stores, so somebody without one can't be offered. The ids share the
  // list with the fixed values all and me.
  const people = present.flatMap((one) => (one.memberId ? { value: one.memberId, label: nameOf(one) } : []))
  // The groups come from the loaded report, one entry for each id however many members are in it;
  // without a report the map is empty.
  const groups = new Map(report?.members.map((one) => [one.group.id, one.group.name]))
  // The chosen group may have nobody in the report now shown, for example after a change of month.
  // Without this entry the select would have a value that is none of its options; its label falls
  // back to the id.
  if (group && !groups.has(group)) groups.set(group, '')
  return (
    // Why an export fails would go with whatever is shown next.
    <FormFields className={styles.filters} waits={isExporting}>
      <MonthPickerSheet
        required
        value={month}
        onChange={(chosen) => void reports.show({ month: chosen, day: '' })}
      />
      <DatePickerSheet
        value={day}
        title={tr('按日查看')}
        placeholder={tr('按日查看')}
        onChange={(chosen) => void reports.show({ day: chosen, month: chosen.slice(0, 7) })}
      />
      {admin && (
        <>
          <SelectSheet
            ariaLabel={tr('成员')}
            value={member}
            options={[
              { value: 'all', label: tr('全员汇总') },
              { value: 'me', label: tr('我的记录') },
              ...people,
            ]}
            onChange={(chosen) => void reports.show({ member: chosen })}
          />
          <SelectSheet
            ariaLabel={tr('考勤组')}
            value={group}
            options={[
              { value: '', label: `${tr('考勤组')} · ${tr('全部')}` },
              ...[...groups].map(([value, label]) => ({ value, label: groupTitle(label, tr) || value })),
            ]}
            onChange={onGroup}
          />
        </>
      )}
      {(day || admin) && (
        <div className={styles.actions}>
          {day && (
            <Button size="small" onClick={() => void reports.show({ day: '' })}>
              {tr('月度汇总')}
            </Button>
          )}
          {admin && (
            <Button
              size="small"
              busy={isExporting}
              disabled={isLoading}
              onClick={() => void reports.exportCsv()}
            >
              {tr('导出 CSV')}
            </Button>
          )}
        </div>
      )}
    </FormFields>
  )
}
