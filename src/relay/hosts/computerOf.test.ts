/*
 * Checks that a `Computer` sends orders only to its own device, gives up when that device stays
 * away, and stops once its sign-in or cloud identity has changed. The fake controller records
 * orders in `state.asked`, and `go` changes the reach and then tells the subscribers, since a
 * `Computer` looks again only when told.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Changes } from '../changes.ts'
import { isUnconfirmed } from '../errors.ts'
import type { HostReach } from '../multiNodeController.ts'
import { type ComputerController, computerOf } from './computerOf.ts'

const workspaceId = '11111111-1111-4111-8111-111111111111'
const cloud = `cloud-${workspaceId}`
const generation = (generation: number) => ({
  kind: 'cloud-nimbra' as const,
  workspaceId,
  hostDeviceId: cloud,
  generation,
})

function setUp() {
  const state = {
    reach: 'there' as HostReach,
    answer: Promise.resolve<unknown>('done'),
    asked: [] as [host: string, params: object][],
  }
  const ctl = {
    account: 'a1',
    username: 'ann',
    boundCloudCurrent: true,
    changes: new Changes(),
    httpAuth: () => ({ base: 'https://relay', token: 't' }),
    cloudAssistTargets: [] as object[],
    moduleIdentity: () => undefined as object | undefined,
    reachOf: () => state.reach,
    async command(_: string, params: object, __: number, host: string) {
      state.asked.push([host, params])
      return state.answer
    },
  }
  const go = (reach: HostReach) => {
    state.reach = reach
    ctl.changes.tell()
  }
  return { ctl, go, state, typed: ctl as unknown as ComputerController }
}

test('orders go to the computer that is meant, and to none when none is', async () => {
  const { state, typed } = setUp()
  await computerOf(typed, 'pc').command('sessions.list', { limit: 1 })
  // `world` is added to the parameters for a cloud device; an empty device is refused before
  // anything is sent.
  await computerOf(typed, cloud, 'code').command('kb.list')
  await expect(computerOf(typed, '').command('fs.delete')).rejects.toThrow('未选择电脑')
  expect(state.asked).toEqual([
    ['pc', { limit: 1 }],
    [cloud, { world: 'code' }],
  ])
})

test('nobody waits for a computer that stays offline; a short break of its connection is no end', async () => {
  const { go, state, typed } = setUp()
  const clock = new ManualClock()
  // Never settles, so only the patience of 5000 ms can end the order.
  state.answer = new Promise(() => {})
  const waiting = computerOf(typed, 'pc', undefined, clock).command('fs.delete')
  // Attached before the clock moves, so the rejection is handled when it comes.
  const failed = expect(waiting.catch(isUnconfirmed)).resolves.toBe(true)
  go('away')
  await clock.advance(4000)
  go('there')
  // Offline for 4000 ms, then back: the timer is cancelled, so passing the 5000 ms mark does
  // nothing. The next absence starts again with the full time.
  await clock.advance(4000)
  expect(clock.pending).toBe(0)
  go('away')
  await clock.advance(5000)
  await failed
  expect(clock.pending).toBe(0)
})

test('lists are read again each time that the computer is back', () => {
  const { go, typed } = setUp()
  let reads = 0
  const stop = computerOf(typed, 'pc').onBack(() => reads++)
  // It starts out as there, so the first entry is no return. Only the step from `no link` to
  // `there` counts; the repeated `there` doesn't.
  for (const reach of ['there', 'away', 'no link', 'there', 'there', 'away'] as const) go(reach)
  expect(reads).toBe(1)
  stop()
  go('there')
  expect(reads).toBe(1)
})

// Only another user name or another generation ends it. A changed `account` doesn't, nor does an
// empty target list, which just means that the identity isn't known at the moment.
test.each<[string, (ctl: ReturnType<typeof setUp>['ctl']) => unknown, boolean]>([
  ['it is the same', () => {}, true],
  ['the relay has told the account', (ctl) => (ctl.account = 'a2'), true],
  ['somebody else has signed in', (ctl) => (ctl.username = 'bob'), false],
  ['it can’t be found just now', (ctl) => (ctl.cloudAssistTargets = []), true],
  ['it was replaced', (ctl) => (ctl.cloudAssistTargets = [generation(2)]), false],
])('an assistant in the cloud: %s', async (_, change, isCurrent) => {
  const { ctl, state, typed } = setUp()
  const assistant = computerOf(typed, cloud)
  expect(assistant.isCurrent()).toBe(true)
  // No target was known when the `Computer` was made, so this first identity is remembered, and
  // generation 2 later differs from it.
  ctl.cloudAssistTargets = [generation(1)]
  expect(assistant.isCurrent()).toBe(true)
  change(ctl)
  expect(assistant.isCurrent()).toBe(isCurrent)
  await assistant.command('persona.get').catch(() => {})
  // An outdated assistant refuses the order itself, so nothing reaches the controller.
  expect(state.asked).toHaveLength(isCurrent ? 1 : 0)
})
