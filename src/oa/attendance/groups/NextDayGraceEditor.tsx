/*
 * Edits the grace that a late evening gives on the next day: whether it is on, its tiers, and what
 * becomes of it when the next day is a day off. The value belongs to the parent, and each change
 * sends a complete new one through `onChange`. The only state here is a list of React keys that
 * runs parallel to the tiers, so whatever changes the number of tiers must change the keys in the
 * same step.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { TimePickerSheet } from '#ui/wheels/TimePickerSheet.tsx'
import type { GraceTier, NextDayGrace } from '../rules/nextDayGrace.ts'
import styles from './groups.module.css'

/**
 * The hint below the button names the same number in its text, so both have to change together.
 */
const mostTiers = 10
/**
 * Filled in when grace is switched on without tiers. With the first, leaving at 20:00 or later
 * allows arriving until 10:45.
 */
const firstTiers: readonly GraceTier[] = [
  { checkoutAt: '20:00', latestArrival: '10:45' },
  { checkoutAt: '23:00', latestArrival: '13:00' },
]

interface Props {
  value: NextDayGrace
  /** The relay can do with it. */
  supported: boolean
  onChange: (value: NextDayGrace) => void
}

/** How late somebody may come after a late evening. */
export function NextDayGraceEditor({ value, supported, onChange }: Props) {
  const tr = useTr()
  const { enabled, restDayPolicy, tiers } = value
  // A tier keeps its key when another one goes.
  const [keys, setKeys] = useState(() => tiers.map((_, at) => at))
  // Sets keys and tiers together. Editing a tier leaves out `changedKeys`, since count and order
  // stay. Deleting the middle of three turns the keys 0, 1, 2 into 0, 2; the next one added gets
  // 3, one more than the highest, so no key in use is given twice.
  const change = (changed: readonly GraceTier[], changedKeys = keys) => {
    setKeys(changedKeys)
    onChange({ ...value, tiers: changed })
  }
  // Switching off keeps the tiers, so switching on again brings them back. Only an empty list
  // takes the starting tiers, and the keys are then set anew, because the new rows would otherwise
  // have none.
  const enable = (on: boolean) => {
    const isFirst = on && tiers.length === 0
    if (isFirst) setKeys(firstTiers.map((_, at) => at))
    onChange({ ...value, enabled: on, tiers: isFirst ? firstTiers : tiers })
  }
  // Replaces one tier by position and merges the changes into it, so setting one of its times
  // leaves the other alone.
  const edit = (at: number, changes: Partial<GraceTier>) =>
    change(tiers.map((tier, index) => (index === at ? { ...tier, ...changes } : tier)))

  return (
    <div className={styles.grace}>
      <Checkbox checked={enabled} disabled={!supported} onChange={enable}>
        {tr('加班次日宽限')}
      </Checkbox>
      <p className={styles.note}>
        {tr(
          supported
            ? '只放宽迟到判定，不改变下班时间和实际工时。'
            : '当前服务器暂不支持，请更新服务器后配置次日宽限。',
        )}
      </p>
      {enabled && supported && (
        <>
          <p className={styles.note}>
            {tr('按有效上、下班记录判断；缺卡不触发。多个档位命中时取最晚到岗时间，不叠加普通迟到宽限。')}
          </p>
          {tiers.map((tier, at) => (
            // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out freely.
            <div
              key={keys[at]}
              role="group"
              aria-label={fillPlaceholders(tr('宽限档位 {n}'), { n: at + 1 })}
              className={styles.tier}
            >
              <div className={styles.tierHead}>
                <strong>{fillPlaceholders(tr('宽限档位 {n}'), { n: at + 1 })}</strong>
                <IconButton
                  icon="trash"
                  size={16}
                  tone="dim"
                  label={tr('删除档位')}
                  onClick={() =>
                    change(
                      tiers.filter((_, index) => index !== at),
                      keys.filter((_, index) => index !== at),
                    )
                  }
                />
              </div>
              <div className={styles.pair}>
                <Field label={tr('前次下班不早于')}>
                  <TimePickerSheet
                    value={tier.checkoutAt}
                    onChange={(checkoutAt) => edit(at, { checkoutAt })}
                  />
                </Field>
                <Field label={tr('次日最晚到岗')}>
                  <TimePickerSheet
                    value={tier.latestArrival}
                    onChange={(latestArrival) => edit(at, { latestArrival })}
                  />
                </Field>
              </div>
            </div>
          ))}
          <Button
            icon="plus"
            disabled={tiers.length >= mostTiers}
            onClick={() =>
              change([...tiers, { checkoutAt: '', latestArrival: '' }], [...keys, Math.max(-1, ...keys) + 1])
            }
          >
            {tr('添加档位')}
          </Button>
          <p className={styles.note}>
            {tr('最多10档；下班时间越晚，最晚到岗时间不能提前。凌晨04:00前的下班卡归前一考勤日。')}
          </p>
          <Field label={tr('次日是休息日时')}>
            <SelectSheet<NextDayGrace['restDayPolicy']>
              ariaLabel={tr('次日是休息日时')}
              value={restDayPolicy}
              options={[
                { value: 'discard', label: tr('不顺延，宽限作废') },
                { value: 'next_workday', label: tr('顺延至下一工作日') },
              ]}
              onChange={(policy) => onChange({ ...value, restDayPolicy: policy })}
            />
          </Field>
        </>
      )}
    </div>
  )
}
