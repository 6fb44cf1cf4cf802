/*
 * Owns the inbox of waiting requests for the screens below it. The adapter brings in hosts and
 * opens targets through the navigator, the store keeps the state, and context passes its snapshot
 * down. Opening the inbox by event or by a route left from the start takes the same path, which
 * clears the room above before the sheet appears.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { AppAttentionAdapter } from '#attention/inbox/AppAttentionAdapter.ts'
import { AttentionInboxStore } from '#attention/inbox/AttentionInboxStore.ts'
import { inboxReader } from '#attention/inbox/inboxReader.ts'
import { tellRequests } from '#attention/inbox/tellRequests.ts'
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { systemClock } from '#platform/clock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { emit, listen } from '#shared/events.ts'
import { takeAttentionOpen } from '#shared/pendingRoutes.ts'
import { announce } from '#ui/announce.ts'
import { AttentionInboxContext } from '#ui/attention/attentionInbox.ts'
import { refuseOpenQuestion } from '#ui/layers/confirmDialog.tsx'
import { Opened } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { clearRoomAbove } from '#ui/rooms.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { openAttentionTarget } from '../routes/attentionTarget.ts'
import type { TabNavigator } from './TabNavigator.ts'

const InboxSheet = onDemand(async () => (await import('#attention/inbox/InboxSheet.tsx')).InboxSheet)

const lookEveryMs = 20_000

interface Props {
  ctl: MultiNodeController
  clouds: CloudHosts
  navigator: TabNavigator
  children: ReactNode
}

/** Gives every screen the way to what waits for the user, and shows it over them. */
export function AttentionProvider({ ctl, clouds, navigator, children }: Props) {
  // Built once per mount and kept, since the store's state and its reader must outlive renders.
  // The first controller, cloud list and navigator stay in use, so another account needs a new
  // mount.
  const [{ hosts, store, read }] = useState(() => {
    const hosts = new AppAttentionAdapter(ctl, clouds, (device, item, isCurrent) =>
      openAttentionTarget(ctl, navigator, device, item, isCurrent),
    )
    const store = new AttentionInboxStore(hosts)
    return { hosts, store, read: inboxReader(store) }
  })
  useEffect(() => {
    const open = (named?: { host: string; id: string }) => {
      takeAttentionOpen()
      clearRoomAbove((isFree) => {
        // Something above refused to give way, so the request is not opened over it.
        if (!isFree) return
        refuseOpenQuestion()
        // Goes out before the store opens anything: the sheet is cleared in answer to this event,
        // and in the other order that could close what was just opened.
        emit('tovra:notification-followed')
        if (named?.host && named.id) store.openRequest(named.host, named.id)
        else store.open()
      })
    }
    const stops = [
      store.start(),
      hosts.start(),
      tellRequests(store, systemClock, announce),
      listen('tovra:notification-followed', store.sheet.clear),
      listen('tovra:attention-open', open),
    ]
    // It may have started the app.
    const waiting = takeAttentionOpen()
    // Looked up after the listeners are in place, and led through the same function as a later
    // event.
    if (waiting) open(waiting)
    return () => {
      for (const stop of stops) stop()
    }
  }, [hosts, store])
  // Looks again every 20 seconds, besides what the started store and adapter report.
  useVisiblePolling(store.look, lookEveryMs)
  const inbox = useSyncExternalStore(store.subscribe, read)
  return (
    <AttentionInboxContext value={inbox}>
      {children}
      <Opened over={store.sheet}>{(_, close) => <InboxSheet store={store} close={close} />}</Opened>
    </AttentionInboxContext>
  )
}
