import { useTr } from '#i18n/locale.ts'
import { clamp } from '#shared/clamp.ts'
import styles from './UploadProgressRing.module.css'

interface Props {
  pct?: number
  /** What happens before anything is sent: "cloud", "transcode" or another step. */
  phase?: string | undefined
  /** Lies only over the mark at the beginning of a line, whose words stay readable. */
  isOnMark?: boolean | undefined
}

const radius = 20
const round = 2 * Math.PI * radius

/** Lies over a picture, a video or a file while it is being sent. */
export function UploadProgressRing({ pct, phase, isOnMark }: Props) {
  const tr = useTr()
  const known = Number.isFinite(pct) ? clamp(Math.round(pct!), 0, 99) : undefined
  const label =
    phase === 'cloud' ? tr('从 iCloud 下载') : phase === 'transcode' ? tr('视频转码中') : tr('发送中')
  return (
    <span
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={known}
      className={styles.ring}
      data-on-mark={isOnMark || undefined}
    >
      <svg
        width="48"
        height="48"
        viewBox="0 0 48 48"
        data-turning={known === undefined || undefined}
        aria-hidden="true"
      >
        <circle cx="24" cy="24" r={radius} className={styles.track} />
        <circle
          cx="24"
          cy="24"
          r={radius}
          className={styles.arc}
          strokeDasharray={`${(round * (known ?? 25)) / 100} ${round}`}
        />
      </svg>
      {known !== undefined && <b className={styles.percent}>{known}%</b>}
      {phase !== undefined && !isOnMark && <span className={styles.phase}>{label}</span>}
    </span>
  )
}
