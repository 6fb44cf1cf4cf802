import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { AssistantMarkdown } from '#markdown/AssistantMarkdown.tsx'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import styles from './RecapCard.module.css'
import type { AiRecap } from './requestAiRecap.ts'

interface Props {
  recap: AiRecap
  onClose: () => void
}

/** What the user has missed, in a few words. It comes by itself, over messages that may be under a finger. */
export function RecapCard({ recap: { count = 0, omitted = 0, text }, onClose }: Props) {
  const tr = useTr()
  return (
    <section ref={ignoreEarlyTaps} className={styles.card} aria-label={tr('未读速览')}>
      <div className={styles.head}>
        <Icon name="sparkles" size={16} full />
        <h2 className={styles.title}>{tr('未读速览')}</h2>
        <IconButton icon="close" tone="dim" label={tr('关闭')} onClick={onClose} />
      </div>
      <div className={styles.body}>
        {omitted > 0 && (
          <p className={styles.note}>
            {fillPlaceholders(tr('仅总结了最近 {a} 条,更早的 {b} 条没有纳入'), { a: count, b: omitted })}
          </p>
        )}
        <AssistantMarkdown text={text} />
      </div>
    </section>
  )
}
