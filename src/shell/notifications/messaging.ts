/*
 * Connects the signed-in user's messaging with the phone's notifications, the app badge and the
 * background service. The counts are built with their ways out to the platform, and
 * followMessaging then feeds them from the chats, roster, contacts, moments and relay events.
 * Results of AI colleagues, and requests for them that were answered meanwhile, are handled here
 * beside the counts. Following shows the present state once, resumes unfinished work, and returns
 * a function that ends the subscriptions together with the counts it was given.
 */
import { resumeConversations } from '#agent/chat/left/resumeConversations.ts'
import { missedShares } from '#drive/files/missedShares.ts'
import { resumeUploads, resumeWriting } from '#drive/resumeWriting.ts'
import { missedForwards } from '#forward/ledger/missedForwards.ts'
import { missedMembers } from '#im/data/groups/missedMembers.ts'
import { readAgentTask } from '#im/data/live/tasks/agentTask.ts'
import type { Messaging } from '#im/data/Messaging.ts'
import { followRelay } from '#im/data/news/followRelay.ts'
import { listedChats } from '#im/home/chats/chatEntries.ts'
import { partnersOf } from '#im/home/chats/partnersOf.ts'
import { momentsNewsFor } from '#moments/MomentsNews.ts'
import { resumePosts } from '#moments/resumePosts.ts'
import { resumeNotes } from '#notebook/resumeNotes.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { imNotifyNames } from '#people/contacts/names.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import {
  cancelNotification,
  setAppBadge,
  showNativeNotification,
  shownNotifications,
} from '#platform/plugins/backgroundService.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { approvalTag } from '#shared/im/noticeTags.ts'
import { readRows } from '#shared/records.ts'
import { laterLooks } from '#shared/sync/late.ts'
import type { Translate } from '#shared/text/translate.ts'
import { resultNotifications, resultNotificationText } from '#workbench/api/resultNotifications.ts'
import { backgroundSetup } from './BackgroundSetup.ts'
import { friendRequestTag, messageTag, type Notice } from './imNotices.ts'
import { MessagingCounts } from './MessagingCounts.ts'
import { clearFriendRequestNotifications, clearMessageNotifications } from './push/clearNotifications.ts'

/**
 * Nobody waits for the promise, so the counts don't learn from here whether the phone showed the
 * notice.
 */
const notify = ({ title, body, tag, route }: Notice) => void showNativeNotification(title, body, tag, route)

/** The counts of the signed-in user's messaging. */
export const createMessagingCounts = (ctl: MultiNodeController, tr: Translate) =>
  new MessagingCounts({
    clock: systemClock,
    tr,
    notify,
    username: () => accountKeyOf(ctl),
    isHidden: () => document.visibilityState === 'hidden',
    withdraw: (tag) => void cancelNotification(tag),
    withdrawMessages(convs) {
      // Two kinds have to go: notices that the app showed are cancelled by their tag, one for each
      // conversation, and pushes that the phone received by itself are cleared by conversation.
      for (const conv of convs) void cancelNotification(messageTag(conv))
      void clearMessageNotifications(convs)
    },
    withdrawFriendRequest(username) {
      void cancelNotification(friendRequestTag(username))
      void clearFriendRequestNotifications(username)
    },
    shownFriendRequests: () => shownNotifications(friendRequestTag('')),
    setAppBadge: (count) => void setAppBadge(count),
    configureBackground: (setup) => backgroundSetup.setNotices(ctl, setup),
    // Read from the snapshots at each call, so a renamed contact needs no new counts.
    names: () => imNotifyNames(contactsFor(ctl).snapshot(), orgDirectoryFor(ctl).snapshot().orgs),
  })

/** Takes back the requests for an AI colleague that were answered, or given up, while no event reached the app. */
function withdrawAnswered({ ask }: Messaging['signIn']) {
  // shownNotifications answers with what follows the given start of a tag, here the conversation:
  // a shown im-appr-g:1 gives g:1.
  for (const conv of shownNotifications(approvalTag(''))) {
    const query = new URLSearchParams({ conv, v: '3' })
    void ask('GET', `/app/im/agent/status?${query}`).then((reply) => {
      // Without a good reply the request counts as open, so a relay that can't answer never costs
      // the user a notification. It goes only when a good reply lists no task that can be
      // approved: a list with just a running task withdraws it, a 503 leaves it.
      const isOpen = !reply?.ok || readRows(reply.ok.active, readAgentTask).some((task) => task.canApprove)
      if (!isOpen) void cancelNotification(approvalTag(conv))
    })
  }
}

/** Keeps the messaging and its counts true and shows what happened in groups; the answer ends it. */
export function followMessaging(
  ctl: MultiNodeController,
  messaging: Messaging,
  counts: MessagingCounts,
  tr: Translate,
) {
  const { chats, signIn } = messaging
  const contacts = contactsFor(ctl)
  let running = true
  const pump = resultNotifications(signIn, {
    // A closure rather than a value: the returned function clears running, and a pump still under
    // way then learns that nothing more is wanted.
    isWanted: () => running,
    show(notification) {
      const { title, body } = resultNotificationText(notification)
      const { conv } = notification
      notify({ title: tr(title), body: tr(body), tag: `im-result-${conv}`, route: `im:${conv}` })
    },
  })
  // Nothing awaits the pump, so a failure is dropped here instead of becoming an unhandled
  // rejection; the next result event or look tries again.
  const showResults = () => void pump().catch(() => {})
  const showLateResults = laterLooks(systemClock, showResults)
  const moments = momentsNewsFor(messaging)
  const showMoments = () => {
    const { notices, unseen } = moments.snapshot()
    counts.showMoments(notices + unseen)
  }
  const listed = () => listedChats(chats.snapshot().rows, partnersOf(ctl))
  const showChats = () => counts.showChats(chats.snapshot().rows, listed())
  // A change of the roster or controller can alter which chats are listed while the rows stay the
  // same, so it only recounts; showChats hands over the rows too.
  const countChats = () => counts.countChats(listed())
  const showContacts = () => {
    const { areFriendsKnown, blocked, incoming } = contacts.snapshot()
    // Until the friends are known, an empty list may just mean not loaded, and the counts would
    // withdraw notices of requests that are still open.
    if (areFriendsKnown) counts.showContacts(incoming, blocked)
  }
  const lookAgain = () => {
    void contacts.loadContacts()
    void moments.fetchMomentsBadge()
    withdrawAnswered(signIn)
    showResults()
  }

  let wasOnline = false
  const stops = [
    followRelay(messaging),
    chats.subscribe(showChats),
    rosterFor(ctl).subscribe(countChats),
    ctl.changes.subscribe(countChats),
    chats.fetched.add(counts.announceChats),
    contacts.subscribe(showContacts),
    // An iPhone shows requests that this app has never seen, and that may have been answered elsewhere.
    contacts.fetched.add((incoming) => {
      // Only an empty list shows that no delivered request is still open, which is why no username
      // is given; while one is open, nothing is cleared here.
      if (!incoming.length) void clearFriendRequestNotifications()
    }),
    moments.subscribe(showMoments),
    ctl.onIm((event) => {
      counts.handle(event)
      if (event.event !== 'result-notification') return
      showResults()
      showLateResults()
    }),
    ctl.onImStatus((status) => {
      const online = isLinked(status)
      // Only the step from unlinked to linked looks again, the first one included since wasOnline
      // starts false. Linked, linked, unlinked, linked makes two looks.
      if (online && !wasOnline) lookAgain()
      wasOnline = online
    }),
    onAppActiveChange((active) => active && lookAgain()),
  ]
  // The stores may hold data already, so it is shown now and not at their next change.
  showChats()
  showContacts()
  showMoments()
  showResults()
  void resumePosts(ctl)
  void resumeWriting(ctl)
  void resumeUploads(ctl)
  void resumeNotes(ctl)
  void resumeConversations(ctl)
  for (const work of [missedForwards, missedMembers, missedShares]) work.tellMissed(signIn.me)
  return () => {
    running = false
    counts.end()
    for (const stop of stops) stop()
  }
}
