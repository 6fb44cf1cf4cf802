import { useEffect, useState } from 'react'
import { imApi } from '#relay/http/imApi.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { isSubAccountName } from './memberNames.ts'
import { parseSubAccountList } from './memberRecords.ts'

/** How many members the signed-in main account has; nothing while that isn't known. `paused` while they are managed. */
export function useMemberCount(ctl: MultiNodeController, paused = false) {
  const account = useController(ctl, accountKeyOf)
  const balance = useController(ctl, ({ balance }) => balance)
  const [counted, setCounted] = useState<{ account: string; count: number }>()
  useEffect(() => {
    if (paused || !account || isSubAccountName(account)) return
    const isSame = sameSignIn(ctl)
    let isWanted = true
    void imApi(ctl, 'GET', '/account/subs?limit=1').then(({ ok }) => {
      if (!ok || !isWanted || !isSame()) return
      setCounted({ account, count: parseSubAccountList(ok, { limit: 1, offset: 0 }).total })
    })
    return () => {
      isWanted = false
    }
  }, [ctl, account, balance, paused])
  return counted?.account === account ? counted.count : undefined
}
