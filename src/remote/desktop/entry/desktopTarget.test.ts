/*
 * Checks DesktopTarget against a fake controller: which way a command takes, when a friend's
 * computer counts as lost, and who ends the assistance. Each test builds its own target, changes
 * what the controller answers or plays the relay through tell, and then looks at the replies and
 * at the calls to endFriendRemote. Since a closed view ends its target only in a microtask, the
 * tests wait for settled() before they judge.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { settled } from '#platform/manualClock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { RemoteDesktopMethod } from '../protocol/remoteDesktop.ts'
import { DesktopTarget } from './DesktopTarget.ts'

/**
 * Without an assistanceId the target is one of the user's own computers. The fake's fields can be
 * changed later, which is how a test signs somebody else in or takes the computer away.
 */
function computer(assistanceId?: string) {
  const listeners = new Set<(record: unknown) => void>()
  const ctl = {
    account: 'ann',
    username: 'ann',
    httpAuth: () => ({ base: 'https://relay.example', token: 'a' }),
    command: vi.fn(async () => ({ ok: true, own: true })),
    friendRemoteCommand: vi.fn(async () => ({ ok: true })),
    endFriendRemote: vi.fn(),
    changes: { subscribe: () => () => {} },
    reachOf: () => 'there',
    onRemoteAssistanceState: (listener: (record: unknown) => void) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  const target = new DesktopTarget(ctl as unknown as MultiNodeController, 'pc', assistanceId)
  const ended = vi.fn()
  const tell = (record: unknown) => {
    for (const listener of listeners) listener(record)
  }
  return { ctl, target, ended, tell }
}

const friend = () => computer('help-1')

test('a session that opens after the computer was away for a while is heard of', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { ctl, target } = computer()
  ctl.reachOf = () => 'away'
  ctl.command.mockImplementation(async () => {
    await sleep(10_000)
    return { ok: true, own: true }
  })
  // Status goes through the computer's own queue of reachability and is rejected while it is away;
  // open goes straight to ctl.command, so its answer is still heard after 10 seconds. Collecting
  // both before the clock moves also keeps the rejection from going unhandled.
  const answers = Promise.allSettled([
    target.command('remote.desktop.status', {}),
    target.command('remote.desktop.open', {}),
  ])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await answers).toMatchObject([{ status: 'rejected' }, { value: { ok: true } }])
})

test('a view that is taken down and put up again at once keeps the friend’s computer; one that is gone ends it', async () => {
  const { ctl, target, ended } = friend()
  // The first view is gone at once, but the second raises the count from 0 to 1 before the
  // microtask looks at it, so nothing ends.
  target.show(ended)()
  const close = target.show(ended)
  await settled()
  expect(ctl.endFriendRemote).not.toHaveBeenCalled()
  expect(await target.command('remote.desktop.status', {})).toEqual({ ok: true })

  target.end()
  // The count falls to 0 and end() runs again, but the target is already over, so the relay is
  // told just once.
  close()
  await settled()
  expect(ctl.endFriendRemote.mock.calls).toEqual([['help-1']])
  expect(await target.command('remote.desktop.status', {})).toMatchObject({ code: 'ASSISTANCE_ENDED' })
  expect(ended).not.toHaveBeenCalled()
})

test('a friend’s computer that refuses can still be reached, until the way to it has ended', async () => {
  const { ctl, target } = friend()
  const isAssistingAfter = async (reply: object, method: RemoteDesktopMethod = 'remote.desktop.status') => {
    // Holds for one call only; later commands get the plain ok again.
    ctl.friendRemoteCommand.mockResolvedValueOnce({ ok: false, ...reply })
    await target.command(method, {})
    return target.isAssisting()
  }
  // BUSY is not among the codes that mean the way is lost.
  expect(await isAssistingAfter({ code: 'BUSY' })).toBe(true)
  // The picture that is seen stays.
  expect(await isAssistingAfter({ code: 'ASSISTANCE_ENDED' }, 'remote.desktop.set-quality')).toBe(true)
  // Status is no switch, so here a lost code counts.
  expect(await isAssistingAfter({ code: 'ASSISTANCE_TIMEOUT' })).toBe(false)
  expect(computer().target.isAssisting()).toBe(false)
})

test('it closes when the friend ends it, and not for anything else that the relay says', async () => {
  const { ctl, target, ended, tell } = friend()
  const close = target.show(ended)
  for (const record of [
    undefined,
    'ended',
    { id: 'help-2', state: 'ended' },
    { id: 'help-1', state: 'active' },
  ])
    tell(record)
  // None of the four fits: two are no records, one has another id, and one is still active.
  expect(ended).not.toHaveBeenCalled()
  tell({ id: 'help-1', state: 'expired' })
  // A second closing record finds the target over and is ignored.
  tell({ id: 'help-1', state: 'ended' })
  expect(ended).toHaveBeenCalledOnce()
  close()
  await settled()
  // The friend has ended it already, so closing the view has nothing left to end.
  expect(ctl.endFriendRemote).not.toHaveBeenCalled()
})

test('somebody else who signs in gets no answer, and ends nothing', async () => {
  const { ctl, target, ended, tell } = friend()
  const close = target.show(ended)
  // The target remembers the sign-in that it was built under, which is no longer the current one.
  ctl.account = ctl.username = 'ben'
  expect(await target.command('remote.desktop.status', {})).toMatchObject({ code: 'ACCOUNT_CHANGED' })
  tell({ id: 'help-1', state: 'ended' })
  close()
  await settled()
  expect(ended).not.toHaveBeenCalled()
  expect(ctl.endFriendRemote).not.toHaveBeenCalled()
})
