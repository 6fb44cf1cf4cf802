import { knownAccount } from '#account/knownAccount.ts'
import { keyValue } from '#platform/keyValue.ts'
import type { ChatController } from '../ConversationBinding.ts'
import { unfinishedConversations } from './unfinished.ts'

/** Goes on with the conversations that an earlier run of the app has left unfinished, whether anybody opens them or not. */
export async function resumeConversations(ctl: ChatController) {
  if (unfinishedConversations(keyValue, knownAccount(ctl)).length === 0) return
  const fetched = await import('./LeftConversations.ts').catch(() => undefined)
  fetched?.leftConversationsFor(ctl).look()
}
