/*
 * Runs PhoneControl against a sandbox with real sign-ins, and openPhoneSession against a fake
 * computer. The first tests follow a conversation from its notification until it opens, also when
 * its computer is away at first. The others check that late answers are dropped and that unfitting
 * replies are refused. Most results come later, so they are polled for.
 */
import { expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { PhoneControl } from './PhoneControl.ts'
import { openPhoneSession } from './phoneCommands.ts'

const phone = testPhone(startSandbox)

test('a notification opens its conversation, and the phones of that computer stand behind it', async () => {
  const ctl = await phone.signIn()
  const control = new PhoneControl(ctl, { host: 'pc-studio', sessionId: 'wsphone-till' })
  const leave = control.start()
  // Nobody calls open here: start does it for the sessionId it was given. The deviceId was not
  // given and comes with the computer's answer.
  await expect
    .poll(() => control.sessions.snapshot().open)
    .toEqual([{ host: 'pc-studio', sessionId: 'wsphone-till', deviceId: 'till' }])
  await expect
    .poll(() => control.snapshot().phones.map(({ name, online }) => [name, online]))
    .toEqual([
      ['城西店收银手机', true],
      ['Galaxy A15', true],
      ['湖滨店备用机', false],
    ])

  control.sessions.closeAll()
  // A failed open doesn't throw but leaves its message in the snapshot. isOpening has to be false
  // again, since choose does nothing while it is true.
  await control.open({ deviceId: 'spare' })
  expect(control.snapshot()).toMatchObject({ error: '手机不在线', isOpening: false })
  control.choose('pc-laptop')
  // Read right after choose, before the new computer can have answered: the old phones and the old
  // error go at once.
  expect(control.snapshot()).toMatchObject({ phones: [], error: undefined })
  // This error comes from listing the phones; the conversation isn't tried here, as it belongs to
  // pc-studio.
  await expect.poll(() => control.snapshot().error).toContain('Unknown method')
  leave()
})

test('a conversation whose computer is away opens once that is back', async () => {
  // The test switches a computer off, so it takes an account of its own.
  const account = phone.newAccount()
  const ctl = await phone.signIn(account)
  const turn = (online: boolean) =>
    phone.sandbox.control({ action: 'online', account: account.username, device: 'pc-studio', online })
  turn(false)
  const control = new PhoneControl(ctl, { host: 'pc-studio', sessionId: 'wsphone-till' })
  const leave = control.start()
  // The error shows that a first try has failed. Turning the computer on earlier could let that
  // try succeed, and its return would go untested.
  await expect.poll(() => control.snapshot().error).toBeDefined()
  turn(true)
  // Its return runs the same look as the start, and the conversation is tried again because none
  // has been opened yet.
  await expect.poll(() => control.sessions.snapshot().open).toHaveLength(1)
  leave()
})

test('a computer that is chosen meanwhile doesn’t get the phones of the one before', async () => {
  const control = new PhoneControl(await phone.signIn(), { host: 'pc-studio' })
  const leave = control.start()
  // The list of pc-studio is still on its way. Choosing raises the listing number, so that answer
  // no longer matches and is dropped.
  control.choose('pc-laptop')
  await expect.poll(() => control.snapshot().isRefreshing).toBe(false)
  expect(control.snapshot().phones).toEqual([])
  void control.open({ deviceId: 'till' })
  // Leaving raises the opening number in the same way, while open still waits for its answer.
  leave()
  // Nothing is meant to happen, so there is nothing to poll for; the pause gives a late answer
  // time to do harm.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(control.sessions.snapshot().open).toEqual([])
})

// Each row pairs what was wanted with a reply that doesn't fit it: the first has the right phone
// but an ordinary session id, the fourth a phone but another session than the one asked for.
test.each([
  ['is an ordinary one', { deviceId: 'a' }, { sessionId: 'ws-1', deviceId: 'a' }],
  ['names no phone', { sessionId: 'wsphone-1' }, { sessionId: 'wsphone-1' }],
  ['is about another phone', { deviceId: 'a' }, { sessionId: 'wsphone-1', deviceId: 'b' }],
  ['is another one', { sessionId: 'wsphone-1' }, { sessionId: 'wsphone-2', deviceId: 'a' }],
  ['is nothing', { deviceId: 'a' }, null],
])('a conversation that %s isn’t opened', async (_, wanted, reply) => {
  const computer = { device: 'pc', command: vi.fn(async () => reply) }
  await expect(openPhoneSession(computer, wanted)).rejects.toThrow('电脑未返回独立手机会话，请更新电脑端')
})
