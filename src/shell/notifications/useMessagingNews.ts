/*
 * Ties the counts of new messages to a component's life: they are made once, fed by
 * `followMessaging` for as long as the component is mounted, and read as an external store, so a
 * change draws the component anew.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { tr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { createMessagingCounts, followMessaging } from './messaging.ts'

/** What is new in the messaging. */
export function useMessagingNews(ctl: MultiNodeController) {
  const [counts] = useState(() => createMessagingCounts(ctl, tr))
  const messaging = useController(ctl, messagingFor)
  useEffect(() => {
    return followMessaging(ctl, messaging, counts, tr)
  }, [ctl, messaging, counts])
  return useSyncExternalStore(counts.subscribe, counts.snapshot)
}
