/*
 * Checks the list of cloud workspaces against a relay with scripted replies: which workspaces
 * become rows, that failures keep the rows, that accounts stay apart, and that a quick change of
 * listeners causes no second request. Held replies let the tests decide when an answer arrives.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { cloudWorkspaceHostsFor } from './CloudWorkspaceHosts.ts'

afterEach(() => vi.unstubAllGlobals())

const address = 'GET /cloud/workspaces'
/**
 * For 'a' the id begins with aaaaaaaa and the device is 'cloud-' followed by the whole id.
 */
const workspace = (digit: string, more: object = {}) => {
  const workspaceId = `${digit.repeat(8)}-1111-4111-8111-111111111111`
  return { workspaceId, hostDeviceId: `cloud-${workspaceId}`, generation: 1, state: 'ready', ...more }
}

test('each living workspace is a row; a failure leaves the rows as they are', async () => {
  // Two of five remain. The first has its name trimmed; the second has none and is named by the
  // first eight characters of its id, offline because it isn't ready. One being deleted, one whose
  // device doesn't match its id, and null are left out.
  const workspaces = [
    workspace('a', { name: ' 书房 ' }),
    workspace('b', { state: 'provisioning' }),
    workspace('c', { state: 'deleting' }),
    { ...workspace('d'), hostDeviceId: 'cloud-x' },
    null,
  ]
  const { ctl, replies } = testRelay('ann', { [address]: 500 })
  const list = cloudWorkspaceHostsFor(ctl)
  await list.load()
  // Undefined, not an empty list: nothing has been listed yet.
  expect(list.snapshot().rows).toBeUndefined()
  // After the good reply come a failing one and one that holds no list; the rows must be the same
  // each time.
  for (const reply of [{ workspaces }, 500, { workspaces: 3 }]) {
    replies[address] = reply
    await list.load()
    expect(list.snapshot().rows?.map(({ name, online, platform }) => [name, online, platform])).toEqual([
      ['书房', true, 'cloud'],
      ['云 Nimbra · bbbbbbbb', false, 'cloud'],
    ])
  }
})

test('what was asked for one account never belongs to the next', async () => {
  const annas = heldReply<object>()
  const { ctl, count, replies } = testRelay('ann', { [address]: () => annas.reply })
  const before = cloudWorkspaceHostsFor(ctl)
  const loading = before.load()
  await vi.waitFor(() => expect(count(address)).toBe(1))
  // From here on the same controller leads to another store, while the question of the first
  // account is still open.
  ctl.username = 'bob'
  replies[address] = { workspaces: [workspace('b')] }
  const next = cloudWorkspaceHostsFor(ctl)
  await next.load()
  annas.give({ workspaces: [workspace('a'), workspace('c')] })
  await loading
  // The late answer is dropped even by the store that asked for it.
  expect([before.snapshot().rows, next.snapshot().rows?.length]).toEqual([undefined, 1])
})

test('whoever looks away and back at once waits for the same answer', async () => {
  vi.stubGlobal('document', new EventTarget())
  vi.stubGlobal('window', new EventTarget())
  const first = heldReply<object>()
  const { ctl, count, replies } = testRelay('ann', { [address]: () => first.reply })
  const list = cloudWorkspaceHostsFor(ctl)
  const lookAway = list.subscribe(() => {})
  await vi.waitFor(() => expect(count(address)).toBe(1))
  // Another request would bring two rows, so a single row proves that the first answer was used.
  replies[address] = { workspaces: [workspace('b'), workspace('c')] }
  lookAway()
  const stop = list.subscribe(() => {})
  first.give({ workspaces: [workspace('a')] })
  await vi.waitFor(() => expect(list.snapshot().rows).toHaveLength(1))
  stop()
  // No request has followed the one waited for above.
  expect(count(address)).toBe(0)
})
