import type { GroupReceipt } from '#agent/delegations/marks/ColleagueMark.tsx'
import { useTr } from '#i18n/locale.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ReceiptState } from '../contexts.ts'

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

interface GroupDelivery {
  id: string
  isRead: boolean
}

/** Whether the assistant has read what a group sent; nothing for other messages. */
export const groupReceiptOf = ({ id, isRead }: GroupDelivery): GroupReceipt | undefined =>
  id.startsWith('group:') ? (isRead ? 'read' : 'sent') : undefined

type Delivery = Pick<SessionMessage, 'deliveryUnread' | 'deliveryWithdrawn' | 'isLeaving'>

export function receiptOf({ isLeaving, deliveryUnread, deliveryWithdrawn }: Delivery): ReceiptState {
  if (isLeaving === true) return 'leaving'
  if (deliveryWithdrawn === true) return 'withdrawn'
  return deliveryUnread === true ? 'sent' : 'read'
}
