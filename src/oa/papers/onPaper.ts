import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import type { Organisation } from '../Organisation.ts'

/** Calls back when the relay tells of such papers of an organisation, and after an outage, when it may have told in vain. */
export function onPaper(
  { ctl, id }: Pick<Organisation, 'ctl' | 'id'>,
  kind: 'notice' | 'payslip' | 'report',
  listener: () => void,
) {
  const stops = [
    oaOrgStoreFor(ctl).onFrame(({ event, org }) => {
      if (event === kind && (org === undefined || org === id)) listener()
    }),
    ctl.onLinkRestored(listener),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
