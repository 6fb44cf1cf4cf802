import { isRecipient } from '#shared/pendingRoutes.ts'
import { oaRequest } from './requests.ts'
import { type AccountController, sameSignIn } from './signIn.ts'

/** Whether a notification was addressed to the account that is signed in; false when that can't be told. */
export async function isCurrentRecipient(ctl: AccountController, recipient: unknown) {
  if (!isRecipient(recipient) || !ctl.httpAuth()?.token) return false
  const isSame = sameSignIn(ctl)
  const { ok: me } = await oaRequest<{ id?: unknown }>(ctl, 'GET', '/account/me')
  return me?.id === recipient && isSame()
}
