/*
 * Removes a phone's notices for requests that are no longer pending, both the local notifications
 * and the delivered pushes. Both are matched by host and id, and pushes also by revision, so a
 * notice newer than the known record stays.
 */
import { cancelNotification } from '#platform/plugins/backgroundService.ts'
import { removeDeliveredPushes } from '#platform/plugins/pushNotifications.ts'
import { isRecord } from '#shared/records.ts'
import type { AttentionRecord } from './AttentionAdapter.ts'

/** Takes the phone's notifications of requests away that nobody has to answer any more. */
export async function clearAttentionNotices(records: readonly AttentionRecord[]) {
  // Interrupted requests count as settled here as well.
  const settled = records.filter(({ item }) => item.state !== 'pending')
  if (settled.length === 0) return
  const revisions = new Map(settled.map(({ host, item }) => [`${host}-${item.id}`, item.revision]))
  for (const name of revisions.keys()) void cancelNotification(`attention-${name}`)
  await removeDeliveredPushes(({ attention }) => {
    if (!isRecord(attention)) return false
    const upTo = revisions.get(`${attention.host}-${attention.id}`)
    // With revision 3 settled, pushes of revisions 1 to 3 go and one of revision 4 stays. A push
    // without a numeric revision counts as 0 and goes.
    return upTo !== undefined && (typeof attention.revision === 'number' ? attention.revision : 0) <= upTo
  })
}
