import { isLinkDownError, isUnknownMethodError } from '#relay/errors.ts'
import { validateImageRef } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage } from '../model.ts'

type DeliveryBinding = Pick<ConversationBinding, 'command' | 'ctl' | 'host' | 'id' | 'worldParams'>

export interface DeliveryOptions {
  /** It was sent before, so the computer may have it. */
  isRetry?: boolean
  /** Whether the conversation that asked is still there. */
  isWanted?: () => boolean
}

/**
 * Brings a message to the session, whether or not a turn runs there. The answer tells how it stands now: nothing
 * when the computer had it before, "unanswerable" when it is too old to say whether it had, and "cut off" when the
 * link went away.
 */
export async function deliverPendingMessage(
  binding: DeliveryBinding,
  entry: PendingUserMessage,
  { isRetry = false, isWanted = () => true }: DeliveryOptions = {},
): Promise<PendingUserMessage | 'unanswerable' | 'cut off' | undefined> {
  if (entry.legacy && entry.state === 'unknown') return 'unanswerable'
  if (entry.legacy || entry.state === 'rejected') return entry
  const { ctl, host, id: sessionId } = binding
  const { world } = binding.worldParams
  const { id, text, images = [], imageRefs = [], audio } = entry
  const inputSource = audio ? 'audio' : entry.inputSource
  try {
    const status = isRetry ? await ctl.deliveryStatus(sessionId, id, world, host) : 'unknown'
    if (status === 'inserted') return undefined
    const areRefsSound =
      imageRefs.every((ref) => validateImageRef(ref)) &&
      (images.length === 0 || imageRefs.length === 0 || images.length === imageRefs.length)
    if (!isWanted() || !areRefsSound) return entry
    const sentImages = imageRefs.length > 0 ? undefined : images
    const { state, offered } = await ctl.deliverUserMessage(
      sessionId,
      text,
      id,
      world,
      host,
      sentImages,
      imageRefs,
      inputSource,
    )
    return { ...entry, state: state === 'inserted' || offered ? 'sent' : 'queued' }
  } catch (error) {
    if (isLinkDownError(error)) return 'cut off'
    if (!isUnknownMethodError(error)) return entry
    if (isRetry) return 'unanswerable'
    const hasImages = images.length > 0 || imageRefs.length > 0
    return hasImages ? { ...entry, state: 'rejected' } : insertInOldWay(binding, entry, inputSource)
  }
}

/** Older computers take plain text only, and nobody can ask them later what became of it. */
async function insertInOldWay(
  { command, id: sessionId, worldParams }: DeliveryBinding,
  entry: PendingUserMessage,
  inputSource: string | undefined,
): Promise<PendingUserMessage> {
  const { id, text } = entry
  const request = { sessionId, text, id, ...worldParams, ...(inputSource && { inputSource }) }
  const inserted: PendingUserMessage = { ...entry, legacy: true }
  try {
    const reply = await command('agent.insert', request)
    return { ...inserted, state: isRecord(reply) && reply.inserted === true ? 'sent' : 'rejected' }
  } catch (error) {
    return { ...inserted, state: isUnknownMethodError(error) ? 'rejected' : 'unknown' }
  }
}
