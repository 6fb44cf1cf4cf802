/*
 * Posts to mine-seen when the pane is active, the page is visible and a personal box has news, and
 * calls organisation.changed() when the relay accepts. A reply without ok leaves the news untold,
 * so it is tried again when onPageSeen calls back.
 */
import { useContext, useEffect, useEffectEvent } from 'react'
import type { OaOrgSummary } from '#people/organisations/OaOrgStore.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import type { Organisation } from '../../Organisation.ts'
import type { ApprovalBox } from './ApprovalInbox.ts'

/** Tells the relay that the user sees how their own and copied approvals went on. */
export function useProgressSeen(
  organisation: Organisation,
  box: ApprovalBox,
  { ccUpdated = 0, mineUpdated = 0 }: Partial<OaOrgSummary> = {},
) {
  const shown = useContext(PaneActiveContext)
  const isPersonal = box === 'mine' || box === 'cc'
  const news = shown && isPersonal ? mineUpdated + ccUpdated : 0
  const tell = useEffectEvent(async () => {
    const reply = await organisation.ask('POST', `${organisation.path}/mine-seen`)
    if (reply?.ok) organisation.changed()
    return reply?.ok !== undefined
  })
  useEffect(() => {
    if (news === 0) return
    let isTold = false
    const look = async () => {
      if (isTold || document.visibilityState !== 'visible') return
      // Set before the await, so a look that comes during the request sends no second post; the
      // result then replaces it.
      isTold = true
      isTold = await tell()
    }
    void look()
    return onPageSeen(() => void look())
  }, [news, box])
}
