import { WebSocket } from 'ws'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Controller } from '#relay/controller.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Messaging } from './Messaging.ts'
import { type MessagingController, SignIn } from './SignIn.ts'
import { surroundingsOfPage } from './surroundings.ts'
import { memoryThreads } from './threads/testConversation.ts'

/** What stays of a phone when its app starts anew. */
export const testPhone = () => ({ keyValue: memoryKeyValue(), keptThreads: memoryThreads() })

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
  Object.defineProperty(ctl, 'imStatus', { get: () => controller.status })
  const seen = new Listeners()
  const page = { isHidden: false }
  const messaging = new Messaging(new SignIn(ctl), {
    ...surroundingsOfPage,
    ...phone,
    isHidden: () => page.isHidden,
    onSeen: seen.add,
  })
  return {
    messaging,
    phone,
    close: () => controller.close(),
    hide(isHidden: boolean) {
      page.isHidden = isHidden
      if (!isHidden) seen.tell()
    },
  }
}
