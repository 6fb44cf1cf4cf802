import { storedSession } from '#account/storedSession.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { HttpAuth } from '#relay/link.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { readIdentity, tokenIdentity } from '#shared/account/tokenIdentity.ts'
import { parseJson } from '#shared/json.ts'

interface SignedIn {
  account: string
  username: string
  httpAuth(): HttpAuth | null
}

export const petIdentityKey = 'tovra.mobile-pet.identity.v1'

/** The token of whoever is signed in, or the kept one before the relay is reached. */
function petAuthToken(ctl: SignedIn, stored: Pick<typeof storedSession, 'remember' | 'token' | 'user'>) {
  const token = ctl.httpAuth()?.token
  if (token) return token
  const isTheirs = normalizeAccount(stored.user ?? '') === normalizeAccount(ctl.username)
  return stored.remember && isTheirs ? stored.token : undefined
}

/** Whose pet shows; empty for nobody's. */
export function petScopeOf(
  ctl: SignedIn,
  { store = keyValue, stored = storedSession }: Partial<Surroundings> = {},
): string {
  const token = petAuthToken(ctl, stored)
  const identity = token ? tokenIdentity(token) : null
  if (ctl.account) return token && identity?.sub !== ctl.account ? '' : `account:${ctl.account}`
  const seen = readIdentity(parseJson(store.get(petIdentityKey) ?? ''))
  const isSeen = identity && seen && identity.sub === seen.sub && identity.sid === seen.sid
  return isSeen ? `account:${identity.sub}` : ''
}

interface Surroundings {
  store: KeyValueStore
  stored: Pick<typeof storedSession, 'remember' | 'token' | 'user'>
}

/** So that the pet is there before the relay is, the next time. */
export function rememberPetIdentity(ctl: SignedIn, store: KeyValueStore = keyValue) {
  const identity = tokenIdentity(ctl.httpAuth()?.token ?? '')
  if (!identity || identity.sub !== ctl.account) return
  const text = JSON.stringify(identity)
  if (store.get(petIdentityKey) !== text) store.set(petIdentityKey, text)
}
