import type { Answer } from '#relay/http/askRelay.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { askTwice } from '../askTwice.ts'
import type { Messaging } from '../Messaging.ts'

/** Deletes a message for this account alone; `silent` leaves telling why it failed to the caller. */
export async function hideMessage(
  { notice, sending, signIn, threads }: Messaging,
  conv: string,
  message: Pick<ImMessage, 'id' | 'local' | 'seq'>,
  { silent = false } = {},
): Promise<Answer | undefined> {
  if (message.local) {
    await sending.discardLocalMessage(conv, message)
    return { ok: {} }
  }
  const reply = await askTwice(signIn, '/app/im/hide', { conv, seq: message.seq })
  if (reply?.ok) threads.of(conv).remove(message.seq)
  else if (reply?.error && !silent) notice.showImNotice(reply.error)
  return reply
}
