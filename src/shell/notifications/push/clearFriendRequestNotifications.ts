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
