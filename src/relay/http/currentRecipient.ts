import { isRecipient } from '#shared/pendingRoutes.ts'
import type { HttpAuth } from '../link.ts'
import { oaRequest } from './requests.ts'

interface SignedIn {
  httpAuth(): HttpAuth | null
}

/** Whether a notification was addressed to the account that is signed in; false when that can't be told. */
export async function isCurrentRecipient(ctl: SignedIn, recipient: unknown) {
  const asked = ctl.httpAuth()
  if (!isRecipient(recipient) || !asked?.token) return false
  const { ok: me } = await oaRequest<{ id?: unknown }>(ctl, 'GET', '/account/me')
  const now = ctl.httpAuth()
  return me?.id === recipient && now?.base === asked.base && now.token === asked.token
}
