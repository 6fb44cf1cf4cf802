/*
 * Builds what a search shows from two sources: names that are already at hand and answers of the
 * relay. People are matched against friends, colleagues from the organisations, bots and the peers
 * of direct chats. Groups come from the chat rows, to which the relay's member hits are joined by
 * id. Messages come from the relay's hits alone, so that list is empty while `search.chats` is
 * undefined.
 */
import type { ContactsView } from '#people/contacts/Contacts.ts'
import type { PeopleNames } from '#people/contacts/names.ts'
import { directoryIndex } from '#people/organisations/directoryIndex.ts'
import { colleagueOfAccount } from '#shared/im/conversationIds.ts'
import { type ImConversation, isFileTransferChat, nameOfFace } from '#shared/im/conversations.ts'
import { messagePreviewText } from '#shared/im/previews.ts'
import type { ContactFields } from '#shared/names/matchContact.ts'
import { buildSearchContacts, searchContacts } from '#shared/names/searchContacts.ts'
import type { OrgEntry } from '#shared/office/orgDirectory.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { ChatHit, ImSearchView } from './ImSearch.ts'

const searchSnippetLength = 120

interface Sources {
  search: Pick<ImSearchView, 'chats' | 'groups' | 'query'>
  chats: readonly ImConversation[]
  contacts: Pick<ContactsView, 'bots' | 'friends'>
  orgs: readonly OrgEntry[]
  names: PeopleNames
  me: string
  locale: string
  tr: Translate
  /** The most of each kind; three when absent. */
  cap?: number
}

/** Somebody whom a search may find, or the chat in which the user's devices pass each other files. */
export type SearchContact = ContactFields & { ownDevices?: ImConversation }

/** People, groups and chats that answer the search, the best of each kind first. */
export function imSearchSections({ search, chats, contacts, names, orgs, tr, ...rest }: Sources) {
  const { friends, bots } = contacts
  const direct = chats.filter(({ kind }) => kind === 'direct')
  // The comparison is strict: a peer counts as a bot only if `peerBot` is `true`, and as a member
  // only if it is `false`.
  const peers = (areBots: boolean) => direct.flatMap(({ peer, peerBot }) => (peerBot === areBots ? peer : []))
  const people: readonly SearchContact[] = buildSearchContacts(
    {
      friends: friends.map(({ username }) => username),
      orgMembers: [...directoryIndex(orgs).mates, ...peers(false)],
      bots: [...bots.map(({ name }) => name), ...peers(true)],
    },
    names.fieldsOf,
  )
  // The translated title stands in as the account, so the chat is found by its name; `ownDevices`
  // carries the row itself.
  const ownDevices = chats
    .filter(isFileTransferChat)
    .map((row): SearchContact => ({ account: tr('文件传输助手'), ownDevices: row }))
  return searchContacts(
    {
      ...rest,
      contacts: [...ownDevices, ...people],
      contactOf: (person) => person,
      groups: chats.filter(({ kind }) => kind === 'group'),
      // A group without a title goes by the general word for one, and one without a last message
      // counts as oldest with `at` 0. `memberHits` is left out unless the relay named this group.
      groupOf: (row) => ({
        title: row.title || tr('群聊'),
        members: row.faces.map((face) => faceFields(row, face, names)),
        at: row.last?.at ?? 0,
        ...(search.groups?.hits.has(row.id) && { memberHits: search.groups.hits.get(row.id)! }),
      }),
      messages: search.chats?.rows ?? [],
      messageOf: ({ latest }) => ({ at: latest.at, body: chatHitPreview({ latest }, tr) }),
    },
    search.query,
  )
}

/** What a hit shows of its newest message. */
export const chatHitPreview = ({ latest: { agent, body } }: Pick<ChatHit, 'latest'>, tr: Translate) =>
  messagePreviewText(body, agent, tr, searchSnippetLength)

/**
 * Accounts that `colleagueOfAccount` recognises take their nickname from the group's own row;
 * others are looked up in `names`. An empty nickname is left out, so that only the account
 * remains.
 */
function faceFields(row: ImConversation, face: string, names: PeopleNames): ContactFields {
  if (colleagueOfAccount(face) === undefined) return names.fieldsOf(face)
  const nickname = nameOfFace(row, face)
  return { account: face, ...(nickname && { nickname }) }
}
