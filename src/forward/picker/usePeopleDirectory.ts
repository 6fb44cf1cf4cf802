/*
 * Gathers chats, contacts and organisations from their stores into plain lists of accounts for the
 * picker, and derives one status from the three. Opening it refreshes the chats; `retry` and
 * `retryUnasked` load all three sources again. The status is worked out at each render and stored
 * nowhere, so it clears by itself once the data is there.
 */
import { useEffect, useState } from 'react'
import { messagingFor } from '#im/data/Messaging.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { useStore } from '#ui/useStore.ts'

/** The chats and people that the relay knows of; people by their accounts. */
interface PeopleDirectory {
  convs: readonly ImConversation[]
  friends: readonly string[]
  /** The user's own. */
  bots: readonly string[]
  orgs: readonly { id: string; name: string; members: readonly string[] }[]
}

/** Why nobody is there yet. */
export type DirectoryStatus = { kind: 'loading' } | Failed

interface Failed {
  kind: 'failed'
  reason: string
  retry: () => void
  /** Tries again with all that is in sight staying where it is. */
  retryUnasked: () => void
}

export function usePeopleDirectory(ctl: MultiNodeController): {
  people: PeopleDirectory
  status: DirectoryStatus | undefined
} {
  const { chats } = useController(ctl, messagingFor)
  const { hasFailed, isLoaded, rows } = useStore(chats)
  const { bots, friends, isLacking, isReady } = useContacts(ctl)
  const directory = useOrgDirectory(ctl)
  const [isRetrying, setIsRetrying] = useState(false)
  /** Chats that begin after the list has come would move all that is below them: they are there at the next opening. */
  const [listed, setListed] = useState<ReadonlySet<string>>()
  useEffect(() => {
    // Without a fresh list `listed` stays unset, and the rows the store already has are shown
    // unfiltered.
    void chats.refreshConversations().then((fresh) => fresh && setListed(new Set(fresh.map(({ id }) => id))))
  }, [chats])

  const people = {
    convs: listed ? rows.filter(({ id }) => listed.has(id)) : rows,
    friends: friends.map(({ username }) => username),
    bots: bots.map(({ name }) => name),
    orgs: directory.orgs.map(({ id, members = [], name }) => ({
      id,
      name,
      members: members.map(({ username }) => username),
    })),
  }
  // `quiet` reaches the organisations alone; chats and contacts load the same way in both cases.
  const load = (quiet: boolean) =>
    Promise.all([
      chats.refreshConversations(),
      contactsFor(ctl).loadContacts(),
      orgDirectoryFor(ctl).refreshOrgDirectory({ quiet }),
    ])
  const retry = async () => {
    // Turns the failure into the loading view, but just while there is nothing to show.
    setIsRetrying(true)
    await load(false)
    setIsRetrying(false)
  }
  // Leaves `isRetrying` alone, so this attempt does not itself bring the skeleton up in place of
  // the failure notice.
  const retryUnasked = () => void load(true)
  const status = (): DirectoryStatus | undefined => {
    const hasMembers = people.orgs.some(({ members }) => members.length > 0)
    const isEmpty = rows.length === 0 && friends.length === 0 && bots.length === 0 && !hasMembers
    // A failure of the chats also ends the wait for contacts, so that the failure can be told
    // instead of loading on.
    const isWaiting = !(isLoaded || hasFailed) || !(isReady || isLacking || hasFailed) || directory.isLoading
    if (isEmpty && (isWaiting || isRetrying)) return { kind: 'loading' }
    // Old data outweighs a failed refresh: with 3 chats in `rows`, `hasFailed` raises no notice,
    // and neither does a directory error while members are known. Lacking contacts are told in any
    // case.
    const isPartMissing =
      (hasFailed && rows.length === 0) || isLacking || (directory.error !== '' && !hasMembers)
    return isPartMissing ? { kind: 'failed', reason: directory.error, retry, retryUnasked } : undefined
  }
  return { people, status: status() }
}
