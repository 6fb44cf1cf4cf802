/*
 * Drives CloudHosts with a hand-moved clock, a fake page and a fake relay. setUp starts the list
 * at once, so with a visible page and a token the first request is already waiting in replies when
 * it returns. A test settles each request by hand. CloudHosts ignores what the promise carries and
 * reads ctl.cloud afterwards, so the fake changes the relay's state first and settles or tells
 * then. Settled promises reach the list only after an await, which is what advancing the clock by
 * 0 is for.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import type { CloudHostRow } from '#relay/cloud/discovery.ts'
import { CloudHosts } from './CloudHosts.ts'

const row: CloudHostRow = { device: 'cloud-1', name: '云', online: true, cloudGeneration: 1, cloudCode: 1 }

function setUp({ hidden = false, token = 'first' } = {}) {
  const clock = new ManualClock()
  const page = Object.assign(new EventTarget(), { hidden })
  const changes = new Changes()
  // In the order of asking: the length counts the requests so far, and an entry stays pending
  // until a test settles it.
  const replies: { found(...rows: CloudHostRow[]): void; failed(text: string): void }[] = []
  const relay = {
    token,
    rows: [] as CloudHostRow[],
    listed: undefined as ReadonlyMap<string, { ready: boolean }> | undefined,
  }
  const ctl = {
    changes,
    cloud: {
      moduleOwnerKey: () => relay.token,
      // Getters, because signIn, lose and found replace the values in relay; a plain property
      // would keep the first ones.
      get hosts() {
        return relay.rows
      },
      get listed() {
        return relay.listed
      },
    },
    cloudModuleHosts: () =>
      new Promise<void>((resolve, reject) => {
        const found = (...rows: CloudHostRow[]) => {
          relay.rows = rows
          // Whatever is found also counts as ready, so a ready device whose row later goes missing
          // or offline makes the list incomplete.
          relay.listed = new Map(rows.map(({ device }) => [device, { ready: true }]))
          resolve()
        }
        // Leaves rows and listed as they were, so a failure by itself takes nothing from the
        // relay's state.
        replies.push({ found, failed: (text) => reject(new Error(text)) })
      }),
  }
  const clouds = new CloudHosts(ctl, clock, page)
  const stop = clouds.start()
  return {
    clock,
    clouds,
    stop,
    relay,
    replies,
    tell: () => changes.tell(),
    // The flag has to change before the event, since the listener is load, which reads hidden at
    // once.
    show(isShown: boolean) {
      page.hidden = !isShown
      page.dispatchEvent(new Event('visibilitychange'))
    },
    signIn(token: string) {
      Object.assign(relay, { token, rows: [], listed: undefined })
      changes.tell()
    },
    // Only the rows go offline; listed still calls them ready.
    lose() {
      relay.rows = relay.rows.map((row) => ({ ...row, online: false }))
      changes.tell()
    },
  }
}

// The polls at 30 and 60 seconds find the first request still pending and add none. Once it is
// answered, 60,000 + 29,999 + 1 ms reaches the poll at 90 seconds, which asks the second time.
test('asks at once and every 30 seconds, never twice at a time', async () => {
  const { clock, clouds, replies, stop } = setUp()
  await clock.advance(60_000)
  expect(replies).toHaveLength(1)
  expect(clouds.snapshot()).toEqual({ hosts: [], isKnown: false })
  replies[0]!.found(row)
  await clock.advance(29_999)
  expect(clouds.snapshot()).toEqual({ hosts: [row], listed: ['cloud-1'], isKnown: true })
  expect(replies).toHaveLength(1)
  await clock.advance(1)
  expect(replies).toHaveLength(2)
  replies[1]!.found(row)
  stop()
  await clock.advance(60_000)
  expect(replies).toHaveLength(2)
})

// reload can't ask while a request is pending, so it marks that one as outdated and its answer
// starts the next. The mark is cleared then, which is why no third request follows.
test('what has changed while they are being asked for is asked for again', async () => {
  const { clock, clouds, replies } = setUp()
  clouds.reload()
  expect(replies).toHaveLength(1)
  replies[0]!.found()
  await clock.advance(0)
  replies[1]!.found(row)
  await clock.advance(0)
  expect(clouds.snapshot()).toEqual({ hosts: [row], listed: ['cloud-1'], isKnown: true })
  expect(replies).toHaveLength(2)
})

// Hiding fires the same event as showing, so the last step checks that load gives up on a hidden
// page.
test('a hidden page asks nothing; one that shows again asks at once', async () => {
  const { clock, replies, show } = setUp({ hidden: true })
  await clock.advance(60_000)
  expect(replies).toHaveLength(0)
  show(true)
  expect(replies).toHaveLength(1)
  replies[0]!.found()
  await clock.advance(1000)
  show(false)
  expect(replies).toHaveLength(1)
})

test('a failure tells why until an attempt succeeds, and another one can be asked for', async () => {
  const { clock, clouds, replies } = setUp()
  replies[0]!.failed('暂时无法连接云 Nimbra')
  await clock.advance(0)
  expect(clouds.snapshot()).toEqual({ hosts: [], isKnown: true, error: '暂时无法连接云 Nimbra' })
  clouds.load()
  replies[1]!.found(row)
  await clock.advance(0)
  expect(clouds.snapshot()).toEqual({ hosts: [row], listed: ['cloud-1'], isKnown: true })
})

// No request is answered here: the change alone brings listed into the snapshot, while isKnown
// waits for an outcome.
test('the relay’s list doesn’t wait for what they offer', () => {
  const { clouds, relay, tell } = setUp()
  relay.listed = new Map([['cloud-1', { ready: false }]])
  tell()
  expect(clouds.snapshot()).toEqual({ hosts: [], listed: ['cloud-1'], isKnown: false })
})

test('one that rests is listed all the same, and an outage says nothing of it', async () => {
  const { clock, clouds, relay, replies } = setUp()
  replies[0]!.failed('HTTP 503')
  await clock.advance(0)
  expect(clouds.snapshot().listed).toBeUndefined()
  clouds.load()
  replies[1]!.found()
  // Replaces the empty map that found has just set, before the answer is handled. As ready is
  // false, the missing host doesn't make the list incomplete.
  relay.listed = new Map([['cloud-1', { ready: false }]])
  await clock.advance(0)
  expect(clouds.snapshot()).toEqual({ hosts: [], listed: ['cloud-1'], isKnown: true })
})

test('one that is lost between two answers shows as offline', async () => {
  const { clock, clouds, replies, lose } = setUp()
  replies[0]!.found(row)
  await clock.advance(0)
  lose()
  expect(clouds.snapshot().hosts).toEqual([{ ...row, online: false }])
})

// The loss at 10 s leads to a look at 11.5 s. That doubles the wait to 3 s, so after the failure
// the next look comes at 14.5 s. The success cancels further looks, and the test ends at 24.5 s,
// before the regular poll.
test('one that is lost is looked for soon, and less and less often', async () => {
  const { clock, clouds, replies, lose } = setUp()
  replies[0]!.found(row)
  await clock.advance(10_000)
  lose()
  await clock.advance(1500)
  expect(replies).toHaveLength(2)
  replies[1]!.failed('暂时无法连接云 Nimbra')
  await clock.advance(2999)
  expect(replies).toHaveLength(2)
  await clock.advance(1)
  replies[2]!.found(row)
  await clock.advance(10_000)
  expect(clouds.snapshot()).toEqual({ hosts: [row], listed: ['cloud-1'], isKnown: true })
  expect(replies).toHaveLength(3)
})

// Both cases leave no host but count as incomplete: the first because listed is undefined, the
// second because a ready device has no online row.
test.each([
  ['nothing is known of them', undefined],
  ['the relay has told of them again', new Map([['cloud-1', { ready: true }]])],
])('after a refused session, when %s, the way to them is looked for soon', async (_, listed) => {
  const { clock, replies, relay, tell } = setUp()
  replies[0]!.found(row)
  await clock.advance(10_000)
  Object.assign(relay, { rows: [], listed })
  tell()
  await clock.advance(1500)
  expect(replies).toHaveLength(2)
})

// Being found doesn't reset the wait; only a poll that meets a complete list does. The waits
// therefore grow through 1.5, 3, 6, 12 and 24 s, and at 48 s, longer than the poll interval, only
// the polls go on asking.
test('one that is lost again whenever it is found isn’t looked for every moment', async () => {
  const { clock, replies, lose } = setUp()
  const answer = async () => {
    replies.at(-1)!.found(row)
    await clock.advance(0)
  }
  await answer()
  for (let second = 0, answered = 0; second < 60; second++) {
    if (replies.length > answered) {
      answered = replies.length
      await answer()
      lose()
    }
    await clock.advance(1000)
  }
  expect(replies.length).toBeLessThan(10)
  // Once it has stayed for a while, a loss is a new one.
  await answer()
  // Long enough for one poll to meet the complete list and set the wait back to 1.5 s.
  await clock.advance(30_000)
  await answer()
  const before = replies.length
  lose()
  await clock.advance(1500)
  expect(replies).toHaveLength(before + 1)
})

// The request pending at 30 s belongs to the first token, so it doesn't block one for the second.
// Its late failure is dropped because its owner is no longer the current one.
test('a renewed sign-in asks at once, keeps what is known meanwhile and takes no older answer', async () => {
  const { clock, clouds, replies, signIn } = setUp()
  replies[0]!.found(row)
  await clock.advance(30_000)
  signIn('second')
  expect(replies).toHaveLength(3)
  replies[1]!.failed('云 Nimbra 账号已变化')
  await clock.advance(0)
  expect(clouds.snapshot()).toEqual({ hosts: [row], listed: ['cloud-1'], isKnown: true })
  replies[2]!.found()
  await clock.advance(0)
  expect(clouds.snapshot()).toEqual({ hosts: [], listed: [], isKnown: true })
})

// An empty owner key ends load before it asks, at the start as well as at both polls.
test('nobody signed in, nothing asked', async () => {
  const { clock, replies } = setUp({ token: '' })
  await clock.advance(60_000)
  expect(replies).toHaveLength(0)
})
