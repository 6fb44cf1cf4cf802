import { type Clock, systemClock } from '#platform/clock.ts'
import { isNativeApp } from '#platform/native.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { Store } from '#shared/Store.ts'
import { type CreditsController, relayBaseOf } from '../creditGrants.ts'
import { onReturn } from '../onReturn.ts'
import { CardCheckout } from './CardCheckout.ts'
import { type CreditTier, readTiers } from './offers.ts'
import { openRequest } from './openRequest.ts'
import { failure, type PayNote } from './payNote.ts'
import { createWechatAppOrders, type WechatAppOrders } from './wechatAppOrders.ts'
import { wechatPageUrl } from './wechatRoads.ts'

export type PaymentMethod = 'wechat' | 'stripe'

interface RelayTopUpView {
  /** Whether cards can be used; unknown at first. */
  ready?: boolean
  /** The relay couldn't be asked for all of this. */
  isUnread?: boolean
  tiers: readonly CreditTier[]
  /** Whether WeChat Pay can be used; unknown at first. */
  wechat?: boolean
  /** Where a browser pays with WeChat. */
  checkoutUrl?: string
  method: PaymentMethod
  /** The package that is being paid for. */
  busy?: string
  note?: PayNote
  /** Whether the relay is being asked about payments in the WeChat app. */
  isChecking: boolean
}

/** Whether a tap on a package leads to the WeChat app, where there is one. */
export const paysByWechat = ({ ready, wechat, method }: RelayTopUpView) =>
  wechat === true && (method === 'wechat' || !ready)

const capabilitiesLimitMs = 6500
const checkAgainAfterMs = [1500, 4000, 10_000, 30_000]

const pageSurroundings = {
  clock: systemClock as Clock,
  isApp: isNativeApp,
  isHidden: () => document.visibilityState === 'hidden',
  onReturn,
}

/** The packages that the relay sells, in the Android app and in a browser. */
export class RelayTopUp extends Store<RelayTopUpView> {
  readonly #cards: CardCheckout
  readonly #orders: WechatAppOrders
  #isOpen = false
  #isLoading = false
  #isRecovering = false
  #cancelNextCheck = () => {}

  constructor(
    private readonly ctl: CreditsController,
    private readonly around = pageSurroundings,
    parts: { cards?: CardCheckout; orders?: WechatAppOrders } = {},
  ) {
    super({ tiers: [], method: 'wechat', isChecking: false })
    this.#cards = parts.cards ?? new CardCheckout(ctl, (note) => this.change({ note }))
    this.#orders = parts.orders ?? createWechatAppOrders(ctl, relayBaseOf(ctl), accountKeyOf(ctl))
  }

  protected override whileHeard() {
    this.#isOpen = true
    this.#returned()
    const stop = this.around.onReturn(this.#returned)
    return () => {
      this.#isOpen = false
      this.#endChecks()
      stop()
    }
  }

  choose = (method: PaymentMethod) => this.change({ method })

  /** Pays for a package in the way that is chosen and possible. One is paid for at a time. */
  buy = async (tierId: string) => {
    if (this.snapshot().busy !== undefined) return
    this.#endChecks()
    this.change({ busy: tierId, note: undefined })
    const isWechat = this.around.isApp && paysByWechat(this.snapshot())
    const isWanted = () => this.#isOpen
    const paying = isWechat ? this.#orders.pay(tierId, isWanted) : this.#cards.open(tierId, isWanted)
    const note = await paying.catch(failure)
    this.change({ busy: undefined, ...(note && { note }) })
  }

  #returned = () => {
    void this.load()
    // A change of the network may come while the user pays elsewhere.
    if (!this.around.isHidden()) void this.#cards.confirm()
    void this.#recover()
  }

  /** Reads what isn't there yet. */
  load = async () => {
    if (this.#isLoading) return
    this.#isLoading = true
    const { ready, wechat } = this.snapshot()
    const areRead = await Promise.all([ready || this.#loadTiers(), wechat || this.#loadWechat()])
    this.#isLoading = false
    this.change({ isUnread: areRead.includes(false) })
  }

  async #loadTiers() {
    const reply = await openRequest(this.ctl, '/api/tiers')
    const ready = reply?.ready === true
    this.change({ ready, tiers: readTiers(reply?.tiers) })
    return reply !== undefined
  }

  async #loadWechat() {
    const reply = await openRequest(this.ctl, '/api/pay/wechat/capabilities', capabilitiesLimitMs)
    const checkoutUrl = reply && !this.around.isApp ? wechatPageUrl(reply, navigator) : undefined
    this.change({ wechat: this.around.isApp ? reply?.app === true : checkoutUrl !== undefined, checkoutUrl })
    return reply !== undefined
  }

  /** Asks what became of payments in the WeChat app, and again after a while as long as one is open. */
  async #recover(again = checkAgainAfterMs) {
    if (!this.around.isApp || !this.#isOpen || this.#isRecovering || this.around.isHidden()) return
    this.#isRecovering = true
    this.#cancelNextCheck()
    const note = await this.#orders.recover().catch(failure)
    this.#isRecovering = false
    if (!this.#isOpen || this.snapshot().busy !== undefined) return
    const [wait, ...later] = again
    const isChecking = note !== undefined && note.ok === undefined && wait !== undefined
    this.change({ ...(note && { note }), isChecking })
    if (isChecking) this.#cancelNextCheck = this.around.clock.after(wait, () => void this.#recover(later))
  }

  #endChecks() {
    this.#cancelNextCheck()
    this.change({ isChecking: false })
  }
}
