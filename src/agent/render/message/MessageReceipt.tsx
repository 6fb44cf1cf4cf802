import { useTr } from '#i18n/locale.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ReceiptState } from '../contexts.ts'

const labels: Record<ReceiptState, string> = { read: '已读', withdrawn: '已撤下', sent: '已送达' }

export function MessageReceipt({ state }: { state: ReceiptState }) {
  const tr = useTr()
  return <span data-receipt={state}>{tr(labels[state])}</span>
}

type Delivery = Pick<SessionMessage, 'deliveryUnread' | 'deliveryWithdrawn' | 'insertedMidRun'>

export const receiptOf = ({ deliveryUnread, deliveryWithdrawn }: Delivery): ReceiptState =>
  deliveryWithdrawn === true ? 'withdrawn' : deliveryUnread === true ? 'sent' : 'read'

/** Only what reached a turn that was already running can have been overlooked; other messages need no receipt. */
export const shownReceiptOf = (message: Delivery) =>
  message.insertedMidRun || receiptOf(message) !== 'read' ? receiptOf(message) : undefined
