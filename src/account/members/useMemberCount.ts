/*
 * Asks the relay for a single row of the member list and keeps only the total, together with the
 * account that it belongs to.
 */
import { useEffect, useState } from 'react'
import { accountKeyOf } from '#relay/http/requests.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { isSubAccountName } from './memberNames.ts'
import { parseSubAccountList } from './memberRecords.ts'

/** How many members the signed-in main account has; nothing while that isn't known. `paused` while they are managed. */
export function useMemberCount(ctl: MultiNodeController, paused = false) {
  const account = useController(ctl, accountKeyOf)
  // Not part of the request: as a dependency of the effect, a changed balance has the members
  // counted again.
  const balance = useController(ctl, ({ balance }) => balance)
  const [counted, setCounted] = useState<{ account: string; count: number }>()
  useEffect(() => {
    if (paused || !account || isSubAccountName(account)) return
    let isWanted = true
    void signedInTo(ctl)
      .ask('GET', '/account/subs?limit=1')
      .then((reply) => {
        // A failed reply leaves the earlier count standing, and one that comes after the cleanup
        // is dropped.
        if (!reply?.ok || !isWanted) return
        setCounted({ account, count: parseSubAccountList(reply.ok, { limit: 1, offset: 0 }).total })
      })
    return () => {
      isWanted = false
    }
  }, [ctl, account, balance, paused])
  // After a change of account the old count stays in the state until the new one arrives, so it is
  // shown only to its own account.
  return counted?.account === account ? counted.count : undefined
}
