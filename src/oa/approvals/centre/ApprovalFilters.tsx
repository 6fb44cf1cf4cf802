/*
 * Draws the row of choices that narrow a list of approvals by type, status and month. It keeps no
 * state of its own: the filter comes in as a prop, and a choice goes out through onChange with
 * just the fields it alters, for the owner to merge. An empty string means no choice, both in the
 * filter and as the value of the first option in the two sheets. The button that clears them
 * appears while something is narrowed; it resets the archive switch too, but leaves the box.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { MonthPickerSheet } from '#ui/wheels/MonthPickerSheet.tsx'
import type { OaApprovalType } from '../../approvalType.ts'
import { approvalStatusLabel } from '../approvalTexts.ts'
import styles from './ApprovalFilters.module.css'
import { type ApprovalListFilter, isNarrowed, noChoice } from './ApprovalInbox.ts'

/**
 * These values go into the filter and the query as they are; only their labels are translated.
 */
const statuses = ['pending', 'approved', 'rejected', 'cancelled']

interface Props {
  filter: ApprovalListFilter
  types: readonly OaApprovalType[]
  onChange: (changes: Partial<ApprovalListFilter>) => void
}

export function ApprovalFilters({ filter, types, onChange }: Props) {
  const tr = useTr()
  const { month, status, type } = filter
  const look = (isSet: boolean) => `${styles.filter} ${isSet ? styles.set : ''}`
  return (
    <div className={styles.filters}>
      <SelectSheet
        title={tr('全部类型')}
        className={look(type !== '')}
        value={type}
        options={[
          { value: '', label: tr('全部类型') },
          ...types.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        onChange={(chosen) => onChange({ type: chosen })}
      />
      <SelectSheet
        title={tr('全部状态')}
        className={look(status !== '')}
        value={status}
        options={[
          { value: '', label: tr('全部状态') },
          ...statuses.map((value) => ({ value, label: approvalStatusLabel(value, tr) })),
        ]}
        onChange={(chosen) => onChange({ status: chosen })}
      />
      <MonthPickerSheet
        title={tr('按月份筛选')}
        filter={tr('按月份筛选')}
        className={look(month !== '')}
        value={month}
        onChange={(chosen) => onChange({ month: chosen })}
      />
      {isNarrowed(filter) && (
        <Button kind="text" size="small" onClick={() => onChange(noChoice)}>
          {tr('清除筛选')}
        </Button>
      )}
    </div>
  )
}
