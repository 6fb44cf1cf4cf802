import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import styles from './CloudSubsessionBar.module.css'

interface Props {
  /** What the conversation is about. */
  label?: string | undefined
  onBack: () => void
}

/** Leads back to the main conversation with the assistant in the cloud, whose header has no way back. */
export function CloudSubsessionBar({ label, onBack }: Props) {
  const tr = useTr()
  return (
    <div className={styles.bar}>
      <Button size="small" icon="chevronLeft" onClick={onBack}>
        {tr('回到主对话')}
      </Button>
      <span className={styles.text}>{[tr('另一段对话'), label].filter(Boolean).join(' · ')}</span>
    </div>
  )
}
