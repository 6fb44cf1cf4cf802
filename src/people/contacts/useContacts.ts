import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { contactRelation, isBotContact } from '#shared/im/contacts.ts'
import { useStore } from '#ui/useStore.ts'
import { directoryIndex } from '../organisations/directoryIndex.ts'
import { orgDirectoryFor } from '../organisations/OrgDirectoryStore.ts'
import { contactsFor } from './Contacts.ts'
import { peopleNames } from './names.ts'

export const useContacts = (ctl: MultiNodeController) => useStore(useController(ctl, contactsFor))

export const useOrgDirectory = (ctl: MultiNodeController) => useStore(useController(ctl, orgDirectoryFor))

/** How people are called; a component that uses it is redrawn when somebody gets another name. */
export const useContactNameResolver = (ctl: MultiNodeController) =>
  peopleNames(useContacts(ctl), useOrgDirectory(ctl).orgs)

/** What a name needs beside it. */
export type PersonMark = 'bot' | 'external'

/** Tells who is a bot, and who belongs to none of my organisations. */
export function usePersonMarks(ctl: MultiNodeController) {
  const me = useController(ctl, accountKeyOf)
  const { bots } = useContacts(ctl)
  const { orgs } = useOrgDirectory(ctl)
  const myBots = new Set(bots.map(({ name }) => normalizeAccount(name)))
  const { mates } = directoryIndex(orgs)
  return (username: string, known: { flag?: boolean; kind?: string } = {}): PersonMark | undefined => {
    if (isBotContact({ ...known, username, myBots })) return 'bot'
    return contactRelation({ username, me, orgs, mates }) === 'external' ? 'external' : undefined
  }
}
