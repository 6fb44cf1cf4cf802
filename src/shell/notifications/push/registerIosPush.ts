/*
 * Connects the platform's push events to a `PushRegistration`, which gets its token, permission
 * and sign-in through callbacks. Signs that the app or its connection is back wake the
 * registration, and losing the foreground puts it to sleep. Taps and incoming notifications bypass
 * it and go to `openTapped` and `takeReceived`.
 */
import { readAppInfo } from '#platform/appInfo.ts'
import { onAppActiveChange, onPageSeen } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { isIos } from '#platform/native.ts'
import { mayNotify, onPushes, requestPushToken } from '#platform/plugins/pushNotifications.ts'
import { isCurrentRecipient } from '#relay/http/currentRecipient.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { openTapped } from './openTapped.ts'
import { PushRegistration } from './PushRegistration.ts'
import { takeReceived } from './takeReceived.ts'

/** Lets the relay notify this iPhone, and follows its notifications; the answer ends it. */
export function registerIosPush(ctl: MultiNodeController) {
  if (!isIos) return () => {}
  const registration = new PushRegistration({
    clock: systemClock,
    mayNotify,
    requestToken: requestPushToken,
    // Changes with the account, the relay's address or the token, so a renewed sign-in gives
    // another key. Without a token there is none.
    pushAuthKey() {
      const auth = ctl.httpAuth()
      return auth?.token ? JSON.stringify([ctl.account, auth.base, auth.token]) : undefined
    },
    // False stands for a failed try, be it an unreadable app id or a reply without `ok`.
    async upload(token) {
      const app = await readAppInfo().catch(() => undefined)
      if (!app?.id) return false
      const body = { token, bundleId: app.id, capabilities: { privateIm: true } }
      const reply = await signedInTo(ctl).ask('POST', '/app/im/push/ios', { as: 'oa', body })
      return reply?.ok !== undefined
    },
  })
  // Taken off the object and passed on bare, so these have to work without `this`.
  const { sleep, takeToken, tokenFailed } = registration
  const wake = () => document.hidden || registration.wake()
  const stops = [
    onPushes({
      token: takeToken,
      tokenFailed,
      tapped: ({ data }) => openTapped(data),
      received(notification) {
        // Taken before `takeReceived` waits for anything, so that the later check compares with
        // the sign-in at the notification's arrival.
        const isSame = sameSignIn(ctl)
        void takeReceived(notification, {
          isCurrentRecipient: (recipient) => isCurrentRecipient(ctl, recipient),
          isCurrent: () => isSame() && !document.hidden,
        })
      },
    }),
    onAppActiveChange((active) => active || sleep()),
    onPageSeen(wake),
    ctl.onImStatus(wake),
    ctl.onAttentionConnection(wake),
    sleep,
  ]
  wake()
  return () => {
    for (const stop of stops) stop()
  }
}
