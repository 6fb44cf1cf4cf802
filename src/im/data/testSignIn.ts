import { WebSocket } from 'ws'
import { systemClock } from '#platform/clock.ts'
import { Controller } from '#relay/controller.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Messaging } from './Messaging.ts'
import { TestWindow } from './outbox/testWindow.ts'
import { type MessagingController, SignIn } from './SignIn.ts'
import { testPhone, testSurroundings } from './testSurroundings.ts'

/** The messaging of somebody who is signed in to the sandbox. */
export async function signInTo(
  sandbox: { url: string },
  account: Record<string, string>,
  phone = testPhone(),
) {
  const url = `${sandbox.url}/cn`
  const controller = new Controller({ WebSocket })
  const { username = '', password = '' } = account
  const { token } = await controller.login(url, username, password, false)
  const online = new Promise<void>((resolve) => controller.onLinkRestored(resolve))
  await controller.connect(url, token!, username, password, 'm-test')
  await online
  const ctl: MessagingController = Object.assign(Object.create(controller), {
    onImStatus: controller.onStatus,
  })
  let isClosed = false
  Object.defineProperties(ctl, {
    imStatus: { get: () => controller.status },
    // Nothing goes on in a window that was closed.
    username: { get: () => (isClosed ? '' : username) },
  })
  const seen = new Listeners()
  const page = { isHidden: false }
  const window = new TestWindow()
  const surroundings = testSurroundings(systemClock, {
    ...phone,
    windows: window,
    isHidden: () => page.isHidden,
    onSeen: seen.add,
  })
  const messaging = new Messaging(new SignIn(ctl), surroundings)
  return {
    messaging,
    phone,
    close() {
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
