import { useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { directoryIndex } from '#people/organisations/directoryIndex.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { strangerKind } from '#shared/im/contacts.ts'
import { useIm } from '../../Im.ts'
import { useConv, useConversation } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'

export type Gate = ReturnType<typeof strangerKind>

/**
 * What keeps the user from simply writing to the other one: "friend" when they could become friends, "othersBot" for a
 * bot that listens to its owner only. Nobody is called a stranger before friends and organisations are there.
 */
export function useGate(): Gate {
  const { ctl, messaging } = useIm()
  const { blocked, bots, friends, isReady } = useContacts(ctl)
  const { isLoaded, orgs } = useOrgDirectory(ctl)
  const row = useConversation()
  const peer = normalizeAccount(directPeer(useConv(), row))
  return strangerKind({
    peer,
    me: messaging.signIn.me,
    peerIsMyBot: bots.some(({ name }) => normalizeAccount(name) === peer),
    peerIsBot: row?.peerBot,
    blocked: blocked.has(peer),
    friends: isReady ? friends.map(({ username }) => username) : undefined,
    orgs: isLoaded ? orgs : undefined,
    mates: directoryIndex(orgs).mates,
  })
}
