import { tr } from '#i18n/locale.ts'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import { isSameRelay } from '#relay/http/relayService.ts'
import type { ImSendResult } from '#relay/socket/ImSends.ts'
import { parseFileBody } from '#shared/im/fileBodies.ts'
import { type ImMessage, readMessages } from '#shared/im/messages.ts'
import { type PrivateDelivery, type PrivateSendBody, validatePrivateSendReply } from '#shared/im/sending.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { Surroundings } from '../surroundings.ts'
import { type HttpSendResult, readAck } from './Courier.ts'
import type { QueuedArgs } from './queuedMessages.ts'

/** The relay that the app uses now, in the form in which messages remember theirs. */
export function relayBaseOf({ ctl }: Pick<MessagingSignIn, 'ctl'>) {
  const base = ctl.httpAuth()?.base
  return base && normalizeRelayUrl(base)
}

/** The relay that the app uses now, or until that is known the one of the stored sign-in. */
export function signedInBaseOf(
  signIn: Pick<MessagingSignIn, 'ctl'>,
  { storedRelay }: Pick<Surroundings, 'storedRelay'>,
) {
  const stored = storedRelay()
  return relayBaseOf(signIn) ?? (stored && normalizeRelayUrl(stored))
}

/** Both ways from the queue to the relay. */
export const roadsOf = (signIn: MessagingSignIn) => ({
  wsSend: (args: QueuedArgs): Promise<ImSendResult> =>
    signIn.ctl.imSend({ ...args }).catch(() => ({ kind: 'undelivered', wsOpen: false })),

  async httpSend(
    { privateDelivery, privateRows: _, ...args }: QueuedArgs,
    signal: AbortSignal,
  ): Promise<HttpSendResult> {
    if (privateDelivery) return sendPrivately(signIn, privateDelivery, signal)
    const reply = await signIn.ask('POST', '/app/im/send', { body: args, signal })
    return reply?.ok ? { ack: readAck(reply.ok) } : refusalOf(reply)
  },
})

const refusalOf = (reply: { error?: string; status?: number } | undefined, otherwise = tr('发送失败')) => ({
  error: reply?.error || otherwise,
  ...(reply?.status !== undefined && { status: reply.status }),
})

/** The relay knows a message by its id: one that it had before keeps the files that came with it then. */
function withStoredFiles(body: PrivateSendBody, messages: readonly ImMessage[]): PrivateSendBody {
  const files = messages.flatMap(({ body, type }) => (type === 'file' && parseFileBody(body)?.fileId) || [])
  return files.length === body.files?.length ? { ...body, files } : body
}

async function sendPrivately(
  signIn: MessagingSignIn,
  delivery: PrivateDelivery,
  signal: AbortSignal,
): Promise<HttpSendResult> {
  const { account, base, body, conv, path } = delivery
  const current = relayBaseOf(signIn)
  if (account !== signIn.me || (current && !isSameRelay(base, current)))
    return { error: tr('登录账号或服务节点已切换，消息未发送'), status: 409 }
  const reply = await signIn.ask('POST', path, { body, signal })
  const stored = reply?.ok?.messages
  const messages = readMessages(Array.isArray(stored) ? stored : [])
  const [first] = messages
  const unsure = tr('发送结果未确认，请重试')
  if (!reply?.ok || !first) return refusalOf(reply, unsure)
  if (conv && !validatePrivateSendReply(withStoredFiles(body, messages), conv, reply.ok))
    return { error: unsure, status: 409 }
  return { ack: { conv: conv ?? String(reply.ok.conv), seq: first.seq, at: first.at, messages } }
}
