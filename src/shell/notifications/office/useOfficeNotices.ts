/*
 * Notifies of approvals for as long as the calling component is mounted, by tying OfficeNotices to
 * the platform and the signed-in user. Another controller or store ends the old following through
 * the effect's cleanup and starts a fresh one, which remembers nothing of what the last has told.
 */
import { useEffect } from 'react'
import { tr } from '#i18n/locale.ts'
import { type OaOrgStore, oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import {
  cancelNotification,
  showNativeNotification,
  shownNotifications,
} from '#platform/plugins/backgroundService.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { OfficeNotices } from './OfficeNotices.ts'

/** Notifies of what happens to approvals. */
export function useOfficeNotices(ctl: MultiNodeController) {
  const orgs = useController(ctl, oaOrgStoreFor)
  useEffect(() => noticesFor(ctl, orgs).follow(), [ctl, orgs])
}

function noticesFor(ctl: MultiNodeController, orgs: OaOrgStore) {
  const { ask, isCurrent, me } = signedInTo(ctl)
  return new OfficeNotices({
    orgs,
    tr,
    isCurrent,
    isHidden: () => document.visibilityState !== 'visible',
    notify: ({ title, body, tag, route }) => showNativeNotification(title, body, tag, route),
    withdraw: (tag) => void cancelNotification(tag),
    shown: shownNotifications,
    async progressOf(approval) {
      // The module loads on first need, and alongside the request, so neither waits for the other.
      const [{ approvalProgress }, reply] = await Promise.all([
        import('#oa/hub/approvalProgress.ts'),
        ask('GET', `/app/oa/approvals/${encodeURIComponent(approval)}`, { as: 'oa' }),
      ])
      // Without a good reply the result is falsy, and OfficeNotices then tells nothing.
      return reply?.ok && approvalProgress(reply.ok, me, tr)
    },
  })
}
