import { clearAttentionNotices } from '#attention/inbox/clearAttentionNotices.ts'
import { readAttentionRecord } from '#attention/inbox/MissedRecords.ts'
import type { PushNotification } from '#platform/plugins/pushNotifications.ts'
import { emit } from '#shared/events.ts'
import { parseAttendanceNotice } from '#shared/office/attendanceNotice.ts'
import { isRecord } from '#shared/records.ts'

interface Services {
  isCurrentRecipient(recipient: unknown): Promise<boolean>
  /** The app is still on screen, with the same person signed in. */
  isCurrent(): boolean
}

/** Tells the app what a notification says that comes while it is on screen. */
export async function takeReceived({ title, body, data }: PushNotification, services: Services) {
  const { attention, oaAtt, route } = isRecord(data) ? data : {}
  if (isRecord(attention) && attention.host && attention.id) {
    const record = readAttentionRecord(attention)
    if (record) void clearAttentionNotices([record])
    emit('tovra:attention-refresh')
  }
  if (!isRecord(oaAtt)) return
  const { recipient } = oaAtt
  const notice = parseAttendanceNotice({ ...oaAtt, t: 'oa', event: 'att-notice', route, title, body })
  if (notice && (await services.isCurrentRecipient(recipient)) && services.isCurrent())
    emit('tovra:attendance-notice', { ...notice, recipient })
}
