/*
 * Mounts the sheets of group creation and lets the creation store decide which of them is open:
 * its sheet layer holds the current step, its realName layer the request for verification. When
 * the kind step opens, contacts and the organisation directory are loaded, ahead of the member
 * list that needs them.
 */
import { useEffect } from 'react'
import { RealNameSheet } from '#account/security/RealNameSheet.tsx'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { Opened } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { GroupCreateSheet } from './GroupCreateSheet.tsx'
import { GroupKindSheet } from './GroupKindSheet.tsx'

/** The sheets through which a new group comes to be. */
export function GroupCreation() {
  const { ctl, messaging, places } = useIm()
  const { creation } = messaging.groups
  // Selects a boolean, so the effect below depends on whether the kind step is open and not on the
  // layer's whole state.
  const isBegun = useStore(creation.sheet, ({ now }) => now?.what === 'kind')
  useEffect(() => {
    // Turns true again whenever the kind step is reopened, and then both are loaded anew.
    if (!isBegun) return
    void contactsFor(ctl).loadContacts()
    void orgDirectoryFor(ctl).refreshOrgDirectory()
  }, [ctl, isBegun])
  // Creation goes on in the store after verification and may yield a conversation. As in
  // GroupCreateSheet, moves is taken before the wait, so a late result doesn't displace a place
  // opened since.
  const verified = async () => {
    const { moves } = places
    const conv = await creation.realNameVerified()
    if (conv && moves === places.moves) places.openChat(conv)
  }
  return (
    <>
      <Opened over={creation.sheet}>
        {(step, close) =>
          step === 'kind' ? <GroupKindSheet close={close} /> : <GroupCreateSheet close={close} />
        }
      </Opened>
      <Opened over={creation.realName}>
        {({ reason }, close) => (
          <RealNameSheet ctl={ctl} reason={reason} onClose={close} onVerified={verified} />
        )}
      </Opened>
    </>
  )
}
