import { isRecipient } from '#shared/pendingRoutes.ts'
import { type LateController, signedInTo } from './SignedIn.ts'

/** Whether a notification was addressed to the account that is signed in; false when that can't be told. */
export async function isCurrentRecipient(ctl: LateController, recipient: unknown) {
  if (!isRecipient(recipient) || !ctl.httpAuth()?.token) return false
  const me = await signedInTo(ctl).ask('GET', '/account/me', { as: 'oa' })
  return me?.ok?.id === recipient
}
