import type { HttpAuth } from '../link.ts'
import { accountRelayKey } from './requests.ts'

export interface SignedIn {
  account: string
  username: string
  httpAuth(): HttpAuth | null
}

let signOuts = 0

/** How often someone signed out on this phone since the start; work that began earlier is dropped. */
export const signOutGeneration = () => signOuts

export function endGeneration() {
  signOuts++
}

/** Equal for two moments of one sign-in. The token has no part in it: that is renewed every hour. */
export const signInKey = (ctl: SignedIn) => JSON.stringify([signOuts, accountRelayKey(ctl)])

/** Taken before a wait; its answer tells afterwards whether the same person is still signed in to the same relay. */
export function sameSignIn(ctl: SignedIn): () => boolean {
  const before = signInKey(ctl)
  return () => ctl.httpAuth() !== null && signInKey(ctl) === before
}
