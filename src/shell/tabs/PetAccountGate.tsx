/*
 * Puts the pet of the signed-in account over the tabs, in nested components that each add a
 * condition. The outer one waits for a pet store, the middle one owns the settings dialog and
 * refreshes the store, and the inner one gathers running sessions, new messages and unread chats
 * for the floating pet and its panel. Since those subscriptions sit in the inner component, they
 * end when it unmounts. A choice in the panel closes it first and then leads on, to a session by
 * route or to a chat by request.
 */
import { useEffect } from 'react'
import { runningSessionsFor } from '#hosts/running/RunningSessions.ts'
import { firstUnreadSeqOf } from '#im/data/chats/unread.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { useConversationTitlesOf } from '#im/useChatTitle.ts'
import { FloatingPet } from '#pet/floating/FloatingPet.tsx'
import { newMessagesFor } from '#pet/NewMessages.ts'
import type { PetStore } from '#pet/PetStore.ts'
import { rememberPetIdentity } from '#pet/petScope.ts'
import { useMobilePet } from '#pet/useMobilePet.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { listen } from '#shared/events.ts'
import { requestImOpen } from '#shared/pendingRoutes.ts'
import { Opened, type Over, useOver } from '#ui/layers/Over.tsx'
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
}

/** The pet of whoever is signed in, over all tabs. */
export function PetAccountGate(props: Props) {
  const { ctl } = props
  const pet = useMobilePet(ctl)
  useEffect(() => {
    rememberPetIdentity(ctl)
    return ctl.changes.subscribe(() => rememberPetIdentity(ctl))
  }, [ctl])
  // The scope as key makes React build a fresh AccountPet when it changes, so a dialog or panel
  // opened for one scope doesn't carry over to the next.
  return pet && <AccountPet key={pet.scope} {...props} pet={pet} />
}

/** What the pet has open closes when something else comes to light, be it in the same tab. */
function useGivesWay({ clear }: Over, navigator: TabNavigator) {
  useEffect(() => {
    // The navigator tells its listeners of steps within a tab too, so the last tab is kept here
    // for comparison. Moving from the list to a conversation in the same tab therefore clears
    // nothing.
    let { tab } = navigator.snapshot()
    const stop = navigator.subscribe(() => {
      const before = tab
      tab = navigator.snapshot().tab
      if (tab !== before) clear()
    })
    return () => void stop()
  }, [clear, navigator])
  useEffect(() => listen('tovra:notification-followed', clear), [clear])
}

type PetProps = Props & { pet: PetStore }

function AccountPet(props: PetProps) {
  const { ctl, pet, navigator } = props
  const settings = useOver()
  // Open settings unmount WatchingPet, and its panel with it. The dialog is rendered outside that
  // condition, so it stays when the pet is switched off while the dialog is open.
  const areSettingsOpen = useStore(settings, ({ now }) => now !== undefined)
  const isEnabled = useStore(pet, ({ preferences }) => preferences.enabled)
  const relay = useController(ctl, () => ctl.httpAuth()?.base)
  // Runs again when the base address changes, not when other parts of the sign-in do; the
  // credentials are read at the moment of the call.
  useEffect(() => {
    if (relay !== undefined) void pet.refresh(ctl.httpAuth())
  }, [ctl, pet, relay])
  useGivesWay(settings, navigator)
  return (
    <>
      {isEnabled && !areSettingsOpen && <WatchingPet {...props} onSettings={() => settings.open(true)} />}
      <Opened over={settings}>
        {(_, close) => <PetSettingsDialog ctl={ctl} store={pet} close={close} />}
      </Opened>
    </>
  )
}

/** Only while it shows are the computers asked what they are doing. */
function WatchingPet({ ctl, navigator, pet, onSettings }: PetProps & { onSettings: () => void }) {
  const panel = useOver()
  const isPanelOpen = useStore(panel, ({ now }) => now !== undefined)
  const running = useStore(useController(ctl, runningSessionsFor))
  const messaging = useController(ctl, messagingFor)
  const { isNew } = useStore(useController(ctl, newMessagesFor))
  const { hasFailed, isLoaded, rows } = useStore(messaging.chats)
  const titleOf = useConversationTitlesOf(ctl)
  useGivesWay(panel, navigator)
  // What comes in beneath the panel is news in it, and isn't read yet.
  useEffect(() => {
    messaging.openChat.attend({ obscured: isPanelOpen })
    // Without this reset, a panel that unmounts while open, as when the settings take over, would
    // leave the open chat marked as obscured.
    return () => messaging.openChat.attend({ obscured: false })
  }, [messaging, isPanelOpen])
  // A muted chat is listed only if atMe is set: muted with 3 unread and no atMe is left out, with
  // atMe it is in. A chat with 0 unread still appears if it carries unreadMark. Once chats are
  // loaded, hasFailed no longer affects the state shown.
  return (
    <>
      <FloatingPet
        ctl={ctl}
        store={pet}
        indicators={{ count: running.runs.length, bubble: isNew }}
        onSettings={onSettings}
        onTap={() => panel.open(true)}
      />
      <Opened over={panel}>
        {(_, close) => (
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
              close()
              // Both parts are encoded before they are joined, so a colon inside an id can't pass
              // for the separator: device "a:b" and session "s1" give "code:a%3Ab:s1".
              const place = [device, sessionId].map(encodeURIComponent)
              const colleagueOf = colleagueFinder(ctl)
              void openRoute([world, ...place].join(':'), { ctl, navigator, colleagueOf })
            }}
            onOpenChat={({ id, firstUnreadSeq }) => {
              close()
              requestImOpen(ctl.account, id, firstUnreadSeq)
            }}
            onSettings={onSettings}
            close={close}
          />
        )}
      </Opened>
    </>
  )
}
