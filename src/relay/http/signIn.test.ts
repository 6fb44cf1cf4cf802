/*
 * Checks what ends a sign-in and what leaves it the same. Each row changes one controller in place
 * between taking the check and asking it, as the check reads the controller again when called.
 */
import { expect, test } from 'vitest'
import { endGeneration, sameSignIn } from './signIn.ts'

const signedIn = () => ({
  account: 'a-1',
  username: 'Ann',
  auth: { base: 'https://relay.example.org', token: 'first' } as { base: string; token: string } | null,
  httpAuth() {
    return this.auth
  },
})

test.each([
  ['a renewed token', true, (ctl) => Object.assign(ctl.auth!, { token: 'second' })],
  ['the relay telling the account id late', true, (ctl) => Object.assign(ctl, { account: 'a-2' })],
  ['another user', false, (ctl) => Object.assign(ctl, { username: 'Bert' })],
  ['another relay', false, (ctl) => Object.assign(ctl.auth!, { base: 'https://other.example.org' })],
  ['signing out', false, (ctl) => Object.assign(ctl, { auth: null })],
  ['signing out and in again', false, () => endGeneration()],
] satisfies [string, boolean, (ctl: ReturnType<typeof signedIn>) => unknown][])(
  'after %s the sign-in is the same: %s',
  (_, same, change) => {
    const ctl = signedIn()
    const isSame = sameSignIn(ctl)
    change(ctl)
    expect(isSame()).toBe(same)
  },
)
