import { useEffect } from 'react'
import { runningSessionsFor } from '#hosts/running/RunningSessions.ts'
import { firstUnreadSeqOf } from '#im/data/chats/unread.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { useConversationTitlesOf } from '#im/useChatTitle.ts'
import { FloatingPet } from '#pet/floating/FloatingPet.tsx'
import { type MobilePet, useMobilePet } from '#pet/MobilePet.ts'
import { newMessagesFor } from '#pet/NewMessages.ts'
import { rememberPetIdentity } from '#pet/petScope.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { requestImOpen } from '#shared/pendingRoutes.ts'
import { onDemand } from '#ui/onDemand.tsx'
import { useStore } from '#ui/useStore.ts'
import { colleagueFinder } from '../routes/colleagueFinder.ts'
import { openRoute } from '../routes/openRoute.ts'
import type { TabNavigator } from './TabNavigator.ts'

const PetPanel = onDemand(async () => (await import('#pet/panel/PetPanel.tsx')).PetPanel)
const PetSettingsDialog = onDemand(
  async () => (await import('#pet/settings/PetSettingsDialog.tsx')).PetSettingsDialog,
)

interface Props {
  ctl: MultiNodeController
  navigator: TabNavigator
  /** What the pet has open closes when another tab is shown. */
  tab: string
}

/** The pet of whoever is signed in, over all tabs. */
export function PetAccountGate(props: Props) {
  const { ctl } = props
  const pet = useMobilePet(ctl)
  useEffect(() => {
    rememberPetIdentity(ctl)
    return ctl.changes.subscribe(() => rememberPetIdentity(ctl))
  }, [ctl])
  return pet && <AccountPet key={pet.store.scope} {...props} pet={pet} />
}

type PetProps = Props & { pet: MobilePet }

function AccountPet(props: PetProps) {
  const { ctl, pet, tab } = props
  const { settings } = useStore(pet)
  const isEnabled = useStore(pet.store, ({ preferences }) => preferences.enabled)
  const relay = useController(ctl, () => ctl.httpAuth()?.base)
  useEffect(() => {
    if (relay !== undefined) void pet.store.refresh(ctl.httpAuth())
  }, [ctl, pet, relay])
  useEffect(() => pet.closeSettings, [pet, tab])
  return (
    <>
      {isEnabled && !settings && <WatchingPet {...props} />}
      {settings && <PetSettingsDialog ctl={ctl} store={pet.store} close={pet.closeSettings} />}
    </>
  )
}

/** Only while it shows are the computers asked what they are doing. */
function WatchingPet({ ctl, navigator, pet }: PetProps) {
  const { panel } = useStore(pet)
  const running = useStore(useController(ctl, runningSessionsFor))
  const messaging = useController(ctl, messagingFor)
  const { isNew } = useStore(useController(ctl, newMessagesFor))
  const { hasFailed, isLoaded, rows } = useStore(messaging.chats)
  const titleOf = useConversationTitlesOf(ctl)
  useEffect(() => pet.closePanel, [pet])
  // What comes in beneath the panel is news in it, and isn't read yet.
  useEffect(() => {
    messaging.openChat.attend({ obscured: panel })
    return () => messaging.openChat.attend({ obscured: false })
  }, [messaging, panel])
  return (
    <>
      <FloatingPet
        ctl={ctl}
        store={pet.store}
        indicators={{ count: running.runs.length, bubble: isNew }}
        onSettings={pet.openSettings}
        onTap={pet.openPanel}
      />
      {panel && (
        <PetPanel
          running={running}
          chats={rows
            .filter(({ atMe, muted, unread, unreadMark }) => (!muted || atMe) && (unread > 0 || unreadMark))
            .map((row) => ({
              id: row.id,
              label: titleOf(row),
              unread: row.unread,
              firstUnreadSeq: firstUnreadSeqOf(row),
            }))}
          chatsState={isLoaded ? 'ready' : hasFailed ? 'unavailable' : 'loading'}
          onOpenRun={({ device, sessionId, world = 'code' }) => {
            pet.closeSettings()
            const place = [device, sessionId].map(encodeURIComponent)
            const colleagueOf = colleagueFinder(ctl)
            void openRoute([world, ...place].join(':'), { ctl, navigator, colleagueOf })
          }}
          onOpenChat={({ id, firstUnreadSeq }) => {
            pet.closeSettings()
            requestImOpen(ctl.account, id, firstUnreadSeq)
          }}
          onSettings={pet.openSettings}
          close={pet.closeSettings}
        />
      )}
    </>
  )
}
