import { useEffect } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { referralFor } from './Referral.ts'

/** What the user earns by inviting friends, for the way to that page. `paused` while the page itself is open. */
export function useReferralSummary(ctl: MultiNodeController, paused = false) {
  const referral = useController(ctl, referralFor)
  const balance = useController(ctl, ({ balance }) => balance)
  useEffect(() => {
    if (!paused) void referral.load()
  }, [referral, balance, paused])
  return useStore(referral, ({ summary }) => summary)
}
