import { accountIdKey } from '#account/knownAccount.ts'
import { type StoredSession, storedSession } from '#account/storedSession.ts'
import { knowledgeHostKey } from '#hosts/knowledge/knowledgeHosts.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { sameAccount } from '#shared/account/names.ts'
import { parseJson } from '#shared/json.ts'
import { defaultAssistantKey } from '../tabs/assistants.ts'
import type { FormerAccount } from './SignOutNotes.ts'

/** Forgets the remembered sign-in of an account and the small entries that are named after it. */
export function forgetTraces(
  { account, username }: FormerAccount,
  store: KeyValueStore = keyValue,
  stored: StoredSession = storedSession,
) {
  // Somebody else may have signed in since.
  if (!stored.remember && (!stored.user || sameAccount(stored.user, username))) stored.forgetEverything()
  const isNamedAfterIt = (key: string) => {
    const own = [accountIdKey(username), knowledgeHostKey(username), `tovra.aiConsent:${username}`]
    if (own.includes(key)) return true
    const parts = parseJson(key.slice(key.indexOf('[')))
    return (
      Array.isArray(parts) && parts.slice(0, 2).some((part) => part && [account, username].includes(part))
    )
  }
  for (const key of store.keys().filter(isNamedAfterIt)) store.remove(key)
}

/** Which assistant opens first. */
export const forgetDefaultAssistant = () => keyValue.remove(defaultAssistantKey)
