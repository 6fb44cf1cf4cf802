import { keyValue } from '#platform/keyValue.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { type ChatController, ConversationBinding } from '../chat/ConversationBinding.ts'
import { mirrorScope, SessionMirror } from '../mirror/SessionMirror.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'

/** Lets the main conversation with a computer's assistant start anew; the computer sets the old one aside. */
export function emptyMainConversation(ctl: ChatController, host: string) {
  const place = { id: mainWorkspaceSessionId, world: 'workspace', host } as const
  const conversation = new ConversationBinding(ctl, place, keyValue)
  transcriptWindowCache.delete(conversation.cacheKey)
  const { id, world } = place
  const mirror = SessionMirror.forScope(mirrorScope(conversation.account, conversation.hostScope, world))
  for (const emptied of [mirror.deleteSession(id), mirror.clearLive(id)]) emptied.catch(() => {})
  void conversation.command('sessions.delete', { world, id }).catch(() => {})
}
