import { removeDeliveredPushes } from '#platform/plugins/pushNotifications.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { isRecord } from '#shared/records.ts'

/** Takes the phone's notifications of friend requests away: those of one person, or all. */
export const clearFriendRequestNotifications = (username?: string) =>
  removeDeliveredPushes(
    ({ friendRequest }) =>
      isRecord(friendRequest) &&
      (username === undefined ||
        (typeof friendRequest.from === 'string' && normalizeAccount(friendRequest.from) === username)),
  )

/** Those of messages in these chats. */
export const clearMessageNotifications = (convs: readonly string[]) => {
  const routes = new Set<unknown>(convs.map((conv) => `im:${conv}`))
  return removeDeliveredPushes(
    ({ attention, conv, route }) => !attention && routes.has(route ?? (conv && `im:${conv}`)),
  )
}
