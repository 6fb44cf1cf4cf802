import type { CSSProperties } from 'react'
import styles from './CallOrb.module.css'
import type { CallViewState } from './callView.ts'

/** Even a quiet voice can be seen. */
const shownLevel = (level: number) => (Number.isFinite(level) ? Math.min(1, Math.max(0, level * 3)) : 0)

/** The voice of the call: waves that rise with the sound, in a disc with two halos. `--orb` is its size. */
export function CallOrb({ state, level }: { state: CallViewState; level: number }) {
  return (
    <span
      className={styles.orb}
      data-state={state}
      style={{ '--level': shownLevel(level) } as CSSProperties}
      aria-hidden="true"
    >
      <span className={styles.disc}>
        <svg className={styles.waves} viewBox="0 0 120 120" aria-hidden="true">
          <path d="M0 66q20-18 40-6t44 2 36-8v106H0Z" />
          <path d="M0 78q24-14 46-2t40-6 34 4v86H0Z" />
          <path d="M0 92q18-10 40-2t44-4 36 0v74H0Z" />
        </svg>
      </span>
    </span>
  )
}
