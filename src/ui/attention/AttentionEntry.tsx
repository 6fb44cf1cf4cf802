/*
 * Shows how much waits for the user and opens the inbox on a click. Count and `open` both come
 * from the context, so the two looks can't differ in what they tell.
 */
import { useContext } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Badge } from '../kit/Badge.tsx'
import { Button } from '../kit/Button.tsx'
import { Row } from '../kit/Row.tsx'
import styles from './AttentionEntry.module.css'
import { AttentionInboxContext } from './attentionInbox.ts'

interface Props {
  variant?: 'nav' | 'settings'
}

/** The way to the inbox: a button for headers, or a row of a card. */
export function AttentionEntry({ variant = 'nav' }: Props) {
  const tr = useTr()
  const inbox = useContext(AttentionInboxContext)
  // Without an inbox around it there is nothing to open, so nothing is drawn.
  if (!inbox) return null
  const { count, open } = inbox
  // The row leaves it out at zero, while the button passes it on whatever the count.
  const badge = <Badge count={count} />
  return variant === 'settings' ? (
    <Row icon="todo" title={tr('待处理')} value={count > 0 && badge} onClick={open} />
  ) : (
    <Button
      size="pill"
      icon="todo"
      aria-label={fillPlaceholders(tr('待处理，{count} 项'), { count })}
      onClick={open}
    >
      <span className={styles.word}>{tr('待处理')}</span>
      {badge}
    </Button>
  )
}
