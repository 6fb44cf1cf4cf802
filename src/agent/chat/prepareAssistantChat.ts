/*
 * Fills the transcript cache from the stored copy of a conversation before it is opened, then
 * prepares the replies that its first screen will need. It does nothing if the cache already has
 * an entry or no copy is stored.
 */
import { prepareReply } from '#markdown/prepareReply.ts'
import { keyValue } from '#platform/keyValue.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import { mirrorScope, SessionMirror } from '../mirror/SessionMirror.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import { type ChatController, ConversationBinding } from './ConversationBinding.ts'
import { firstScreenCount } from './rows/firstScreen.ts'
import { transcriptPageSize } from './transcript/TranscriptStore.ts'

/** Reads the phone's copy of the conversation with a computer's assistant, so that a tap shows it at once. */
export async function prepareAssistantChat(ctl: ChatController, host: string) {
  const place = { id: mainWorkspaceSessionId, world: 'workspace', host } as const
  // The binding is built for its derived values: the same cacheKey must be used for the check and
  // the write.
  const { account, hostScope, world, id, cacheKey } = new ConversationBinding(ctl, place, keyValue)
  const isDrawn = () => transcriptWindowCache.get(cacheKey) !== undefined
  if (isDrawn()) return
  const record = await SessionMirror.forScope(mirrorScope(account, hostScope, world)).readSession(id)
  // Asked again because the cache may have been filled during the read; without this the stored
  // copy would overwrite that entry.
  if (!record || isDrawn()) return
  const { messages = [], msgOffset = 0, userTurnsBefore = 0 } = record
  const window = { messages, msgOffset, userTurnsBefore }
  transcriptWindowCache.set(cacheKey, { record, window, shownCount: transcriptPageSize, archiveTotal: 0 })
  for (const message of messages.slice(-firstScreenCount(messages))) {
    if (message.role === 'assistant') prepareReply(visibleText(message))
  }
}
