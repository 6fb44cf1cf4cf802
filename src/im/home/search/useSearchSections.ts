/*
 * Collects chats, contacts, organizations and names from their stores and hands them with the
 * state of the search to imSearchSections, which makes the sections anew on each render.
 */
import { currentLocale, useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { useStore } from '#ui/useStore.ts'
import type { ImSearchView } from '../../data/search/ImSearch.ts'
import { imSearchSections } from '../../data/search/imSearchSections.ts'
import { useIm } from '../../Im.ts'

/** What the search in the home finds; three of each kind unless `cap` says otherwise. */
export function useSearchSections(search: ImSearchView, cap?: number) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { rows, unlisted } = useStore(messaging.chats)
  // `cap` is spread in only when it was given, so the key is otherwise absent instead of
  // undefined. A cap of 0 still counts as given.
  return imSearchSections({
    search,
    chats: [...rows, ...unlisted],
    contacts: useContacts(ctl),
    orgs: useOrgDirectory(ctl).orgs,
    names: useContactNameResolver(ctl),
    me: messaging.signIn.me,
    locale: currentLocale(),
    tr,
    ...(cap !== undefined && { cap }),
  })
}
