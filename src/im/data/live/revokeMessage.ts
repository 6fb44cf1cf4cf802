import type { Messaging } from '../Messaging.ts'

/** Withdraws a message for everybody. The answer is why that failed. */
export async function revokeMessage(
  { chats, notice, signIn, threads }: Pick<Messaging, 'chats' | 'notice' | 'signIn' | 'threads'>,
  conv: string,
  seq: number,
): Promise<string | undefined> {
  const reply = await signIn.ask('POST', '/app/im/revoke', { body: { conv, seq } })
  if (!reply) return undefined
  const caughtUp = threads.catchUp(conv)
  if (!reply.ok) {
    await caughtUp
    const isLostAnswer = threads.of(conv).find(seq)?.type === 'revoked'
    if (!isLostAnswer) {
      notice.showImNotice(reply.error)
      return reply.error
    }
  }
  void chats.refreshConversations()
  return undefined
}
