import { useTr } from '#i18n/locale.ts'
import type { ReceiptState } from '../contexts.ts'

const labels: Record<ReceiptState, string> = { read: '已读', withdrawn: '已撤下', sent: '已送达' }

export function MessageReceipt({ state }: { state: ReceiptState }) {
  const tr = useTr()
  return <span data-receipt={state}>{tr(labels[state])}</span>
}

interface Delivery {
  deliveryUnread?: boolean
  deliveryWithdrawn?: boolean
}

export const receiptOf = ({ deliveryUnread, deliveryWithdrawn }: Delivery): ReceiptState =>
  deliveryWithdrawn === true ? 'withdrawn' : deliveryUnread === true ? 'sent' : 'read'
