/*
 * Reads two ids out of a token of exactly two non-empty parts, split at a dot: it decodes the
 * first part from base64url into JSON and gives null for anything out of form.
 */
import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'
import { base64ToBytes } from '../text/base64.ts'

/** Whose token it is, and which of their sign-ins. */
interface TokenIdentity {
  sub: string
  sid: string
}

const longestClaims = 4096
const longestId = 159

const isId = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value.length <= longestId

export function readIdentity(value: unknown): TokenIdentity | null {
  if (!isRecord(value)) return null
  const { sid, sub } = value
  return isId(sub) && isId(sid) ? { sub, sid } : null
}

/** What a relay's token tells about itself; other tokens tell nothing. */
export function tokenIdentity(token: string): TokenIdentity | null {
  // A third part lands in `more` and rules the token out, even when it is empty.
  const [claims = '', proof, ...more] = token.split('.')
  if (!claims || !proof || more.length || claims.length > longestClaims) return null
  if (!/^[\w-]+$/.test(claims)) return null
  const base64 = claims.replaceAll('-', '+').replaceAll('_', '/')
  try {
    // Padding fills up the last group of four: 6 characters get two "=".
    const bytes = base64ToBytes(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='))
    return readIdentity(parseJson(new TextDecoder().decode(bytes)))
  } catch {
    return null
  }
}
