interface PendingAttachment {
  uploading?: boolean
  error?: unknown
}

/** Whether a message may go out now or is parked until its attachments are uploaded. */
export const attachmentSendGate = (items: readonly PendingAttachment[]): 'wait' | 'send' =>
  items.some((item) => item.uploading) ? 'wait' : 'send'

/** What becomes of a parked message once an upload has ended. */
export const pendingSendGate = (items: readonly PendingAttachment[]): 'wait' | 'drop' | 'send' =>
  attachmentSendGate(items) === 'wait' ? 'wait' : items.some((item) => item.error) ? 'drop' : 'send'
