import { tr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import type { MessagingController } from '#im/data/MessagingSignIn.ts'
import { textForGroup } from '#im/data/outbox/finishMessage.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'

/** The words that go along with something, as a group may read them. Throws while its people can't be had. */
export async function noteForOthers(
  ctl: MessagingController,
  note: { conv?: string; body?: string },
): Promise<object> {
  const { body = '', conv = '' } = note
  if (!isGroupChat(conv) || !body.includes('@')) return note
  const messaging = messagingFor(ctl)
  const group = messaging.groups.of(conv)
  if (!group.snapshot().info && !(await group.loadRoster())) throw new Error(tr('发送失败'))
  return { ...note, body: textForGroup(messaging, conv, body) }
}
