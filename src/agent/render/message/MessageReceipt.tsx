/*
 * Turns the delivery flags of a message into one receipt state and draws that state as a short
 * label.
 */
import { isCallDeliveryId } from '#calls/engine/deliveryRecords.ts'
import { useTr } from '#i18n/locale.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ReceiptState } from '../contexts.ts'

/**
 * The Record type makes the compiler ask for a label as soon as a state is added.
 */
const labels: Record<ReceiptState, string> = {
  leaving: '发送中…',
  sent: '已送达',
  read: '已读',
  withdrawn: '已撤下',
}

export function MessageReceipt({ state }: { state: ReceiptState }) {
  const tr = useTr()
  return <span data-receipt={state}>{tr(labels[state])}</span>
}

type Delivery = Pick<SessionMessage, 'deliveryUnread' | 'deliveryWithdrawn' | 'isLeaving'>

/**
 * The order matters: leaving wins over withdrawn, and withdrawn over unread. With no flag set the
 * result is 'read'.
 */
export function receiptOf({ isLeaving, deliveryUnread, deliveryWithdrawn }: Delivery): ReceiptState {
  if (isLeaving === true) return 'leaving'
  if (deliveryWithdrawn === true) return 'withdrawn'
  return deliveryUnread === true ? 'sent' : 'read'
}

/** What has become of a message that a group or a call has delivered; nothing for others. */
export function deliveryReceiptOf(
  message: Delivery & Pick<SessionMessage, 'id' | 'deliveryConsumed'>,
): ReceiptState | undefined {
  // Group messages need proof of reading: without deliveryConsumed they stay 'sent', where
  // receiptOf would say 'read'.
  if (message.id.startsWith('group:')) {
    return message.deliveryConsumed === true && message.deliveryUnread !== true ? 'read' : 'sent'
  }
  return isCallDeliveryId(message.id) ? receiptOf(message) : undefined
}
