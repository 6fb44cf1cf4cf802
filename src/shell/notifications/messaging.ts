import {
  readBlocked,
  readFriendRequests,
  readMomentsNews,
  readUnreadRows,
} from '#im/data/chats/unreadChats.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import {
  cancelNotification,
  setAppBadge,
  showNativeNotification,
} from '#platform/plugins/backgroundService.ts'
import { accountKeyOf, accountRelayKey, accountRequest } from '#relay/http/requests.ts'
import { signInKey } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Translate } from '#shared/text/translate.ts'
import { backgroundSetup } from './BackgroundSetup.ts'
import type { Notice } from './imNotices.ts'
import { MessagingCounts } from './MessagingCounts.ts'
import { readResultPage, resultNotificationPump, resultNotificationText } from './resultNotices.ts'

const notify = ({ title, body, tag, route }: Notice) => void showNativeNotification(title, body, tag, route)

/** The counts of the signed-in user's messaging. */
export function createMessagingCounts(ctl: MultiNodeController, tr: Translate) {
  const read = async <Value>(path: string, reader: (reply: unknown) => Value) => {
    const reply = await accountRequest(ctl, 'GET', path)
    return reply.ok ? reader(reply.body) : undefined
  }
  return new MessagingCounts({
    clock: systemClock,
    tr,
    notify,
    username: () => accountKeyOf(ctl),
    isHidden: () => document.visibilityState === 'hidden',
    session: () => (ctl.httpAuth() ? signInKey(ctl) : undefined),
    fetchUnread: () => read('/app/im/conversations?private=1&activityVersion=3', readUnreadRows),
    fetchFriendRequests: () => read('/app/im/friends', readFriendRequests),
    fetchMomentsNews: () => read('/app/im/moments/badge', readMomentsNews),
    fetchBlocked: () => read('/app/im/blocks', readBlocked),
    withdraw: (tag) => void cancelNotification(tag),
    setAppBadge: (count) => void setAppBadge(count),
    configureBackground: (muted, labels) => backgroundSetup.setConversations(ctl, muted, labels),
  })
}

/** Keeps the counts true and shows what happened in groups; the answer ends it. */
export function followMessaging(ctl: MultiNodeController, counts: MessagingCounts, tr: Translate) {
  const identity = accountRelayKey(ctl)
  let running = true
  const pump = resultNotificationPump(
    keyValue,
    identity,
    async (since) => {
      const reply = await accountRequest(ctl, 'GET', `/app/im/results/notifications?since=${since}`)
      if (!reply.ok) throw new Error(reply.error || tr('操作失败'))
      return readResultPage(reply.body)
    },
    (notification) => {
      const { title, body } = resultNotificationText(notification)
      const { conv } = notification
      notify({ title: tr(title), body: tr(body), tag: `im-result-${conv}`, route: `im:${conv}` })
    },
    () => running && accountRelayKey(ctl) === identity,
  )
  const showResults = () => void pump().catch(() => {})
  const lookAgain = () => {
    void counts.refresh()
    showResults()
  }

  let wasOnline = false
  const stops = [
    ctl.onIm((event) => {
      counts.handle(event)
      if (event.event === 'result-notification') showResults()
    }),
    ctl.onImStatus((status) => {
      const online = status === 'online' || status === 'pending'
      if (online && !wasOnline) lookAgain()
      wasOnline = online
    }),
    onAppActiveChange((active) => active && lookAgain()),
  ]
  showResults()
  return () => {
    running = false
    counts.end()
    for (const stop of stops) stop()
  }
}
