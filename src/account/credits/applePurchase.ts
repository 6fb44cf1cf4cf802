import { systemClock } from '#platform/clock.ts'
import { type StoreKitPlugin, storeKitPlugin } from '#platform/plugins/storeKit.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { isPassing } from '#shared/isUncertain.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { ApplePurchaseNotes } from './ApplePurchaseNotes.ts'
import { announceCredits, type CreditsController, relayBaseOf } from './creditGrants.ts'

const verifyTimeoutMs = 30_000

/**
 * Has the relay check an App Store purchase and credit it. The answer is "credited", "failed" or the relay's own
 * text; it fails only when the relay can't be reached. What another account has paid for waits for that account.
 */
export async function verifyApplePurchase(
  ctl: CreditsController,
  jws: string,
  transactionId?: string,
  store: Pick<StoreKitPlugin, 'finish'> | undefined = storeKitPlugin(),
  notes = new ApplePurchaseNotes(),
): Promise<string> {
  const auth = ctl.httpAuth()
  if (!auth) return 'failed'
  const account = accountKeyOf(ctl)
  const note = notes.find(account, jws, transactionId)
  if (note && note.account !== account) return 'failed'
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
  // Trouble at the relay or with the sign-in says nothing about the purchase, which is paid for.
  if (isPassing({ status })) return 'failed'
  if (status >= 300 || credited !== true) return filledText(error) ?? 'failed'

  if (transactionId) await store?.finish({ transactionId }).catch(() => {})
  if (note) notes.remove(note)
  if (!isSame()) return 'credited'
  if (transactionId && duplicate !== true) announceCredits(ctl, `apple:${transactionId}`, credits)
  else ctl.fetchHosted().catch(() => {})
  return 'credited'
}
