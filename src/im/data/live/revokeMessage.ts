/*
 * Asks the relay to withdraw a message and brings thread and chat list up to date. If the answer
 * is an error, the thread decides whether the withdrawal failed.
 */
import { inTime } from '#platform/clock.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import type { Messaging } from '../Messaging.ts'

type RevokeParts = Pick<Messaging, 'chats' | 'notice' | 'signIn' | 'surroundings' | 'threads'>

/** Withdraws a message for everybody. The answer is why that failed. */
export async function revokeMessage(
  { chats, notice, signIn, surroundings, threads }: RevokeParts,
  conv: string,
  seq: number,
): Promise<string | undefined> {
  const reply = await signIn.ask('POST', '/app/im/revoke', { body: { conv, seq } })
  if (!reply) return undefined
  if (reply.ok) threads.of(conv).withdraw(seq)
  const caughtUp = threads.catchUp(conv)
  if (!reply.ok) {
    await inTime(surroundings.clock, outcomeWithinMs, Promise.resolve(caughtUp), undefined)
    // The catch-up was given at most outcomeWithinMs; a row that is revoked by now means that only
    // the answer failed.
    const isLostAnswer = threads.of(conv).find(seq)?.type === 'revoked'
    if (!isLostAnswer) {
      notice.showImNotice(reply.error)
      return reply.error
    }
  }
  void chats.refreshConversations()
  return undefined
}
