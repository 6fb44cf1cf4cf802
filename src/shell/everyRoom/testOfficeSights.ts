/*
 * Sets up pairs of requests for the same place on the screen. `first` and `second` ask for
 * different things, and `seen` tells what is there afterwards, so a late answer to the first can
 * be noticed if it replaces the second. Each entry loads its list beforehand, because both
 * requests need something from it.
 */
import { ApprovalInbox } from '#oa/approvals/centre/ApprovalInbox.ts'
import { LinkableApprovals } from '#oa/approvals/submit/LinkableApprovals.ts'
import { LegacyMonth } from '#oa/attendance/legacy/LegacyMonth.ts'
import { organisationFor } from '#oa/Organisation.ts'
import type { Somebody } from './testLine.ts'
import type { Sight } from './testSights.ts'

const juniper = ({ ctl }: Somebody) => organisationFor(ctl, 'org-juniper')

export const officeSights: Record<string, (who: Somebody) => Promise<Sight> | Sight> = {
  async 'an approval that a notice has named'(who) {
    const inbox = new ApprovalInbox(juniper(who))
    await inbox.reload()
    const [one, other] = inbox.list.snapshot().rows
    let found: string | undefined
    const find = async (id: string) => {
      const approval = await inbox.find(id)
      // Finding nothing leaves the earlier result in place.
      if (approval) found = approval.id
    }
    return { first: () => find(one!.id), second: () => find(other!.id), seen: () => found }
  },
  async 'what an approval may refer to'(who) {
    const list = new LinkableApprovals(juniper(who), 'org-juniper-payment', 'claims')
    await list.restart()
    const [one, other] = list.snapshot().rows
    return {
      first: () => list.search(one!.sn),
      second: () => list.search(other!.sn),
      seen: () => list.snapshot().rows,
    }
  },
  async 'whose punches an older relay tells'(who) {
    const { org = '' } = who.order('organisation', { people: 5 })
    who.control({ action: 'years', org })
    // The relay is made an older one before the organisation is read, so that the phone meets it
    // that way from the start.
    who.control({ action: 'outdate', org, on: true })
    const organisation = organisationFor(who.ctl, org)
    await organisation.reloadRole()
    const month = new LegacyMonth(organisation, true)
    // This goes one month back before anybody is chosen, so both requests are about the same
    // month.
    await month.step(-1)
    const [one, other] = organisation.snapshot().members
    return {
      first: () => month.choose(one!.username),
      second: () => month.choose(other!.username),
      seen: month.snapshot,
    }
  },
}
