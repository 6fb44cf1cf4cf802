import { useEffect, useState, useSyncExternalStore } from 'react'
import { tr } from '#i18n/locale.ts'
import { signInKey } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hasTab } from '../tabs/mainTabs.ts'
import { createMessagingCounts, followMessaging } from './messaging.ts'

/** What is new in the messaging, counted for as long as the app has a tab for it. */
export function useMessagingNews(ctl: MultiNodeController) {
  const [counts] = useState(() => createMessagingCounts(ctl, tr))
  const session = useSyncExternalStore(ctl.changes.subscribe, () => signInKey(ctl))
  useEffect(() => {
    if (hasTab('im')) return followMessaging(ctl, counts, tr)
  }, [ctl, counts])
  useEffect(() => {
    if (hasTab('im')) void counts.refresh()
  }, [counts, session])
  return {
    news: useSyncExternalStore(counts.subscribe, counts.snapshot),
    onUnreadMaybeChanged: counts.onUnreadMaybeChanged,
  }
}
