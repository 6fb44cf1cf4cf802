import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContactNameResolver, useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { isOrgDirectoryPartial } from '#shared/office/orgDirectory.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import {
  type AudienceContact,
  audienceContacts,
  type MomentAudience,
  type MomentVisibility,
} from '../records/audience.ts'
import { audienceSummary, visibilityLabel } from '../records/labels.ts'

/** Whom the user can choose to see a post. */
export function useAudience() {
  const { ctl, me } = useMomentsHost()
  const { areFriendsKnown, friends } = useContacts(ctl)
  const { isLoaded, orgs } = useOrgDirectory(ctl)
  const colleagues = orgs.flatMap(({ members = [] }) => members.map(({ username }) => username))
  const names = friends.map(({ username }) => username)
  return {
    contacts: audienceContacts(me, names, colleagues),
    orgs,
    /** Whether everybody of a kind is known: only then can one of them be taken out of the whole. */
    isComplete: ({ kind }: AudienceContact) =>
      kind === 'friend' ? areFriendsKnown && isLoaded : isLoaded && !isOrgDirectoryPartial(orgs),
    refresh: () => {
      void contactsFor(ctl).loadContacts()
      void orgDirectoryFor(ctl).refreshOrgDirectory({ quiet: true })
    },
  }
}

/** Says who can see a post. */
export function useVisibilityTexts() {
  const tr = useTr()
  const { ctl } = useMomentsHost()
  const { distinctNameOf } = useContactNameResolver(ctl)
  const { orgs } = useOrgDirectory(ctl)
  const orgName = (orgId: string) => orgs.find(({ id }) => id === orgId)?.name ?? orgId
  const summaryOf = (audience: MomentAudience) => audienceSummary(audience, distinctNameOf, orgName, tr)
  return {
    summaryOf,
    labelOf: (visibility: MomentVisibility, audience: MomentAudience) =>
      visibilityLabel(visibility, summaryOf(audience), tr),
  }
}
