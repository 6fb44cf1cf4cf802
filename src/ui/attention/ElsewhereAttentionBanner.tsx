/*
 * Picks the conversations other than the open one from the inbox's entries and draws a banner for
 * them. A single one is named and opened directly; with several, the banner gives numbers and
 * leads to the inbox.
 */
import { useContext } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { elsewhereAttentionEntries } from '#shared/hosts/elsewhereAttentionEntries.ts'
import { Icon } from '../icons/Icon.tsx'
import { Button } from '../kit/Button.tsx'
import { AttentionInboxContext } from './attentionInbox.ts'
import styles from './ElsewhereAttentionBanner.module.css'

interface Props {
  host: string
  /** The conversation that is open. */
  sessionId: string
  onOpenSession: (session: { id: string; label?: string }) => void
}

/** Tells that the assistant waits for an answer in another conversation. */
export function ElsewhereAttentionBanner({ host, sessionId, onOpenSession }: Props) {
  const tr = useTr()
  const inbox = useContext(AttentionInboxContext)
  // Without an inbox the list is empty, and the check below ends the drawing.
  const { sessions, total } = elsewhereAttentionEntries(inbox?.entries ?? [], host, sessionId)
  const [first, ...others] = sessions
  if (!inbox || !first) return null

  const [id, { kind, label }] = first
  // A label of blanks becomes empty. The banner then shows the general name, and `onOpenSession`
  // gets no label at all.
  const name = label?.trim()
  const isAlone = others.length === 0
  // Two conversations with three entries in total would show 2 and 3; a single one shows its name
  // and what it needs.
  const about = isAlone
    ? `${name || tr('助理会话')} · ${tr(kind === 'permission' ? '需要操作确认' : '需要你回答')}`
    : fillPlaceholders(tr('{count} 段对话，共 {total} 项'), { count: sessions.size, total })
  return (
    <div role="status" className={styles.banner}>
      <Icon name="todo" size={18} full />
      <span className={styles.text}>
        {tr('另一段对话在等你确认')}
        <small>{about}</small>
      </span>
      <Button
        size="small"
        onClick={() => (isAlone ? onOpenSession({ id, ...(name && { label: name }) }) : inbox.open())}
      >
        {tr('去看看')}
      </Button>
    </div>
  )
}
