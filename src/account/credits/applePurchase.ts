import { systemClock } from '#platform/clock.ts'
import { type StoreKitPlugin, storeKitPlugin } from '#platform/plugins/storeKit.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { creditScopeKey, publishCredits } from './creditGrants.ts'

type PurchaseController = Pick<
  MultiNodeController,
  'account' | 'balance' | 'fetchHosted' | 'httpAuth' | 'username'
>

const verifyTimeoutMs = 30_000

/**
 * Has the relay check an App Store purchase and credit it. The answer is "credited", "failed" or the relay's own
 * text; it fails only when the relay can't be reached.
 */
export async function verifyApplePurchase(
  ctl: PurchaseController,
  jws: string,
  transactionId?: string,
  store: Pick<StoreKitPlugin, 'finish'> | undefined = storeKitPlugin(),
): Promise<string> {
  const auth = ctl.httpAuth()
  if (!auth) return 'failed'
  const account = accountKeyOf(ctl)
  const base = auth.base.replace(/\/+$/, '')
  const sameAccount = () => accountKeyOf(ctl) === account
  const { ok, text } = await timedRequest(systemClock, verifyTimeoutMs, async (signal) => {
    const reply = await fetch(`${base}/api/iap/apple/verify`, {
      method: 'POST',
      headers: { authorization: `Bearer ${auth.token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ jws }),
      signal,
    })
    return { ok: reply.ok, text: await reply.text() }
  })
  const json = parseJson(text)
  const { credited, error, duplicate, credits } = isRecord(json) ? json : {}
  if (!ok || credited !== true) return typeof error === 'string' && error ? error : 'failed'

  if (transactionId) await store?.finish({ transactionId }).catch(() => {})
  if (!sameAccount() || ctl.httpAuth()?.token !== auth.token) return 'credited'
  const refresh = async () => {
    await ctl.fetchHosted()
    return sameAccount() ? ctl.balance : undefined
  }
  if (transactionId && duplicate !== true) {
    publishCredits(creditScopeKey(base, account), `apple:${transactionId}`, credits, refresh)
  } else refresh().catch(() => {})
  return 'credited'
}
