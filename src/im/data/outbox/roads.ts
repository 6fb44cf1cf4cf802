import { tr } from '#i18n/locale.ts'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import type { ImSendResult } from '#relay/socket/ImSends.ts'
import { readMessages } from '#shared/im/messages.ts'
import { type PrivateDelivery, validatePrivateSendReply } from '#shared/im/sending.ts'
import type { SignIn } from '../SignIn.ts'
import { type HttpSendResult, readAck } from './Courier.ts'
import type { QueuedArgs } from './queuedMessages.ts'

/** The relay that the app uses now, in the form in which messages remember theirs. */
export function relayBaseOf({ ctl }: Pick<SignIn, 'ctl'>) {
  const base = ctl.httpAuth()?.base
  return base && normalizeRelayUrl(base)
}

/** Both ways from the queue to the relay. */
export const roadsOf = (signIn: SignIn) => ({
  wsSend: (args: QueuedArgs): Promise<ImSendResult> =>
    signIn.ctl.imSend({ ...args }).catch(() => ({ kind: 'undelivered', wsOpen: false })),

  async httpSend({ privateDelivery, privateRows: _, ...args }: QueuedArgs): Promise<HttpSendResult> {
    if (privateDelivery) return sendPrivately(signIn, privateDelivery)
    const reply = await signIn.ask('POST', '/app/im/send', args)
    return reply?.ok ? { ack: readAck(reply.ok) } : refusalOf(reply)
  },
})

const refusalOf = (reply: { error?: string; status?: number } | undefined, otherwise = tr('发送失败')) => ({
  error: reply?.error || otherwise,
  ...(reply?.status !== undefined && { status: reply.status }),
})

async function sendPrivately(signIn: SignIn, delivery: PrivateDelivery): Promise<HttpSendResult> {
  const { account, base, body, conv, path } = delivery
  if (account !== signIn.me || normalizeRelayUrl(base) !== relayBaseOf(signIn))
    return { error: tr('登录账号或服务节点已切换，消息未发送'), status: 409 }
  const reply = await signIn.ask('POST', path, body)
  const stored = reply?.ok?.messages
  const messages = readMessages(Array.isArray(stored) ? stored : [])
  const [first] = messages
  const unsure = tr('发送结果未确认，请重试')
  if (!reply?.ok || !first) return refusalOf(reply, unsure)
  if (conv && !validatePrivateSendReply(body, conv, reply.ok)) return { error: unsure, status: 409 }
  return { ack: { conv: conv ?? String(reply.ok.conv), seq: first.seq, at: first.at, messages } }
}
