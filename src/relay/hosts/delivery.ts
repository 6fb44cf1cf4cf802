/*
 * Sends one user message to a session through the link, and asks later where it stands. The gate
 * is passed before a message is checked or sent, while asking for the status needs no gate. Both
 * functions accept a reply only if it repeats the id that was sent, so an answer about another
 * message ends in an error instead of a state.
 */
import { isRecord } from '#shared/records.ts'
import type { HostMethodLink } from '../link.ts'

type DeliveryState = 'inserted' | 'queued'

export interface Delivery {
  /** The host took the message into the session at once, or put it into the session's queue. */
  state: DeliveryState
  id: string
  offered: boolean
}

const deliveryStates: readonly unknown[] = ['inserted', 'queued'] satisfies DeliveryState[]

const filled = <T>(rows?: readonly T[]) => (rows?.length ? rows : undefined)

/** Hands one message of the user to a session of the host. */
export async function deliverUserMessage(
  link: HostMethodLink,
  sessionId: string,
  text: string,
  id: string,
  world?: string,
  host?: string,
  images?: readonly unknown[],
  imageRefs?: readonly unknown[],
  inputSource?: string,
): Promise<Delivery> {
  await link.aiGate('deliver')
  // Empty lists become undefined first, so `[]` beside `['r']` counts as references alone and
  // passes the check for mixing.
  const pictures = { images: filled(images), imageRefs: filled(imageRefs) }
  if (pictures.images && pictures.imageRefs) throw new Error('图片附件与引用不能混用')
  const withImages = pictures.images || pictures.imageRefs
  const reply = await link.command(
    withImages ? 'agent.deliverUserMessageWithImages' : 'agent.deliverUserMessage',
    { sessionId, text, id, world: world || undefined, ...pictures, inputSource: inputSource || undefined },
    undefined,
    host,
  )
  // 'unknown' is a valid answer in `deliveryStatus` but fails here, because a new message must be
  // confirmed as inserted or queued.
  if (!isRecord(reply) || reply.id !== id || !deliveryStates.includes(reply.state)) {
    throw new Error('电脑没有确认消息投递结果')
  }
  return { state: reply.state as DeliveryState, id, offered: reply.offered === true }
}

/** Where an earlier delivery stands. */
export async function deliveryStatus(
  link: HostMethodLink,
  sessionId: string,
  id: string,
  world?: string,
  host?: string,
): Promise<DeliveryState | 'unknown'> {
  const params = { sessionId, id, world: world || undefined }
  const reply = await link.command('agent.deliveryStatus', params, undefined, host)
  const state = isRecord(reply) && reply.id === id ? String(reply.state) : undefined
  if (state === 'inserted' || state === 'queued' || state === 'unknown') return state
  throw new Error('电脑没有确认消息状态')
}
