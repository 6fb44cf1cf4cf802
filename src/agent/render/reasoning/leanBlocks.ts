import type { LeanStub, SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'

/** Where the computer keeps a part that it left out. */
export interface LeanBlockRef extends LeanStub {
  messageId: string
  /** Place among the parts of the message. */
  index: number
  /** A changed message has another one, so that no old part is shown for it. */
  wireHash?: string
}

export function leanBlockRef(
  { id, wireHash }: Pick<SessionMessage, 'id' | 'wireHash'>,
  part: SessionMessagePart,
  index: number,
): LeanBlockRef | undefined {
  const lean = 'lean' in part ? part.lean : undefined
  if (!lean || typeof lean.bytes !== 'number' || !id || index < 0) return undefined
  const { bytes, diffBytes } = lean
  return {
    messageId: id,
    index,
    bytes,
    ...(diffBytes !== undefined && { diffBytes }),
    ...(wireHash && { wireHash }),
  }
}

export const leanBlockCacheMax = 200

/** Parts that were fetched, of all conversations, the oldest first. */
export const leanBlockCache = new Map<string, SessionMessagePart>()

export const leanCacheKey = (transcriptKey: string, { messageId, index, wireHash = '' }: LeanBlockRef) =>
  [transcriptKey, messageId, index, wireHash].join('|')

export function rememberLeanBlock(key: string, full: SessionMessagePart) {
  leanBlockCache.delete(key)
  leanBlockCache.set(key, full)
  for (const oldest of leanBlockCache.keys()) {
    if (leanBlockCache.size <= leanBlockCacheMax) break
    leanBlockCache.delete(oldest)
  }
}
