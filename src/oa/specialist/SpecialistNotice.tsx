import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import type { OaSpecialist } from './OaSpecialist.ts'
import styles from './SpecialistNotice.module.css'

interface Props {
  specialist: OaSpecialist
  /** The conversation that it stands in; one with somebody else it doesn't concern. */
  session?: string
  /** Tries once more to open the conversation. */
  onRetry?: () => void
  onClose?: () => void
}

/** Tells how it stands with the way to the office's assistant. */
export function SpecialistNotice({ specialist, session, onRetry, onClose = specialist.dismiss }: Props) {
  const tr = useTr()
  const { isWaiting, notice } = useStore(specialist)
  if (!notice || (session !== undefined && !specialist.isAbout(session))) return null
  return (
    <div key={notice} ref={tellNews} role="status" className={styles.notice}>
      <span className={styles.text}>{notice}</span>
      {onRetry && !isWaiting && (
        <Button size="small" onClick={onRetry}>
          {tr('重试')}
        </Button>
      )}
      <Button size="small" onClick={onClose}>
        {tr(isWaiting ? '取消等待' : '关闭')}
      </Button>
    </div>
  )
}
