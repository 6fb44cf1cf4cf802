import type { ImMessage } from '#shared/im/messages.ts'
import { useStore } from '#ui/useStore.ts'
import { useThread } from '../ChatContext.ts'

const known = new WeakMap<readonly ImMessage[], ReadonlySet<number>>()

/** The places of all messages that were taken back, as far as a thread tells: also of those that it doesn't show. */
export function withdrawnIn(rows: readonly ImMessage[]): ReadonlySet<number> {
  const found = known.get(rows)
  if (found) return found
  const places = rows.flatMap(({ body, seq, type }) =>
    type === 'revoked' ? seq : type === 'revoke' ? Number(body) : [],
  )
  const withdrawn = new Set(places)
  known.set(rows, withdrawn)
  return withdrawn
}

export const useIsWithdrawn = (seq = 0) => useStore(useThread(), ({ rows }) => withdrawnIn(rows).has(seq))
