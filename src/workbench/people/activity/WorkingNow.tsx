import { elapsedClockLabel } from '#shared/text/clockText.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useNow } from '#ui/useNow.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { elapsedSeconds } from './activityPhase.ts'
import styles from './WorkingNow.module.css'

interface Props {
  headline: string
  isIdle?: boolean
  /** When the work began, as its own device tells. */
  toldAt: number | undefined
  firstSeenAt: number
}

/** What somebody is doing, and for how long. */
export const WorkingNow = ({ headline, isIdle, ...times }: Props) => (
  <div className={styles.now}>
    <span className={styles.spinner} data-idle={isIdle || undefined}>
      <Spinner size={14} />
    </span>
    <b>{headline}</b>
    <Elapsed {...times} />
  </div>
)

/** Its seconds don't have all the rest drawn anew. */
function Elapsed({ toldAt, firstSeenAt }: Pick<Props, 'firstSeenAt' | 'toldAt'>) {
  const tr = useWorkbenchTr()
  const elapsed = elapsedClockLabel(elapsedSeconds(toldAt, firstSeenAt, useNow(1000)))
  return (
    <span className={styles.elapsed} role="timer" aria-label={`${tr('已运行时长')} ${elapsed}`}>
      {fillPlaceholders(tr('已运行 {elapsed}'), { elapsed })}
    </span>
  )
}
