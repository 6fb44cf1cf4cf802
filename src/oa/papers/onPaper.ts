import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import type { Organisation } from '../Organisation.ts'

/**
 * Calls back when the relay tells of such papers of an organisation, or of its people with "org", and after an outage,
 * when it may have told in vain.
 */
export function onPaper(
  { ctl, id }: Pick<Organisation, 'ctl' | 'id'>,
  kinds: readonly ('notice' | 'org' | 'payslip' | 'report')[],
  listener: () => void,
) {
  const orgs = oaOrgStoreFor(ctl)
  const stops = [
    orgs.onLate(listener),
    orgs.onFrame(({ event, org }) => {
      if (kinds.some((kind) => kind === event) && (org === undefined || org === id)) listener()
    }),
    onLineBack(ctl, listener),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
