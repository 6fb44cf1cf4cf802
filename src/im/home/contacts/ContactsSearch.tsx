/*
 * Shows the answers to a query in order: assistants, AI colleagues, contacts found by name, then
 * members of organisations found by their work. Names go through the shared contact search, and
 * whoever it finds is kept out of the matches by work. The last two groups share one growing limit
 * on how many rows are drawn. Where nothing at all is found, the text tells apart a true miss from
 * contacts that haven't loaded.
 */
import { currentLocale, useTr } from '#i18n/locale.ts'
import { useContactNameResolver, useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { directoryIndex } from '#people/organisations/directoryIndex.ts'
import { ListHead } from '#people/rows/PersonRow.tsx'
import { normalizeAccount } from '#shared/account/names.ts'
import { buildSearchContacts, searchContactsAll } from '#shared/names/searchContacts.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useIm } from '../../Im.ts'
import { AssistantRow, ColleagueRow } from '../aiRows.tsx'
import { ContactResultRow } from '../search/hitRows.tsx'
import { useAiHits } from '../search/useAiHits.ts'
import type { ContactSheet } from './ContactSheets.tsx'
import { PeopleItem, useMissingPeople } from './ContactsList.tsx'
import { foundByWork } from './contactItems.ts'
import styles from './contacts.module.css'

/**
 * The query may still have spaces around it; they are trimmed just for the text that says nothing
 * was found.
 */
interface Props {
  query: string
  onSheet: (sheet: ContactSheet) => void
}

/** Everybody in the contacts whose names answer. */
export function ContactsSearch({ onSheet, query }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { bots, friends } = useContacts(ctl)
  const { orgs } = useOrgDirectory(ctl)
  const { fieldsOf } = useContactNameResolver(ctl)
  const { colleagues, hosts } = useAiHits(query)
  // Puts friends, colleagues from the organisations and bots into one list for the search, each
  // given by username alone. Bots go by their name, which is their username.
  const people = buildSearchContacts(
    {
      friends: friends.map(({ username }) => username),
      orgMembers: [...directoryIndex(orgs).mates],
      bots: bots.map(({ name }) => name),
    },
    fieldsOf,
  )
  // The shared search can look through groups and messages too. They are empty here, so contacts
  // is the one part of the result that is used.
  const { contacts } = searchContactsAll(
    {
      contacts: people,
      // The entries are in the search's own form already and pass through unchanged.
      contactOf: (person) => person,
      groups: [],
      // Typed as never because the list is empty: there is nothing it could be called with.
      groupOf: (group: never) => group,
      messages: [],
      messageOf: (message: never) => message,
      locale: currentLocale(),
      me: messaging.signIn.me,
    },
    query,
  )
  // The search leaves contacts out when it has none, and an empty list keeps the sums below
  // simple.
  const named = contacts?.items ?? []
  // The user and everybody found by name are left out of the matches by work, so nobody is listed
  // twice. Both sides must be normalised accounts, or another spelling of the same one would slip
  // through.
  const others = [messaging.signIn.me, ...named.map(({ row }) => row.account)]
  const atWork = foundByWork(orgs, query, new Set(others.map(normalizeAccount)))
  const missing = useMissingPeople()
  // The count covers named and atWork together. With 30 named and a count of 50, the first 20 by
  // work follow; with a count of 20, no one does. Without the lower bound of 0 that would be
  // slice(0, -10), which shows all but the last ten.
  const { count, end } = useGrowingCount(query)
  return (
    <>
      {hosts.length > 0 && <ListHead title={tr('我的助理')} />}
      {hosts.map((host) => (
        <AssistantRow
          key={host.device}
          host={host}
          query={query}
          note={tr(host.online ? '在线' : '离线')}
          onOpen={() => onSheet({ kind: 'assistant', device: host.device })}
        />
      ))}
      {colleagues.length > 0 && <ListHead title={tr('我的 AI 同事')} />}
      {colleagues.map((colleague) => (
        <ColleagueRow key={colleague.id} colleague={colleague} query={query} />
      ))}
      {contacts && <ListHead title={tr('联系人')} />}
      {named.slice(0, count).map((hit) => (
        <ContactResultRow key={hit.row.account} {...hit} />
      ))}
      {atWork.slice(0, Math.max(0, count - named.length)).map((item) => (
        <PeopleItem key={item.key} item={item} onSheet={onSheet} />
      ))}
      <div ref={end} />
      {named.length + atWork.length + hosts.length + colleagues.length === 0 && (
        <p ref={tellNews} className={styles.end}>
          {missing || fillPlaceholders(tr('没有找到「{q}」'), { q: query.trim() })}
        </p>
      )}
    </>
  )
}
