import { afterAll, beforeAll, beforeEach, expect, vi } from 'vitest'
import { followRelay } from '../news/followRelay.ts'
import { signInTo } from '../testSignIn.ts'
import { memoryPhone } from '../testSurroundings.ts'

interface Sandbox {
  url: string
  control(order: object): unknown
  faults(username: string): unknown
  close(): unknown
}

/** A sandbox for one file of tests, with a new account in each test that is in a group of Lin's with Yuan. */
export function testGroup(startSandbox: (options: { speed: number }) => Promise<Sandbox>) {
  vi.stubGlobal('window', new EventTarget())
  const it = { conv: '', username: '' }
  const stops: (() => void)[] = []
  let sandbox: Sandbox
  let account: Record<string, string>

  beforeAll(async () => {
    sandbox = await startSandbox({ speed: 50 })
  })
  afterAll(() => sandbox.close())

  const order = (action: string, more: object = {}) =>
    sandbox.control({ action, account: it.username, ...more })

  beforeEach(() => {
    account = sandbox.control({ action: 'account' }) as Record<string, string>
    it.username = account.username!
    it.conv = (order('group', { title: '徒步', members: ['lin', 'yuan'] }) as { conv: string }).conv
    return () => {
      for (const stop of stops.splice(0)) stop()
      expect(sandbox.faults(it.username)).toEqual([])
    }
  })

  return Object.assign(it, {
    order,
    /** The messaging of the account, or of somebody of the cast. */
    async start(username = it.username, phone = memoryPhone()) {
      const whoever = username === it.username ? account : { username, password: `sandbox-${username}` }
      const { close, messaging } = await signInTo(sandbox, whoever, phone)
      stops.push(followRelay(messaging), close)
      await vi.waitFor(() => expect(messaging.chats.find(it.conv)).toBeDefined())
      return messaging
    },
  })
}
