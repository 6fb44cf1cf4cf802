/*
 * Plays an assistance through with two signed-in controllers on one sandbox relay. `agree` brings
 * both to an accepted request: the asking side becomes the controller, and lin the owner who names
 * the computer. The tests then send commands from the controller's side and watch how an end from
 * either side reaches the other. The session turns active only once a command has connected the
 * two.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { assistanceRequests } from './assistanceRequests.ts'
import { FriendRemoteLink } from './link/FriendRemoteLink.ts'

const phones = testPhone(startSandbox)

/** Somebody on a phone that can reach friends' computers. */
async function signIn(account = phones.newAccount()) {
  const ctl = new MultiNodeController(
    { WebSocket: phones.WebSocket, friendRemote: (socket) => new FriendRemoteLink(socket) },
    memoryKeyValue(),
  )
  await phones.enter(ctl, account)
  return { ctl, ask: assistanceRequests(ctl) }
}

const lin = { username: 'lin', password: 'sandbox-lin' }

/** Lin agrees to share his computer. */
async function agree() {
  const [me, friend] = await Promise.all([signIn(), signIn(lin)])
  const { id } = await me.ask.create('lin', 'request')
  await friend.ask.take(id, 'accept', 'pc-lin')
  return { me, friend, id }
}

test('a friend’s computer answers over a key of the two’s own, until somebody ends it', async () => {
  const { friend, id, me } = await agree()
  const states: unknown[] = []
  friend.ctl.onRemoteAssistanceState((session) => states.push((session as { state: string }).state))
  const status = me.ctl.friendRemoteCommand(id, 'remote.desktop.status')
  // Sent before the first answer is in: the link notes the session before its key is made, so both
  // commands share one binding.
  const opened = me.ctl.friendRemoteCommand(id, 'remote.desktop.open', { requestId: crypto.randomUUID() })
  expect(await status).toMatchObject({ ok: true, enabled: true, platform: 'darwin' })
  expect(await opened).toMatchObject({ ok: true, sessionId: expect.any(String) })
  // The phone's own link refuses this method before it binds or sends anything.
  expect(await me.ctl.friendRemoteCommand(id, 'fs.list')).toMatchObject({ message: '不支持的协助操作' })

  await friend.ask.take(id, 'end')
  // The end reaches this controller by its socket, apart from lin's request, so the command is
  // repeated until it is refused.
  await expect
    .poll(() => me.ctl.friendRemoteCommand(id, 'remote.desktop.status'))
    .toEqual({ ok: false, code: 'ASSISTANCE_ENDED', message: '远程协助已结束，请重新发起邀请。' })
  expect(states).toEqual(['active', 'ended'])
})

test('an end without a network is told when the link is back', async () => {
  const { friend, id, me } = await agree()
  // Makes the session active, which the read during the cut relies on.
  await me.ctl.friendRemoteCommand(id, 'remote.desktop.status')
  const cut = (ms: number) => phones.sandbox.control({ action: 'cut', account: me.ctl.username, ms })
  cut(600_000)
  await expect.poll(() => me.ctl.status).not.toBe('online')
  me.ctl.endFriendRemote(id)
  // Lin's connection isn't cut, so this read shows that the relay hasn't heard of the end yet.
  expect(await friend.ask.read(id)).toMatchObject({ state: 'active' })
  cut(0)
  await expect.poll(async () => (await friend.ask.read(id)).state).toBe('ended')
})
