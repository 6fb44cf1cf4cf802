/*
 * Builds what editing a sent message needs out of a conversation's coordinator: its edits, its
 * transcript subscription, and a count taken afresh from the transcript snapshot at each call.
 */
import type { Editing } from '#agent/render/contexts.ts'
import { isBackgroundTaskTurn, isCarriedMessage, isSyntheticUserTurn } from '#shared/transcript/userTurns.ts'
import type { ConversationCoordinator } from './ConversationCoordinator.ts'

/** What its messages need to be written anew. */
export const editingIn = ({ edits, transcript }: ConversationCoordinator): Editing => ({
  edits,
  countAfter: (messageId) => {
    const { messages } = transcript.snapshot()
    const place = messages.findIndex(({ id }) => id === messageId)
    const isTyped = (message: (typeof messages)[number]) =>
      message.role === 'user' &&
      !isCarriedMessage(message) &&
      !isSyntheticUserTurn(message) &&
      !isBackgroundTaskTurn(message)
    // An unknown id counts 0, and the message itself is left out: with typed a, an answer, then
    // typed c and d, countAfter('a') is 2.
    return place < 0 ? 0 : messages.slice(place + 1).filter(isTyped).length
  },
  onMessages: transcript.subscribe,
})
