import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { type ChatController, ConversationBinding } from '../chat/ConversationBinding.ts'
import { emptyWindow, transcriptPageSize } from '../chat/transcript/TranscriptStore.ts'
import { mirrorScope, SessionMirror } from '../mirror/SessionMirror.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import { clearSessionNotices } from '../sessions/list/clearSessionNotices.ts'

/**
 * Lets the main conversation with a computer's assistant start anew; the computer sets the old one aside. `reopen` shows
 * it empty at once. When the computer doesn't do it, the old messages belong into what is open by then.
 */
export async function emptyMainConversation(ctl: ChatController, host: string, reopen: () => void) {
  const place = { id: mainWorkspaceSessionId, world: 'workspace', host } as const
  const conversation = new ConversationBinding(ctl, place, keyValue)
  const { id, world } = place
  const { cacheKey, reach } = conversation
  if (reach !== 'there') throw new Error(reach === 'away' ? '该电脑已离线' : '连接已断开')
  transcriptWindowCache.set(cacheKey, {
    record: { id },
    window: emptyWindow,
    shownCount: transcriptPageSize,
    archiveTotal: 0,
  })
  reopen()
  try {
    await conversation.hostCommand('sessions.delete', { world, id })
  } catch (error) {
    transcriptWindowCache.delete(cacheKey)
    throw error
  }
  const { command } = conversation.computer
  clearSessionNotices(id, { clock: systemClock, command, ctl, device: host })
  const mirror = SessionMirror.forScope(mirrorScope(conversation.account, conversation.hostScope, world))
  for (const emptied of [mirror.deleteSession(id), mirror.clearLive(id)]) emptied.catch(() => {})
}
