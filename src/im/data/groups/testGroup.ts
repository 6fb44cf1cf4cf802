import { beforeEach, expect, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { followRelay } from '../news/followRelay.ts'
import { signInTo } from '../testSignIn.ts'
import { memoryPhone } from '../testSurroundings.ts'

/** A sandbox for one file of tests, with a new account in each test that is in a group of Lin's with Yuan. */
export function testGroup(startSandbox: Parameters<typeof testPhone>[0]) {
  vi.stubGlobal('window', new EventTarget())
  const phones = testPhone(startSandbox)
  const it = { conv: '', username: '' }
  const stops: (() => void)[] = []
  let account: Record<string, string>

  const order = (action: string, more: object = {}) =>
    phones.sandbox.control({ action, account: it.username, ...more })

  beforeEach(() => {
    account = phones.newAccount()
    it.username = account.username!
    it.conv = (order('group', { title: '徒步', members: ['lin', 'yuan'] }) as { conv: string }).conv
    return () => {
      for (const stop of stops.splice(0)) stop()
    }
  })

  return Object.assign(it, {
    order,
    /** The messaging of the account, or of somebody of the cast. */
    async start(username = it.username, phone = memoryPhone()) {
      const whoever = username === it.username ? account : { username, password: `sandbox-${username}` }
      const { close, messaging } = await signInTo(phones, whoever, phone)
      stops.push(followRelay(messaging), close)
      await vi.waitFor(() => expect(messaging.chats.find(it.conv)).toBeDefined())
      return messaging
    },
  })
}
