/*
 * Renders one punch as a line with its day, kind, time, way of checking and result, followed by
 * whatever `FieldPunchRecord` shows for it.
 */
import { useTr } from '#i18n/locale.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { oaPersonName } from '../../approvals/approvalTexts.ts'
import type { Organisation } from '../../Organisation.ts'
import { formatShortDateTime } from '../../phoneTimes.ts'
import { punchResultLabels } from '../attendanceLabels.ts'
import { FieldPunchRecord } from '../field/FieldPunchRecord.tsx'
import styles from './legacy.module.css'
import type { AttendanceRecord } from './legacyRecords.ts'

/**
 * Methods without an entry, such as "field", get no tag.
 */
const checks = new Map([
  ['ip', 'IP'],
  ['geo', 'GPS'],
])

interface Props {
  organisation: Organisation
  record: AttendanceRecord
  showsName: boolean
}

/** One punch with what was thought of it. */
export function LegacyRecordRow({ organisation, record, showsName }: Props) {
  const tr = useTr()
  const { at, day, kind, method, who } = record
  // Every status but "ok" and "late" is shown as early, a missing one included, so the label
  // lookup and `data-status` only meet three values. The CSV export writes the status as it came.
  const status = record.status === 'ok' || record.status === 'late' ? record.status : 'early'
  const check = checks.get(method)
  return (
    <div className={styles.record}>
      <div className={styles.punch}>
        <span className={styles.day}>{day.slice(5)}</span>
        <span className={styles.what}>
          {showsName && <span>{oaPersonName(who)}</span>}
          {showsName && ' · '}
          {tr(kind === 'in' ? '上班' : '下班')}
        </span>
        <span className={styles.outcome}>
          <span className={styles.at}>{formatShortDateTime(at)}</span>
          {check && <Tag>{check}</Tag>}
          <span className={styles.status} data-status={status}>
            {tr(punchResultLabels[status])}
          </span>
        </span>
      </div>
      <FieldPunchRecord organisation={organisation} punch={record} />
    </div>
  )
}
