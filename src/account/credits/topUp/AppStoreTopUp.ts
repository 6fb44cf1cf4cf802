/*
 * Sells credit packages through StoreKit and has the relay turn each paid transaction into
 * credits. While somebody subscribes, it joins the relay's products with the store's prices and
 * recovers purchases left unfinished, and does so again on the user's return. A purchase goes from
 * the store to the relay's verification and ends as a note in the view. Loading, recovery and
 * buying share that one note, so `buy` is careful about which one it keeps.
 */
import { tr } from '#i18n/locale.ts'
import { type StoreKitPlugin, storeKitPlugin } from '#platform/plugins/storeKit.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { Store } from '#shared/Store.ts'
import { ApplePurchaseNotes } from '../ApplePurchaseNotes.ts'
import { verifyApplePurchase } from '../applePurchase.ts'
import { type CreditsController, type CreditsGrant, creditListeners, creditScopeOf } from '../creditGrants.ts'
import { onReturn } from '../onReturn.ts'
import { type CreditProduct, pricedProducts, productIds } from './offers.ts'
import { openRequest } from './openRequest.ts'
import { failure, type PayNote } from './payNote.ts'
import { recoverUnfinishedPurchases } from './storeKitPurchases.ts'

interface AppStoreTopUpView {
  /** Whether there is something to buy; unknown at first. */
  ready?: boolean
  products: readonly CreditProduct[]
  /** The product that is being bought. */
  busy?: string
  note?: PayNote
}

const arrived = (): PayNote => ({ text: tr('充值成功,余额已更新'), ok: true })

/** The packages that the App Store sells. */
export class AppStoreTopUp extends Store<AppStoreTopUpView> {
  constructor(
    private readonly ctl: CreditsController,
    private readonly store: StoreKitPlugin | undefined = storeKitPlugin(),
    private readonly follow = onReturn,
    private readonly notes = new ApplePurchaseNotes(),
  ) {
    super({ products: [] })
  }

  protected override whileHeard() {
    void this.#load()
    void this.#recover()
    return this.follow(() => {
      // A purchase under way verifies its own transaction, and recovery at the same moment could
      // take up the same one.
      if (this.snapshot().busy !== undefined) return
      // Only a load that failed is repeated. While `ready` is undefined the first one is still
      // running.
      if (this.snapshot().ready === false) void this.#load()
      void this.#recover()
    })
  }

  /** What was awaited has come, perhaps while nobody looked. */
  #granted = ({ scope }: CreditsGrant) => {
    // A grant for another account leaves the listener in place, so the wait goes on for the one
    // who bought.
    if (scope !== creditScopeOf(this.ctl)) return
    creditListeners.delete(this.#granted)
    if (this.snapshot().note?.waits) this.change({ note: arrived() })
  }

  /** One thing is bought at a time. */
  buy = async (id: string) => {
    if (!this.store || this.snapshot().busy !== undefined) return
    this.change({ busy: id, note: undefined })
    const note = await this.#purchase(this.store, id).catch(failure)
    // Added apart from any subscription, so that it still hears of the grant after the page is
    // closed. Being a field, it is the same function here and in the deletion.
    if (note?.waits) creditListeners.add(this.#granted)
    // The note was cleared at the start, so one found here was set during the purchase, for
    // instance by a grant. It is kept when `#purchase` has nothing to say, as after a
    // cancellation.
    this.change({ busy: undefined, note: note ?? this.snapshot().note })
  }

  async #load() {
    try {
      const reply = await openRequest(this.ctl, '/api/iap/products')
      if (!reply || !this.store) return this.change({ ready: false })
      const { products } = await this.store.products({ ids: productIds(reply.products) })
      this.change({ ready: true, products: pricedProducts(reply.products, products) })
    } catch (error) {
      const note = failure(error)
      // Only the message that names iOS 15 is shown as it is. Other failures just set `ready` to
      // false, for which the page has its own words.
      this.change({ ready: false, ...(note.text.includes('iOS 15') && { note }) })
    }
  }

  async #recover() {
    const credited = await recoverUnfinishedPurchases(this.ctl, this.store, this.notes)
    if (credited > 0) this.change({ note: { text: tr('已找回上次未完成的充值,余额已更新'), ok: true } })
  }

  async #purchase(store: StoreKitPlugin, id: string): Promise<PayNote | undefined> {
    const appAccountToken = accountKeyOf(this.ctl)
    // Written down before the store is asked, so that a purchase approved later, when somebody
    // else may be signed in, can still be matched to its buyer.
    const note = this.notes.begin(appAccountToken, id)
    const bought = await store.purchase({ id, ...(appAccountToken && { appAccountToken }) })
    const { state, jws, transactionId } = bought
    if (state === 'cancelled') return void note.drop()
    if (transactionId) note.paid(transactionId)
    if (state === 'pending') return { text: tr('购买等待批准中,完成后会自动到账'), ok: true, waits: true }
    if (state !== 'success' || !jws) return { text: tr('购买未完成'), ok: false }
    // The money is spent: whoever can't reach the relay now must not be told to try again.
    const result = await verifyApplePurchase(this.ctl, jws, transactionId, store, this.notes).catch(
      () => 'failed',
    )
    if (result === 'credited') return arrived()
    // Besides `credited` and `failed`, the result is itself the text to show.
    if (result !== 'failed') return { text: result, ok: false }
    return this.snapshot().note
      ? undefined
      : { text: tr('已付款,到账稍有延迟 —— 下次打开本页会自动补上'), ok: true, waits: true }
  }
}
