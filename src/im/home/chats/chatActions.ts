import { tr } from '#i18n/locale.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import type { Messaging } from '../../data/Messaging.ts'

type Parts = Pick<Messaging, 'chats' | 'notice' | 'signIn' | 'threads'>

/** Tells why something failed. */
const tell = ({ notice }: Parts, error: string | undefined) => {
  if (error !== undefined) notice.showImNotice(error || tr('操作失败'))
}

export const togglePinned = async (messaging: Parts, { id, pinned }: ImConversation) =>
  tell(messaging, await messaging.chats.setPinned(id, !pinned))

export const toggleMuted = async (messaging: Parts, { id, muted }: ImConversation) =>
  tell(messaging, await messaging.chats.setMuted(id, !muted))

/** Whether there is something that could be marked as read. */
export const isUnread = ({ unread, unreadMark }: ImConversation) => unread > 0 || unreadMark

export async function toggleUnread(messaging: Parts, row: ImConversation) {
  const { chats } = messaging
  if (row.unread > 0) void chats.markConversationRead(row.id, row.lastSeq)
  else tell(messaging, await chats.setUnreadMark(row.id, !row.unreadMark))
}

/** Empties the chat for this account. What the phone had of it at the tap goes once the relay's is gone. */
export async function clearHistory(messaging: Parts, { id, lastSeq }: ImConversation) {
  const { chats, signIn, threads } = messaging
  const last = Math.max(lastSeq, threads.of(id).lastServerSeq)
  const reply = await signIn.ask('POST', '/app/im/conversations/clear', { body: { conv: id } })
  if (!reply) return
  const look = chats.lookAgain()
  // The answer may be lost, but the list shows that nothing is left.
  const isDone = reply.ok || (await look)?.some((row) => row.id === id && !row.last)
  if (!isDone) return tell(messaging, reply.error)
  await threads.editLater(id, (thread) => {
    for (const { seq } of thread.snapshot().rows) if (seq > 0 && seq <= last) thread.remove(seq)
  })
  // What came in before the answer may be gone, too.
  threads.check(id)
}

/** Takes the chat out of the list until somebody writes there again; true when it went. */
export async function hideChat(messaging: Parts, row: ImConversation): Promise<boolean> {
  const { id } = row
  const reply = await messaging.signIn.ask('POST', '/app/im/conversations/hide', { body: { conv: id } })
  if (!reply) return false
  const look = messaging.chats.lookAgain()
  const isGone = reply.ok !== undefined || (await look)?.every((row) => row.id !== id) === true
  if (isGone) void look.then(() => messaging.chats.noteUnlisted(row))
  else tell(messaging, reply.error)
  return isGone
}
