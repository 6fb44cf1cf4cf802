import { systemClock } from '#platform/clock.ts'
import { type StoreKitPlugin, storeKitPlugin } from '#platform/plugins/storeKit.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { announceCredits, type CreditsController, relayBaseOf } from './creditGrants.ts'

const verifyTimeoutMs = 30_000

/**
 * Has the relay check an App Store purchase and credit it. The answer is "credited", "failed" or the relay's own
 * text; it fails only when the relay can't be reached.
 */
export async function verifyApplePurchase(
  ctl: CreditsController,
  jws: string,
  transactionId?: string,
  store: Pick<StoreKitPlugin, 'finish'> | undefined = storeKitPlugin(),
): Promise<string> {
  const auth = ctl.httpAuth()
  if (!auth) return 'failed'
  const isSame = sameSignIn(ctl)
  const { status, text } = await timedRequest(systemClock, verifyTimeoutMs, async (signal) => {
    const reply = await fetch(`${relayBaseOf(ctl)}/api/iap/apple/verify`, {
      method: 'POST',
      headers: { authorization: `Bearer ${auth.token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ jws }),
      signal,
    })
    return { status: reply.status, text: await reply.text() }
  })
  const json = parseJson(text)
  const { credited, error, duplicate, credits } = isRecord(json) ? json : {}
  // Trouble behind the relay says nothing about the purchase, which is paid for.
  if (status >= 500) return 'failed'
  if (status >= 300 || credited !== true) return filledText(error) ?? 'failed'

  if (transactionId) await store?.finish({ transactionId }).catch(() => {})
  if (!isSame()) return 'credited'
  if (transactionId && duplicate !== true) announceCredits(ctl, `apple:${transactionId}`, credits)
  else ctl.fetchHosted().catch(() => {})
  return 'credited'
}
