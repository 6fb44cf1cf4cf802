import { useEffect } from 'react'
import { RealNameSheet } from '#account/security/RealNameSheet.tsx'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { GroupCreateSheet } from './GroupCreateSheet.tsx'
import { GroupKindSheet } from './GroupKindSheet.tsx'

/** The sheets through which a new group comes to be. */
export function GroupCreation() {
  const { ctl, messaging, places } = useIm()
  const { creation } = messaging.groups
  const { realName, step } = useStore(creation)
  useEffect(() => {
    if (step !== 'kind') return
    void contactsFor(ctl).loadContacts()
    void orgDirectoryFor(ctl).refreshOrgDirectory()
  }, [ctl, step])
  const verified = async () => {
    const { moves } = places
    const conv = await creation.realNameVerified()
    if (conv && moves === places.moves) places.openChat(conv)
  }
  return (
    <>
      {step === 'kind' && <GroupKindSheet />}
      {step === 'members' && <GroupCreateSheet />}
      {realName && (
        <RealNameSheet
          ctl={ctl}
          reason={realName.reason}
          onClose={creation.closeRealName}
          onVerified={verified}
        />
      )}
    </>
  )
}
