import { errorMessage, isHostReplyError, isLinkDownError, isUnknownMethodError } from '#relay/errors.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { validateImageRef } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage } from '../model.ts'
import { MayNotLeave } from './enclosures/MayNotLeave.ts'

type DeliveryBinding = Pick<ConversationBinding, 'hostCommand' | 'ctl' | 'host' | 'id' | 'worldParams'>

interface DeliveryOptions {
  /** Whether the conversation that asked is still there. */
  stillCurrent?: () => boolean
  /** It mustn't begin anything by itself, or only a turn can take it; asked once more after all waits. */
  needsTurn?: () => boolean
  /** Whether nothing runs there that an old computer could put it into. */
  isResting?: () => Promise<boolean>
  /** Gives the message as it leaves, once what it carries has gone ahead. */
  prepare?: (entry: PendingUserMessage) => Promise<PendingUserMessage>
  /** Runs as it leaves. */
  leaves?: (entry: PendingUserMessage) => void
}

/**
 * "not now": the computer can't be reached. "needs a turn": it doesn't get the message in this way. "may not leave":
 * neither, for the user said no.
 */
type NotDelivered = 'not now' | 'needs a turn' | 'may not leave'

/** Brings a message to the session, whether or not a turn runs there. The answer tells how it stands now. */
export async function deliverPendingMessage(
  binding: DeliveryBinding,
  entry: PendingUserMessage,
  {
    stillCurrent = () => true,
    needsTurn = () => false,
    isResting = async () => false,
    prepare,
    leaves,
  }: DeliveryOptions = {},
): Promise<PendingUserMessage | NotDelivered> {
  if (entry.legacy || entry.state === 'rejected') return entry
  if (!stillCurrent()) return 'not now'
  if (needsTurn()) return 'needs a turn'
  let ready = entry
  try {
    ready = (await prepare?.(entry)) ?? entry
  } catch (error) {
    if (error instanceof MayNotLeave) return 'may not leave'
    return isLinkDownError(error) ? 'not now' : { ...entry, state: 'rejected', reason: errorMessage(error) }
  }
  if (!stillCurrent()) return 'not now'
  if (needsTurn()) return 'needs a turn'
  if (!areImagesSound(ready)) return { ...ready, state: 'rejected' }
  leaves?.(ready)
  return deliver(binding, ready, isResting)
}

const areImagesSound = ({ images = [], imageRefs = [] }: PendingUserMessage) =>
  imageRefs.every((ref) => validateImageRef(ref)) &&
  (images.length === 0 || imageRefs.length === 0 || images.length === imageRefs.length)

async function deliver(
  binding: DeliveryBinding,
  entry: PendingUserMessage,
  isResting: () => Promise<boolean>,
): Promise<PendingUserMessage | NotDelivered> {
  const { ctl, host, id: sessionId, worldParams } = binding
  const { id, text, images = [], imageRefs = [], audio } = entry
  const inputSource = audio ? 'audio' : entry.inputSource
  const sentImages = imageRefs.length > 0 ? undefined : images
  const message = [sessionId, text, id, worldParams.world, host, sentImages, imageRefs, inputSource] as const
  try {
    const { state, offered } = await ctl.deliverUserMessage(...message)
    // From now on the computer knows it by its id.
    return { ...entry, runId: undefined, state: state === 'inserted' || offered ? 'sent' : 'queued' }
  } catch (error) {
    if (isUnknownMethodError(error)) {
      const hasImages = images.length > 0 || imageRefs.length > 0
      const inserted: PendingUserMessage = hasImages
        ? { ...entry, state: 'rejected' }
        : await insertInOldWay(binding, entry, inputSource)
      return inserted.state === 'rejected' && (await isResting()) ? 'needs a turn' : inserted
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
