/*
 * Plays an iOS phone that still shows a friend request and a chat message from before the app
 * started. Once `followMessaging` has learnt that no request is open, only the request may
 * disappear.
 */
import { expect, test } from 'vitest'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios', '')
/**
 * Imported after `playPhone` has run, so these modules load with the played phone already in
 * place.
 */
const { messagingFor } = await import('#im/data/Messaging.ts')
const { removeDeliveredPushes } = await import('#platform/plugins/pushNotifications.ts')
const { testRelay } = await import('#relay/testRelay.ts')
const { createMessagingCounts, followMessaging } = await import('./messaging.ts')
type MultiNodeController = import('#relay/multiNodeController.ts').MultiNodeController

/** The data of all that the phone shows. */
async function delivered() {
  const shown: unknown[] = []
  // Used only to read: the callback notes each entry and answers false, so nothing is removed.
  await removeDeliveredPushes((data) => {
    shown.push(data)
    return false
  })
  return shown
}

test('a friend request that came and was answered elsewhere while the app was closed leaves no notification', async () => {
  // No friends and nobody asking: the request was answered elsewhere.
  const { ctl: signIn } = testRelay('demo', { 'GET /app/im/friends': { friends: [], incoming: [] } })
  const background = { backgroundSocketUrl: () => undefined, backgroundApiAuth: () => undefined }
  const ctl = Object.assign(signIn, background) as unknown as MultiNodeController
  for (const data of [{ friendRequest: { from: 'Ming' } }, { route: 'im:d:1' }])
    phone.emit('PushNotifications', 'delivered', { id: JSON.stringify(data), data })
  const tr = (text: string) => text
  const stop = followMessaging(ctl, messagingFor(ctl), createMessagingCounts(ctl, tr), tr)
  await expect.poll(delivered).toEqual([{ route: 'im:d:1' }])
  stop()
})
