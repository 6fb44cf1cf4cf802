import { storedSession } from '#account/storedSession.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { HttpAuth } from '#relay/link.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

interface SignedIn {
  account: string
  username: string
  httpAuth(): HttpAuth | null
}

/** Whose token it is, and which of their sign-ins. */
interface TokenIdentity {
  sub: string
  sid: string
}

export const petIdentityKey = 'tovra.mobile-pet.identity.v1'

const longestClaims = 4096
const longestId = 159

const isId = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value.length <= longestId

function readIdentity(value: unknown): TokenIdentity | null {
  if (!isRecord(value)) return null
  const { sid, sub } = value
  return isId(sub) && isId(sid) ? { sub, sid } : null
}

export function tokenIdentity(token: string): TokenIdentity | null {
  const [claims = '', proof, ...more] = token.split('.')
  if (!claims || !proof || more.length || claims.length > longestClaims) return null
  if (!/^[\w-]+$/.test(claims)) return null
  const base64 = claims.replaceAll('-', '+').replaceAll('_', '/')
  try {
    const bytes = base64ToBytes(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='))
    return readIdentity(parseJson(new TextDecoder().decode(bytes)))
  } catch {
    return null
  }
}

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
