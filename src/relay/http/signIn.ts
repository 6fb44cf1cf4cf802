import { Listeners } from '#shared/Listeners.ts'
import type { HttpAuth } from '../link.ts'
import { relayServiceOf } from './relayService.ts'
import { accountKeyOf } from './requests.ts'

export interface AccountController {
  account: string
  username: string
  httpAuth(): HttpAuth | null
}

let signOuts = 0

/** How often someone signed out on this phone since the start; work that began earlier is dropped. */
export const signOutGeneration = () => signOuts

/** Hears of each sign-out while the relay still listens to the one who leaves. */
export const signingOut = new Listeners()

export function endGeneration() {
  signingOut.tell()
  signOuts++
}

/** The relay in use, the same for all its regions; nothing while none is known. */
export function serviceOf(ctl: Pick<AccountController, 'httpAuth'>) {
  const base = ctl.httpAuth()?.base
  return base && (relayServiceOf(base) ?? base)
}

/**
 * Equal for two moments of one sign-in. The token has no part in it, which is renewed when the line comes up, at most
 * hourly, nor has the region.
 */
export const signInKey = (ctl: AccountController) =>
  JSON.stringify([signOuts, accountKeyOf(ctl), serviceOf(ctl) ?? ''])

/** Taken before a wait; its answer tells afterwards whether the same person is still signed in to the same relay. */
export function sameSignIn(ctl: AccountController): () => boolean {
  const before = signInKey(ctl)
  return () => ctl.httpAuth() !== null && signInKey(ctl) === before
}
