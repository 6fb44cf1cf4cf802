/*
 * Draws one quota as a row, with total, used and left hours when the quota has them. A quota
 * without hours shows its old numbers with no unit and a note that they still have to be checked,
 * so they can't be mistaken for hours. Figure draws each number and adds the approximate days when
 * the conversion is known.
 */
import { useTr } from '#i18n/locale.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { formatQuantity, hoursToDays } from '../quantities.ts'
import { hoursText } from '../rules/texts.ts'
import type { LeaveQuota } from './leaveQuota.ts'
import styles from './statistics.module.css'

interface Props {
  quota: LeaveQuota
  /** Missing while nobody knows it. */
  hoursPerDay: number | undefined
  showsName: boolean
  /**
   * Only disables the button; whether there is one at all depends on onDelete. A caller that
   * passes onDelete without this gets a button that can't be pressed.
   */
  mayDelete?: boolean
  onDelete?: () => void
}

export function LeaveQuotaRow({ hoursPerDay, mayDelete, onDelete, quota, showsName }: Props) {
  const tr = useTr()
  // hours is one object or nothing, so the three figures appear together or not at all; a total of
  // 0 still counts as known.
  const { hours, kind, legacyTotal, legacyUsed, name } = quota
  return (
    <Row
      title={showsName ? `${name} · ${tr(kind)}` : tr(kind)}
      note={
        hours ? (
          <span className={styles.figures}>
            <Figure label={tr('共')} hours={hours.total} hoursPerDay={hoursPerDay} />
            <Figure label={tr('已用')} hours={hours.used} hoursPerDay={hoursPerDay} />
            <Figure label={tr('剩')} hours={hours.left} hoursPerDay={hoursPerDay} />
          </span>
        ) : (
          <span className={styles.lines}>
            <span>{tr('历史额度待核对')}</span>
            <span>
              {fillPlaceholders(tr('原额度 {total} · 原已用 {used}'), {
                total: formatQuantity(legacyTotal),
                used: formatQuantity(legacyUsed),
              })}
            </span>
            <span>{tr('请管理员核对原单位后迁移，当前未折算为小时。')}</span>
          </span>
        )
      }
      action={
        onDelete && (
          <IconButton
            icon="trash"
            size={16}
            tone="dim"
            label={tr('删除额度')}
            aria-description={`${name} · ${tr(kind)}`}
            disabled={!mayDelete}
            onClick={onDelete}
          />
        )
      }
    />
  )
}

interface FigureProps {
  label: string
  hours: number
  hoursPerDay: number | undefined
}

/**
 * A negative number, such as -4 left after using more than was given, is marked with data-wrong.
 * The || undefined matters: React would write false out as data-wrong="false", and a style that
 * looks for the attribute alone would match it.
 */
function Figure({ hours, hoursPerDay, label }: FigureProps) {
  const tr = useTr()
  return (
    <span className={styles.figure} data-wrong={hours < 0 || undefined}>
      <span>
        {label} {hoursText(hours, tr)}
      </span>
      {hoursPerDay !== undefined && (
        <small>{fillPlaceholders(tr('约 {days} 天'), { days: hoursToDays(hours, hoursPerDay) })}</small>
      )}
    </span>
  )
}
