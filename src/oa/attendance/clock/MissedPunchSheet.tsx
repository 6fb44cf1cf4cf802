/*
 * Offers the two punches of one day to choose from and hands the chosen side to the caller. An
 * obstacle takes the place of both buttons.
 */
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
  /**
   * A button is disabled while a pending alert covers its side on this day; a pending "absent"
   * alert covers both.
   */
  alerts: readonly AttendanceAlert[]
  /** Why no approval can be asked for; empty when one can. */
  obstacle: string
  /**
   * Choosing does not close the sheet from here; that is left to whoever passes the callback.
   */
  choose: (side: PunchKind) => void
  close: Close
}

/** Asks which punch of a day is missing. */
export function MissedPunchSheet({ day, alerts, obstacle, choose, close }: Props) {
  const tr = useTr()
  const sides = [
    { side: 'in', label: '上班卡' },
    { side: 'out', label: '下班卡' },
  ] as const
  return (
    <Sheet title={tr('申请补卡')} subtitle={day} close={close}>
      {obstacle ? (
        <p className={styles.none}>{obstacle}</p>
      ) : (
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
      )}
    </Sheet>
  )
}
