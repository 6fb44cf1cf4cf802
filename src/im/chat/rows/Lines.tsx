/*
 * Draws the chat rows that are no ordinary bubble: what the relay says, messages taken back, and
 * those of blocked people. SystemLine reads a card from the message's quote and hands two kinds on
 * to a view of their own: a handover, and remote assistance in a direct chat. Whatever is left
 * becomes one line of notice text, with an OfficeButton if a card came with it. Taps open a layer
 * of the visit or, for a withdrawn message, put its old text back into the draft.
 */
import { HandoverMessageCard } from '#colleagues/moving/HandoverMessageCard.tsx'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { RemoteAssistCard } from '#remote/assist/view/RemoteAssistCard.tsx'
import { isDirectChat } from '#shared/im/conversationIds.ts'
import { renderGroupNotice } from '#shared/im/groupNotices.ts'
import { systemCardOf } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useIm } from '../../Im.ts'
import { useConv, useVisit } from '../ChatContext.ts'
import { appendToDraft } from './appendToDraft.ts'
import { Face } from './Face.tsx'
import styles from './ImMessageRow.module.css'
import type { RowProps } from './ImMessageRow.tsx'
import { OfficeButton } from './OfficeButton.tsx'
import { isOwnMessage } from './rowKind.ts'
import { useWriterName } from './useWriterName.ts'

/**
 * Keyed by the state an approval card carries; the values go through `tr` when shown. A state that
 * is not listed here reads '已处理' in SystemLine.
 */
const approvalStates: Readonly<Record<string, string>> = {
  approved: '已同意',
  rejected: '已拒绝',
  reassigned: '已转交',
  cancelled: '已撤回',
}

/** What the relay itself says in a chat. */
export function SystemLine({ message, isKeyEntry }: RowProps) {
  const tr = useTr()
  const { ctl } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const conv = useConv()
  const card = systemCardOf(message.quote)
  if (card?.kind === 'handover') return <HandoverLine id={card.id} name={card.name} message={message} />
  if (card?.kind === 'remoteAssistance' && isDirectChat(conv)) {
    return <AssistanceLine id={card.id} message={message} isKeyEntry={isKeyEntry} />
  }
  // Remote assistance gets this far only outside a direct chat. It is dropped here because
  // OfficeButton takes only cards with an `org`, so such a message stays plain text without a
  // button.
  const office = card?.kind === 'remoteAssistance' ? undefined : card
  // Only an approval that is already processed gets its outcome after the notice: with the state
  // 'approved' the line ends in ' · 已同意'. Payslips and open approvals show the notice and the
  // button alone.
  const isDecided = office?.kind === 'approval' && office.isProcessed
  return (
    <div className={styles.line} data-seq={message.seq || undefined}>
      <span dir="auto">{renderGroupNotice(message.body, displayNameOf)}</span>
      {isDecided && ` · ${tr(approvalStates[office.state] ?? '已处理')}`}
      {office && <OfficeButton card={office} />}
    </div>
  )
}

function HandoverLine({ id, message, name }: { id: string; name: string; message: ImMessage }) {
  const { layers } = useVisit()
  return (
    <div data-seq={message.seq || undefined}>
      <HandoverMessageCard
        name={name}
        onOpen={() => layers.show({ kind: 'handover', id, messageId: message.id })}
      />
    </div>
  )
}

/** Whoever asked for the help, or offered it, stands beside it. */
function AssistanceLine({ id, message, isKeyEntry }: RowProps & { id: string }) {
  const { ctl, messaging } = useIm()
  const { layers } = useVisit()
  const isOwn = isOwnMessage(message, messaging.signIn.me)
  return (
    <div className={styles.row} data-own={isOwn || undefined} data-seq={message.seq || undefined}>
      <Face message={message} name={useWriterName(message)} isOwn={isOwn} isKeyEntry={isKeyEntry} />
      <div className={styles.body}>
        <RemoteAssistCard
          ctl={ctl}
          id={id}
          conv={useConv()}
          onOpen={() => layers.show({ kind: 'assistance', id })}
        />
      </div>
    </div>
  )
}

/** A message that was taken back. */
export function WithdrawnLine({ message }: RowProps) {
  const tr = useTr()
  const { me } = useIm().messaging.signIn
  const visit = useVisit()
  const { sender, seq } = message
  const isOwn = isOwnMessage(message, me)
  // The thread is asked for the old text by seq, and only for the user's own message. Where it has
  // none, the line still tells of the withdrawal but offers no button for editing again.
  const text = isOwn ? visit.thread.withdrawnText(seq) : undefined
  return (
    <div className={styles.line} data-seq={seq || undefined}>
      {isOwn ? tr('你撤回了一条消息') : `${sender} ${tr('撤回了一条消息')}`}
      {text && (
        <button type="button" className={styles.act} data-once onClick={() => appendToDraft(visit, text)}>
          {tr('重新编辑')}
        </button>
      )}
    </div>
  )
}

/**
 * Shows neither the sender nor the body, so nothing of what was written reaches the page. The row
 * still carries its seq like the other lines, and leaves the attribute off while the seq is 0.
 */
export function BlockedLine({ message }: RowProps) {
  const tr = useTr()
  return (
    <div className={styles.line} data-seq={message.seq || undefined}>
      {tr('已屏蔽的消息')}
    </div>
  )
}
