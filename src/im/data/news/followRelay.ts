/*
 * Connects the relay's events, the state of the link, the page's visibility and a 30-second clock
 * to the stores of one `Messaging`. `look` asks in full, `round` spares requests while the link
 * holds, and `linkReturned` makes up for an outage; all three end in `lookAtOpen`. They share
 * `wasOnline`, which only `onImStatusChange` sets. The function returned must be called to end it
 * all.
 */
import { contactsFor } from '#people/contacts/Contacts.ts'
import { watchKeyValue } from '#platform/keyValue.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { isLinked, type RelayStatus } from '#relay/socket/RelayConnection.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { listen } from '#shared/events.ts'
import { isDirectChat, isGroupChat } from '#shared/im/conversationIds.ts'
import type { Messaging } from '../Messaging.ts'
import { ReconnectCatchUp } from '../threads/ReconnectCatchUp.ts'
import { RowHintFetcher } from '../threads/RowHintFetcher.ts'
import { hearEvent } from './hearEvent.ts'

const roundMs = 30_000

/** Keeps the messaging true: by the relay's events, after an outage, on the user's return and every now and then. */
export function followRelay(messaging: Messaging) {
  const { chats, news, openChat, outbox, signIn, surroundings, systemCards, threads } = messaging
  const hints = new RowHintFetcher((conv, seq) => threads.fetchAhead(conv, seq))
  const reconnect = new ReconnectCatchUp({
    refreshConvs: chats.refreshConversations,
    // A chat without a known thread counts from 0.
    localSeq: (conv) => threads.known(conv)?.lastServerSeq ?? 0,
    pullConv: (conv) => threads.catchUp(conv),
  })

  function hear(event: ImEvent) {
    hearEvent(messaging, event)
    const { conv = '', event: name, from, seq = 0, sys } = event
    // `hearEvent` has dealt with every event by now; only messages need more.
    if (name !== 'message') return
    if (from && isDirectChat(conv)) greet(from)
    if (!sys && (isDirectChat(conv) || isGroupChat(conv))) void bringWords(conv, seq)
  }

  /** The list of chats shows what was said, and whoever opens the chat sees it at once. */
  async function bringWords(conv: string, seq: number) {
    const thread = threads.known(conv)
    // A chat that is open but has no known thread counts as followed too, since undefined isn't
    // "in the past".
    const isFollowed = conv === openChat.snapshot().conv && !thread?.snapshot().isInPast
    // A seq the thread already has brings nothing: with 5 as the last one, 5 ends here and 6 goes
    // on.
    if (surroundings.isHidden() || isFollowed || !chats.find(conv) || seq <= (thread?.lastServerSeq ?? 0))
      return
    // A thread showing the past gets no fetch ahead. For it, and where the hint yields nothing,
    // the list of chats is refreshed instead.
    if (thread?.snapshot().isInPast || !(await hints.hint(conv, seq))) chats.refreshSoon({ conv, seq })
  }

  /** A stranger who writes may have become a friend. */
  function greet(from: string) {
    const contacts = contactsFor(signIn.ctl)
    // Friends are compared by exact name, so the sender's must be normalized first.
    const account = normalizeAccount(from)
    const isKnown = contacts.snapshot().friends.some(({ username }) => username === account)
    if (account !== signIn.me && !isKnown) void contacts.loadContacts()
  }

  /** Sends what waits here. */
  function tellRelay() {
    chats.submitMarks()
    void outbox.queue.refresh()
  }

  function lookAtOpen() {
    const { conv } = openChat.snapshot()
    if (conv) void threads.catchUp(conv)
    news.tellOpen('tasks')
    news.tellMissed()
    news.tell('bots')
  }

  function look() {
    // Without a sign-in there is nothing that could fail yet.
    if (signIn.ctl.httpAuth()) void chats.refreshConversations()
    tellRelay()
    lookAtOpen()
  }

  /** While the relay tells its news, a page out of sight asks for nothing. */
  function round() {
    // Without a link no events arrive, so even a hidden page asks for everything.
    if (!wasOnline) return look()
    // Comes before the check for a hidden page, because what waits to be sent must go out
    // regardless.
    tellRelay()
    if (surroundings.isHidden()) return
    if (signIn.ctl.httpAuth()) {
      chats.check()
      contactsFor(signIn.ctl).check()
    }
    lookAtOpen()
  }

  function linkReturned() {
    threads.doubt()
    outbox.queue.flush({ wsRecovered: true })
    // 'tasks' isn't in this list because `lookAtOpen` tells it below.
    for (const topic of ['group', 'cards', 'reactions', 'reads', 'todos'] as const) news.tellOpen(topic)
    tellRelay()
    lookAtOpen()
    void reconnect.run()
  }

  // Starts as true so that the first call can't mistake an existing link for a returned one. If
  // there is no link yet, that call sets it to false and the first link then counts as a return.
  let wasOnline = true
  function onImStatusChange(status: RelayStatus) {
    const isOnline = isLinked(status)
    if (isOnline && !wasOnline) linkReturned()
    // Other states without a link leave a running catch-up alone.
    if (status === 'disconnected') reconnect.giveUp()
    wasOnline = isOnline
  }

  onImStatusChange(signIn.ctl.imStatus)
  look()
  const stops = [
    signIn.ctl.onIm(hear),
    signIn.ctl.onImStatus(onImStatusChange),
    signIn.ctl.onOa((event) => {
      const { conv } = openChat.snapshot()
      // Approvals matter here only while a chat is open, and only that chat's cards are refreshed.
      if (conv && 'approval' in event) void systemCards.refresh(conv, event)
    }),
    watchKeyValue(messaging.sending.composers.follow),
    listen('tovra:im-shown', look),
    surroundings.onSeen(() => {
      outbox.queue.returned()
      look()
    }),
    surroundings.onPutAway(chats.putAway),
    surroundings.clock.every(roundMs, round),
  ]
  return () => {
    // The subscriptions end first, so that no event or round starts new work in stores that are
    // being ended.
    for (const stop of stops) stop()
    reconnect.giveUp()
    chats.end()
    threads.end()
  }
}
