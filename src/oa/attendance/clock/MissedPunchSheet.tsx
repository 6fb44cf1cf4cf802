import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { PunchKind } from '../rules/receipt.ts'
import styles from './clock.module.css'
import { isMakeupPending } from './missedPunch.ts'
import type { AttendanceAlert } from './overview.ts'

interface Props {
  day: string
  alerts: readonly AttendanceAlert[]
  /** The organisation has a kind of approval for it. */
  isPossible: boolean
  choose: (side: PunchKind) => void
  close: Close
}

/** Asks which punch of a day is missing. */
export function MissedPunchSheet({ day, alerts, isPossible, choose, close }: Props) {
  const tr = useTr()
  const sides = [
    { side: 'in', label: '上班卡' },
    { side: 'out', label: '下班卡' },
  ] as const
  return (
    <Sheet title={tr('申请补卡')} subtitle={day} close={close}>
      {isPossible ? (
        <div className={styles.sides}>
          {sides.map(({ label, side }) => (
            <Button
              key={side}
              wide
              disabled={isMakeupPending(alerts, day, side)}
              onClick={() => choose(side)}
            >
              {tr(label)}
            </Button>
          ))}
        </div>
      ) : (
        <p className={styles.none}>{tr('请管理员先创建补卡审批类型')}</p>
      )}
    </Sheet>
  )
}
