import { useTr } from '#i18n/locale.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useRetries } from '#ui/useRetries.ts'
import styles from './AssistantSettingsPage.module.css'

interface Props {
  reach: HostReach
  /** The computer hasn't answered yet; else it can't. */
  isWaiting: boolean
  /** That it is too old for this, in Chinese. */
  tooOld: string
  /** It may just have been busy. */
  onRetry: () => void
}

/** Stands where the computer's answer would. */
export function NoAnswer({ reach, isWaiting, tooOld, onRetry }: Props) {
  const tr = useTr()
  useRetries(!isWaiting && reach === 'there', onRetry)
  if (reach === 'away') return <p className={styles.waiting}>{tr('该电脑已离线')}</p>
  if (!isWaiting && reach === 'there') return <p className={styles.waiting}>{tr(tooOld)}</p>
  return (
    <p className={styles.waiting} role="status">
      <Spinner /> {tr('加载中…')}
    </p>
  )
}
