/*
 * Builds Messaging on a signed-in controller, through an object that inherits from it and
 * overrides what tells of the relay and the user. Whether the relay is found, the window closed or
 * the page hidden is looked up at each call, so a later close or hide changes what Messaging sees.
 * Handing the returned phone to another call starts the app anew on the same storage.
 */
import { systemClock } from '#platform/clock.ts'
import { Controller } from '#relay/controller.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { RelayStatus } from '#relay/socket/RelayConnection.ts'
import type { testPhone } from '#relay/testPhone.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Messaging } from './Messaging.ts'
import type { MessagingController } from './MessagingSignIn.ts'
import { TestWindow } from './outbox/testWindow.ts'
import { memoryPhone, testSurroundings } from './testSurroundings.ts'

/** The messaging of somebody who signs in to the sandbox; their relay may take a while to be found. */
export async function signInTo(
  { WebSocket, enter }: Pick<ReturnType<typeof testPhone>, 'WebSocket' | 'enter'>,
  account: Record<string, string>,
  phone = memoryPhone(),
  { findsRelayAfterMs = 0 } = {},
) {
  const controller = new Controller({ WebSocket })
  await enter(controller, account)
  const username = account.username!
  const relayFound = new Listeners()
  let isRelayKnown = findsRelayAfterMs === 0
  if (!isRelayKnown)
    setTimeout(() => {
      isRelayKnown = true
      relayFound.tell()
    }, findsRelayAfterMs)
  const ctl: MessagingController = Object.assign(Object.create(controller), {
    httpAuth: () => (isRelayKnown ? controller.httpAuth() : null),
    onImStatus(listener: (status: RelayStatus) => void) {
      // The controller's own status may stay the same when the relay is found, so that moment
      // tells the listener too.
      const stops = [controller.onStatus(listener), relayFound.add(() => listener(controller.status))]
      return () => {
        for (const stop of stops) stop()
      }
    },
  })
  let isClosed = false
  // Object.assign would read a getter once and copy its value; defined here, both are worked out
  // at each read.
  Object.defineProperties(ctl, {
    imStatus: { get: () => (isRelayKnown ? controller.status : 'disconnected') },
    // Nothing goes on in a window that was closed.
    username: { get: () => (isClosed ? '' : username) },
  })
  const seen = new Listeners()
  const page = { isHidden: false }
  const window = new TestWindow()
  const surroundings = testSurroundings(systemClock, {
    ...phone,
    windows: window,
    // Goes past the delay: with findsRelayAfterMs at 500, this can name the relay while
    // ctl.httpAuth() still gives null.
    storedRelay: () => controller.httpAuth()?.base,
    isHidden: () => page.isHidden,
    onSeen: seen.add,
  })
  const messaging = new Messaging(signedInTo(ctl), surroundings)
  return {
    messaging,
    phone,
    close() {
      // Comes first, so that whatever closing the controller sets off already finds an empty
      // username.
      isClosed = true
      controller.close()
      window.close()
    },
    hide(isHidden: boolean) {
      page.isHidden = isHidden
      if (!isHidden) seen.tell()
    },
  }
}
