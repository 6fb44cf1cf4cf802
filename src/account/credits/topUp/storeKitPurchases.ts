import { type StoreKitPlugin, type StoreTransaction, storeKitPlugin } from '#platform/plugins/storeKit.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { ApplePurchaseNotes } from '../ApplePurchaseNotes.ts'
import { verifyApplePurchase } from '../applePurchase.ts'
import type { CreditsController } from '../creditGrants.ts'

/** Whether the relay has credited it; one that couldn't be checked stays in the store's queue. */
const isCredited = (
  ctl: CreditsController,
  { jws, transactionId }: StoreTransaction,
  store: Pick<StoreKitPlugin, 'finish'> | undefined,
  notes?: ApplePurchaseNotes,
) =>
  verifyApplePurchase(ctl, jws, transactionId, store, notes).then(
    (result) => result === 'credited',
    () => false,
  )

/** Has everything credited that was paid for and never arrived; tells how many purchases that were. */
export async function recoverUnfinishedPurchases(
  ctl: CreditsController,
  store: Pick<StoreKitPlugin, 'finish' | 'unfinished'> | undefined = storeKitPlugin(),
  notes?: ApplePurchaseNotes,
) {
  const { transactions } = (await store?.unfinished().catch(() => undefined)) ?? { transactions: [] }
  let credited = 0
  for (const transaction of transactions) if (await isCredited(ctl, transaction, store, notes)) credited++
  return credited
}

let isListening = false

/**
 * On an iPhone: credits purchases that complete while no page waits for them, and those left from before as soon as
 * the relay can be reached.
 */
export function startStoreKitListener(
  ctl: CreditsController & Pick<MultiNodeController, 'onLinkRestored'>,
  store = storeKitPlugin(),
) {
  if (!store || isListening) return
  isListening = true
  store
    .addListener('transactionUpdated', (transaction) => void isCredited(ctl, transaction, store))
    .catch(() => {
      isListening = false
    })
  const { refresh } = new Reload(() => recoverUnfinishedPurchases(ctl, store))
  ctl.onLinkRestored(() => void refresh())
  void refresh()
}
