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
  relay.count('')
  await clock.advance(30_000)
  expect(relay.count('GET /app/im/blocks')).toBe(0)
  stop()
})
