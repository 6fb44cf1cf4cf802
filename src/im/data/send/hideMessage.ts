import type { ImMessage } from '#shared/im/messages.ts'
import { askTwice } from '../askTwice.ts'
import type { Messaging } from '../Messaging.ts'

/** Deletes a message for this account alone. The answer is why it failed; `silent` leaves telling it to the caller. */
export async function hideMessage(
  { notice, sending, signIn, threads }: Messaging,
  conv: string,
  message: Pick<ImMessage, 'id' | 'local' | 'seq'>,
  { silent = false } = {},
): Promise<string | undefined> {
  if (message.local) {
    await sending.discardLocalMessage(conv, message)
    return undefined
  }
  const reply = await askTwice(signIn, '/app/im/hide', { conv, seq: message.seq })
  if (reply?.ok) threads.of(conv).remove(message.seq)
  else if (reply?.error && !silent) notice.showImNotice(reply.error)
  return reply?.error
}
