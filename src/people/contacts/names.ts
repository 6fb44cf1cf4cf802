import { normalizeAccount } from '#shared/account/names.ts'
import { contactDisplayName, contactNameForOthers, contactSubtitle } from '#shared/im/contacts.ts'
import { type RealNames, realNamesFor } from '#shared/im/realNames.ts'
import type { ContactFields } from '#shared/names/matchContact.ts'
import type { OrgEntry } from '#shared/office/orgDirectory.ts'
import { repeated } from '#shared/text/repeated.ts'
import { directoryIndex } from '../organisations/directoryIndex.ts'
import type { ContactsView } from './Contacts.ts'

/** Those among whom somebody is named. */
export interface NamingGroup {
  /** Empty for a group that belongs to no organisation. */
  orgId: string
  members: readonly { username: string; kind?: string | undefined }[]
}

/** How people are called on every screen. */
export interface PeopleNames {
  /** My name for somebody, else their real one, else their nickname, else the account. */
  displayNameOf: (account: string) => string
  /** For every text that leaves the phone: the name that they gave themselves, else their real one. */
  nameForOthers: (account: string) => string
  /** Department and job title, else the account where the name doesn't say it already. */
  subtitleOf: (account: string) => string
  /** The same, but only for somebody who isn't the only one of that name. */
  distinctionOf: (account: string) => string
  /** The name with that behind it, where nothing else says who is meant. */
  distinctNameOf: (account: string) => string
  /** All names, for a search. */
  fieldsOf: (account: string) => ContactFields
  /** The real names of accounts, and which of them a group may read; none while it isn't known. */
  realNamesIn: (group: NamingGroup | undefined) => (account: string) => RealNames
}

type Contacts = Pick<ContactsView, 'bots' | 'nicknames' | 'remarks'>

const known = new WeakMap<Contacts, { orgs: readonly OrgEntry[]; names: PeopleNames }>()

/** Every row of a long list asks for them: they are made anew only when somebody's name may have changed. */
export function peopleNames(contacts: Contacts, orgs: readonly OrgEntry[]): PeopleNames {
  const before = known.get(contacts)
  if (before?.orgs === orgs) return before.names
  const names = makeNames(contacts, orgs)
  known.set(contacts, { orgs, names })
  return names
}

function makeNames({ bots, nicknames, remarks }: Contacts, orgs: readonly OrgEntry[]): PeopleNames {
  const { identities } = directoryIndex(orgs)
  const botNames = new Map(bots.map(({ name }) => [normalizeAccount(name), name]))
  const fieldsOf = (account: string): ContactFields => {
    const key = normalizeAccount(account)
    return {
      account,
      remark: remarks.get(key),
      realName: identities.get(key)?.realName,
      // Bots are called as their owner wrote it, not as their account is written.
      nickname: nicknames.get(key) ?? botNames.get(key),
    }
  }
  const displayNameOf = (account: string) => contactDisplayName(account, fieldsOf(account))
  const nameForOthers = (account: string) => contactNameForOthers(account, fieldsOf(account))
  const subtitleOf = (account: string) =>
    contactSubtitle(account, displayNameOf(account), identities.get(normalizeAccount(account)))
  let shared: ReadonlySet<string> | undefined
  const sharedNames = () => {
    const accounts = new Set([...identities.keys(), ...nicknames.keys(), ...remarks.keys()])
    return repeated([...accounts].map(displayNameOf))
  }
  const distinctionOf = (account: string) => {
    shared ??= sharedNames()
    return shared.has(displayNameOf(account)) ? subtitleOf(account) : ''
  }
  const distinctNameOf = (account: string) => {
    const distinction = distinctionOf(account)
    return displayNameOf(account) + (distinction && ` (${distinction})`)
  }
  const isPerson = ({ kind, username }: NamingGroup['members'][number]) =>
    kind !== 'bot' && !botNames.has(normalizeAccount(username))
  const realNamesIn = (group: NamingGroup | undefined) => {
    const people = group?.members.filter(isPerson).map(({ username }) => username)
    return realNamesFor(group && people && { orgId: group.orgId, people }, orgs)
  }
  return {
    displayNameOf,
    nameForOthers,
    subtitleOf,
    distinctionOf,
    distinctNameOf,
    fieldsOf,
    realNamesIn,
  }
}

/** Everybody who is called otherwise than their account, for notices that the phone shows by itself. */
export function imNotifyNames(contacts: Contacts, orgs: readonly OrgEntry[]): Record<string, string> {
  const { displayNameOf } = peopleNames(contacts, orgs)
  const accounts = new Set([
    ...contacts.remarks.keys(),
    ...contacts.nicknames.keys(),
    ...directoryIndex(orgs).identities.keys(),
  ])
  return Object.fromEntries(
    [...accounts]
      .map((account) => [account, displayNameOf(account)])
      .filter(([account, name]) => account !== name),
  )
}
