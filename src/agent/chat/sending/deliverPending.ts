import { errorMessage, isHostReplyError, isLinkDownError, isUnknownMethodError } from '#relay/errors.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { validateImageRef } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage } from '../model.ts'
import { MayNotLeave } from './enclosures/MayNotLeave.ts'

type DeliveryBinding = Pick<ConversationBinding, 'hostCommand' | 'ctl' | 'host' | 'id' | 'worldParams'>

interface DeliveryOptions {
  /** It was sent before, so the computer may have it. */
  checkFirst?: boolean
  /** Whether the conversation may have been cleared since it was sent; nothing when it can't be asked. */
  mayBeCleared?: () => Promise<boolean | undefined>
  /** Whether the conversation that asked is still there. */
  stillCurrent?: () => boolean
  /** It mustn't begin anything by itself, or only a turn can take it; asked once more after all waits. */
  needsTurn?: () => boolean
  /** Gives the message as it leaves, once what it carries has gone ahead. */
  prepare?: (entry: PendingUserMessage) => Promise<PendingUserMessage>
  /** Runs as it leaves. */
  leaves?: (entry: PendingUserMessage) => void
}

/**
 * "unanswerable": the computer can't say what became of a message, for it is too old or the history was cleared. "not
 * now": it can't be asked. "needs a turn": it doesn't have the message, and won't get it in this way. "may not leave":
 * neither, for the user said no.
 */
type NotDelivered = 'unanswerable' | 'not now' | 'needs a turn' | 'may not leave'

/**
 * Brings a message to the session, whether or not a turn runs there. The answer tells how it stands now; nothing when
 * the computer had it before.
 */
export async function deliverPendingMessage(
  binding: DeliveryBinding,
  entry: PendingUserMessage,
  {
    checkFirst = false,
    mayBeCleared = async () => false,
    stillCurrent = () => true,
    needsTurn = () => false,
    prepare,
    leaves,
  }: DeliveryOptions = {},
): Promise<PendingUserMessage | NotDelivered | undefined> {
  if (entry.legacy && entry.state === 'unknown') return 'unanswerable'
  if (entry.legacy || entry.state === 'rejected') return entry
  const known = checkFirst ? await askAfterMessage(binding, entry.id) : 'unknown'
  if (known === 'inserted') return undefined
  if (known === 'unanswerable' || known === 'not now') return known
  // What it had and has no more was cancelled on another device, or went with the history.
  const wasThere = entry.state !== 'unknown'
  const isCleared = checkFirst && known === 'unknown' && (wasThere || (await mayBeCleared()))
  if (isCleared === undefined || !stillCurrent()) return 'not now'
  if (isCleared) return 'unanswerable'
  const withoutBringing = known === 'queued' ? ({ ...entry, state: 'queued' } as const) : 'needs a turn'
  if (needsTurn()) return withoutBringing
  let ready = entry
  try {
    ready = (await prepare?.(entry)) ?? entry
  } catch (error) {
    if (error instanceof MayNotLeave) return 'may not leave'
    return isLinkDownError(error) ? 'not now' : { ...entry, state: 'rejected', reason: errorMessage(error) }
  }
  if (!stillCurrent()) return 'not now'
  if (needsTurn()) return withoutBringing
  if (!areImagesSound(ready)) return { ...ready, state: 'rejected' }
  leaves?.(ready)
  return deliver(binding, ready, checkFirst)
}

/** Whether the computer has a message of this phone; whatever keeps it from answering may be over in a moment. */
export async function askAfterMessage(
  { ctl, host, id: sessionId, worldParams }: DeliveryBinding,
  id: string,
) {
  try {
    return await ctl.deliveryStatus(sessionId, id, worldParams.world, host)
  } catch (error) {
    return isUnknownMethodError(error) ? 'unanswerable' : 'not now'
  }
}

const areImagesSound = ({ images = [], imageRefs = [] }: PendingUserMessage) =>
  imageRefs.every((ref) => validateImageRef(ref)) &&
  (images.length === 0 || imageRefs.length === 0 || images.length === imageRefs.length)

async function deliver(
  binding: DeliveryBinding,
  entry: PendingUserMessage,
  checkFirst: boolean,
): Promise<PendingUserMessage | NotDelivered> {
  const { ctl, host, id: sessionId, worldParams } = binding
  const { id, text, images = [], imageRefs = [], audio } = entry
  const inputSource = audio ? 'audio' : entry.inputSource
  const sentImages = imageRefs.length > 0 ? undefined : images
  const message = [sessionId, text, id, worldParams.world, host, sentImages, imageRefs, inputSource] as const
  try {
    const { state, offered } = await ctl.deliverUserMessage(...message)
    return { ...entry, state: state === 'inserted' || offered ? 'sent' : 'queued' }
  } catch (error) {
    if (isUnknownMethodError(error)) {
      if (checkFirst) return 'unanswerable'
      const hasImages = images.length > 0 || imageRefs.length > 0
      return hasImages ? { ...entry, state: 'rejected' } : insertInOldWay(binding, entry, inputSource)
    }
    return isRefusal(error) ? { ...entry, state: 'rejected', reason: errorMessage(error) } : 'not now'
  }
}

/** A session that is being deleted makes room for another, which takes the message. */
const isRefusal = (error: unknown) =>
  (isHostReplyError(error) && !isSessionGoingAway(error)) || isAiConsentDeclined(error)

export const isSessionGoingAway = (error: unknown) => errorMessage(error).includes('会话正在删除')

/** Older computers take plain text only, and nobody can ask them later what became of it. */
async function insertInOldWay(
  { hostCommand, id: sessionId, worldParams }: DeliveryBinding,
  entry: PendingUserMessage,
  inputSource: string | undefined,
): Promise<PendingUserMessage> {
  const { id, text } = entry
  const request = { sessionId, text, id, ...worldParams, ...(inputSource && { inputSource }) }
  const inserted: PendingUserMessage = { ...entry, legacy: true }
  try {
    const reply = await hostCommand('agent.insert', request)
    return { ...inserted, state: isRecord(reply) && reply.inserted === true ? 'sent' : 'rejected' }
  } catch (error) {
    return { ...inserted, state: isUnknownMethodError(error) ? 'rejected' : 'unknown' }
  }
}
