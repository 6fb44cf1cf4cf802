/*
 * Fetches one block of a message from the computer by message id and index and reads it into a
 * message part, or throws one fixed text.
 */
import { isRecord } from '#shared/records.ts'
import { readPart } from '#shared/transcript/readMessage.ts'
import type { SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'

const nothingSent = '电脑没有返回这一块的内容'

/** Where cards get what the computer left out of the transcript until somebody looks. */
export const leanBlockSource = (binding: ConversationBinding, takesDeltas: () => Promise<boolean>) => ({
  key: binding.cacheKey,

  async fetch(messageId: string, index: number): Promise<SessionMessagePart> {
    // The order of the conditions matters: takesDeltas is awaited only for a cloud host in the
    // workspace world. When it answers no there, the error comes before any request is made.
    const isWhole = binding.isCloudHost && binding.world === 'workspace' && !(await takesDeltas())
    if (isWhole) throw new Error(nothingSent)
    const request = { id: binding.id, messageId, index, ...binding.worldParams }
    const reply = await binding.hostCommand('sessions.block', request)
    // A reply that isn't a record ends in the same error as a block without a type in words, so
    // readPart gets neither.
    const block = isRecord(reply) ? reply.block : undefined
    if (!isRecord(block) || typeof block.type !== 'string') throw new Error(nothingSent)
    return readPart(block)
  },
})
