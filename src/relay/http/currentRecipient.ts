import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { isRecipient } from '#shared/pendingRoutes.ts'
import { type LateController, signedInTo } from './SignedIn.ts'

/** What was asked over a line that has died gets no answer, though a new one may be there. */
const timeoutMs = 5000
const againMs = 1000
/** Later on the place would open over whatever the user does by then. */
const patienceMs = 15_000

/**
 * Whether a notification was addressed to the account that is signed in. Somebody may tap it before the network is
 * there or while an old sign-in is renewed, so the relay is asked again for a while; false when that can't be told.
 */
export async function isCurrentRecipient(
  ctl: LateController,
  recipient: unknown,
  clock: Clock = systemClock,
) {
  if (!isRecipient(recipient) || !ctl.httpAuth()?.token) return false
  const { ask } = signedInTo(ctl)
  const end = clock.now() + patienceMs
  for (;;) {
    const me = await ask('GET', '/account/me', { as: 'oa', timeoutMs })
    const isKnownLater = me && (isUncertain(me) || me.status === 401)
    if (!isKnownLater || clock.now() >= end) return me?.ok?.id === recipient
    await sleep(againMs, clock)
  }
}
