import { useTr } from '#i18n/locale.ts'
import type { SessionJobState } from '#shared/tasks/teamProgress.ts'
import { LiveDots } from '#ui/kit/Dot.tsx'
import styles from './rows.module.css'

/** What goes on behind a session, or ended there unseen. */
export function WorkMark({ state }: { state?: SessionJobState }) {
  const tr = useTr()
  if (!state) return null
  return state === 'running' ? (
    <LiveDots label={tr('后台任务进行中')} />
  ) : (
    <span className={styles.news} role="img" aria-label={tr('后台有新结果')} />
  )
}
