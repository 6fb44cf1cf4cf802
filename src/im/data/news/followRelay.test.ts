/*
 * Runs the messaging against a test relay that first answers one request with 503 and later
 * properly. The clock then moves by rounds of 30 seconds: the failed request must come again in
 * the first, and stay away in the second because it was answered.
 */
import { expect, test, vi } from 'vitest'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testRelay } from '#relay/testRelay.ts'
import { Messaging } from '../Messaging.ts'
import type { MessagingController } from '../MessagingSignIn.ts'
import { testSurroundings } from '../testSurroundings.ts'
import { followRelay } from './followRelay.ts'

test('who is blocked is asked for again where the relay had no answer', async () => {
  vi.stubGlobal('window', new EventTarget())
  const relay = testRelay('demo', { 'GET /app/im/blocks': 503 })
  const ctl = Object.assign(relay.ctl, { imStatus: 'online' }) as unknown as MessagingController
  const clock = new ManualClock()
  const stop = followRelay(new Messaging(signedInTo(ctl), testSurroundings(clock)))
  const contacts = contactsFor(ctl)
  await contacts.loadContacts()
  relay.replies['GET /app/im/blocks'] = { blocks: [{ username: 'zhou' }] }
  await clock.advance(30_000)
  await vi.waitFor(() => expect([...contacts.snapshot().blocked]).toEqual(['zhou']))
  // Starts the count anew, so that the 0 below speaks of the second round alone.
  relay.count('')
  await clock.advance(30_000)
  expect(relay.count('GET /app/im/blocks')).toBe(0)
  stop()
})

// The paths are written as they are requested, with the colon of "g:1" encoded as %3A.
test.each(['reactions', 'todos', 'groups/g%3A1', 'groups/g%3A1/reads'])(
  '"%s" of the open chat is asked for again where the relay had no answer',
  async (path) => {
    vi.stubGlobal('window', new EventTarget())
    const request = `GET /app/im/${path}`
    const relay = testRelay('demo', { [request]: 503 })
    const ctl = Object.assign(relay.ctl, { imStatus: 'online' }) as unknown as MessagingController
    const clock = new ManualClock()
    const messaging = new Messaging(signedInTo(ctl), testSurroundings(clock))
    const stop = followRelay(messaging)
    messaging.openChat.loadOpenedThread('g:1')
    // A count covers what came since it was last read, hence 1 for the failed request, 1 for the
    // repeated one and 0 at the end.
    await vi.waitFor(() => expect(relay.count(request)).toBe(1))
    // One answer serves all four paths, as it carries the lists of each.
    relay.replies[request] = { members: [], reactions: [], reads: [], todos: [] }
    await clock.advance(30_000)
    await vi.waitFor(() => expect(relay.count(request)).toBe(1))
    await clock.advance(30_000)
    expect(relay.count(request)).toBe(0)
    stop()
  },
)
