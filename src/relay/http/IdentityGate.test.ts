/*
 * Checks when the gate is open, by driving it with a fake controller whose identity, user and
 * sign-in the tests change by hand. A refusal comes through `reportIdentityRequired`, a new state
 * through `tell`, and the outcome is read from `snapshot()`. The controller's fetches stay pending
 * until a test resolves them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import type { AccountIdentity } from '#shared/account/identity.ts'
import { Changes } from '../changes.ts'
import { IdentityGate } from './IdentityGate.ts'
import { reportIdentityRequired } from './identityRequired.ts'

const identity = (bindRequired: boolean, reason: string | null = null): AccountIdentity => ({
  bindRequired,
  regime: 'mainland',
  reason,
  bindMethods: ['phone_cn'],
})

let fetched: (() => void)[]
let showPage: (active: boolean) => void
let ctl: ReturnType<typeof controller>
let gate: IdentityGate
let stop: () => void

function controller() {
  const changes = new Changes()
  return {
    changes,
    username: 'ann',
    account: '',
    identity: undefined as AccountIdentity | undefined,
    signedIn: true,
    // Looks at `ctl` when called, so a test can sign the user out after the gate has been built.
    httpAuth: () => (ctl.signedIn ? { base: '', token: '' } : null),
    // Each call adds its resolver to `fetched`, so the list's length counts the fetches and its
    // order lets a test finish them one by one.
    fetchHosted: () => new Promise<void>((resolve) => fetched.push(resolve)),
    changed: () => changes.tell(),
  }
}

beforeEach(() => {
  vi.stubGlobal('window', new EventTarget())
  fetched = []
  ctl = controller()
  // The gate's second argument hands over a listener; keeping it lets a test act out the app being
  // shown or hidden.
  gate = new IdentityGate(ctl, (listener) => {
    showPage = listener
    return () => {}
  })
  stop = gate.subscribe(() => {})
})
afterEach(() => {
  stop()
  vi.unstubAllGlobals()
})

const refuse = () =>
  reportIdentityRequired(451, { code: 'phone_binding_required', error: 'Bind first' }, 'im')
const tell = (next: AccountIdentity) => {
  ctl.identity = next
  ctl.changed()
}

test('it opens when the relay refuses, and closes when the account turns out to be fine', () => {
  const closed = gate.snapshot()
  expect([closed.open, gate.snapshot()]).toEqual([false, closed])
  refuse()
  expect(gate.snapshot()).toMatchObject({ open: true, reason: 'Bind first' })
  expect(fetched).toHaveLength(1)
  tell(identity(false))
  expect(gate.snapshot().open).toBe(false)
})

test('a refusal outlasts news that have nothing to do with the account', () => {
  // Subscribes again with a fine identity already in place, so the later `changed()` brings no
  // news of the account and must not clear the refusal.
  stop()
  ctl.identity = identity(false)
  stop = gate.subscribe(() => {})
  refuse()
  ctl.changed()
  expect(gate.snapshot().open).toBe(true)
})

test('it is open while the account needs a phone number, for this user only', () => {
  tell(identity(true, 'The law'))
  expect(gate.snapshot()).toMatchObject({ open: true, reason: 'The law', subAccount: false })
  // Nobody is signed in, so the gate is shut although the identity still demands a binding.
  ctl.signedIn = false
  expect(gate.snapshot().open).toBe(false)
  refuse()
  ctl.signedIn = true
  tell(identity(false))
  refuse()
  ctl.username = 'ann:bob'
  expect(gate.snapshot()).toMatchObject({ open: false, subAccount: true })
})

test('after a binding it stays closed until the relay has told the new state', async () => {
  tell(identity(true))
  void gate.bound()
  expect(gate.snapshot().open).toBe(false)
  // Two bindings overlap. Finishing the first fetch must not reopen the gate while the second is
  // pending; once that is done too, the unchanged identity opens it again.
  void gate.bound()
  fetched[0]!()
  await settled()
  expect(gate.snapshot().open).toBe(false)
  fetched[1]!()
  await settled()
  expect(gate.snapshot().open).toBe(true)
  // An identity passed to `bound` is taken over by the controller, so the gate stays closed after
  // the fetch as well.
  void gate.bound(identity(false))
  fetched[2]!()
  await settled()
  expect([gate.snapshot().open, ctl.identity?.bindRequired]).toEqual([false, false])
})

test('the account is looked at again when the user comes back to the app', () => {
  // Hiding the app fetches nothing; only the return does.
  showPage(false)
  expect(fetched).toHaveLength(0)
  showPage(true)
  expect(fetched).toHaveLength(1)
})
