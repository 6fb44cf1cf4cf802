import { emit } from '#shared/events.ts'
import {
  isRecipient,
  openAttendanceFromPush,
  openAttentionRoute,
  pushRouteFromNotification,
} from '#shared/pendingRoutes.ts'
import { isRecord } from '#shared/records.ts'

/** Leads to what a tapped notification is about, and has what was missed since it came be read. */
export function openTapped(data: unknown) {
  const { oaAtt, route } = isRecord(data) ? data : {}
  if (typeof route === 'string' && route.startsWith('oa-att:')) {
    // Whoever opens the day looks whether it is the recipient who is signed in.
    if (isRecord(oaAtt) && isRecipient(oaAtt.recipient))
      openAttendanceFromPush(route, oaAtt.kind, oaAtt.recipient)
    return
  }
  if (!openAttentionRoute(route)) pushRouteFromNotification(data)
  emit('tovra:attention-refresh')
}
