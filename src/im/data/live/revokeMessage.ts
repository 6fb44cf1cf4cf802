import type { Messaging } from '../Messaging.ts'

/** Withdraws a message for everybody. The answer is why that failed. */
export async function revokeMessage(
  { chats, notice, signIn, threads }: Pick<Messaging, 'chats' | 'notice' | 'signIn' | 'threads'>,
  conv: string,
  seq: number,
): Promise<string | undefined> {
  const reply = await signIn.ask('POST', '/app/im/revoke', { body: { conv, seq } })
  if (!reply) return undefined
  if (!reply.ok) {
    notice.showImNotice(reply.error)
    return reply.error
  }
  void threads.catchUp(conv)
  void chats.refreshConversations()
  return undefined
}
