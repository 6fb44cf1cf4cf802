import { tr } from '#i18n/locale.ts'
import { visitPage } from '#platform/inAppBrowser.ts'
import { isNativeApp } from '#platform/native.ts'
import { openTabOnTap } from '#platform/tabOnTap.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText } from '#shared/records.ts'
import { announceCredits, type CreditsController } from '../creditGrants.ts'
import { cardChannel } from './cardChannel.ts'
import { payableUrl } from './payableUrl.ts'
import { failure, type PayNote } from './payNote.ts'

/** A page of somebody else, over the app or beside it. */
interface CheckoutPage {
  show(url: string): unknown
  /** Before there was anything to show. */
  close(): void
}

/** Opens it on the tap; `onClosed` hears of the end of one that lies over the app. */
const openCheckoutPage = (onClosed: () => void): CheckoutPage =>
  isNativeApp ? pageOverApp(onClosed) : openTabOnTap(tr('处理中…'))

const pageOverApp = (onClosed: () => void): CheckoutPage => ({
  async show(url) {
    const leave = await visitPage(url, {
      onLink() {},
      onClosed() {
        leave()
        onClosed()
      },
    })
  },
  close() {},
})

function refusal(reply: Answer): PayNote {
  const wasAnswered = reply.ok || reply.status !== undefined
  const said = wasAnswered ? filledText((reply.ok ?? reply.body)?.error) : reply.error
  return { text: said ?? tr('创建支付会话失败'), ok: false }
}

/** Payments by card on a page of their own, whose outcome is asked for when the user comes back. */
export class CardCheckout {
  /** The payment that awaits its confirmation. */
  #session: string | undefined
  /** A payment was open when the relay was asked about it; it may have been made since. */
  #isOpen = false

  constructor(
    private readonly ctl: CreditsController,
    private readonly tell: (note: PayNote) => void,
    private readonly openPage = openCheckoutPage,
  ) {}

  /** Opens the checkout of a package; the answer says why it didn't. */
  async open(tierId: string, isWanted: () => boolean): Promise<PayNote | undefined> {
    if (!this.ctl.httpAuth()) return { text: tr('请先登录'), ok: false }
    const { ask } = signedInTo(this.ctl)
    const page = this.openPage(() => void this.confirm())
    const body = { tierId, channel: cardChannel }
    const answer = await ask('POST', '/api/checkout/session', { as: 'account', body })
    const reply = isWanted() ? answer : undefined
    const url = payableUrl(reply?.ok?.url)
    if (!reply?.ok || !url) {
      page.close()
      return reply && refusal(reply)
    }
    this.#session = filledText(reply.ok.id)
    try {
      await page.show(url)
    } catch (error) {
      return failure(error)
    }
  }

  /**
   * Asks once what became of the payment; a question that brought no answer is put again next time. Somebody who looked
   * in before paying finds the balance as it is.
   */
  confirm = async () => {
    const session = this.#session
    this.#session = undefined
    if (!this.ctl.httpAuth()) return
    if (!session) return this.#isOpen ? this.ctl.fetchHosted() : undefined
    const path = `/api/checkout/confirm?sid=${encodeURIComponent(session)}`
    const reply = await signedInTo(this.ctl).ask('GET', path, { as: 'account' })
    if (!reply) return
    if (!reply.ok) {
      if (isUncertain(reply)) this.#session ??= session
      return
    }
    const { credited, paid, credits } = reply.ok
    this.#isOpen = credited !== true && paid !== true
    if (credited === true) {
      announceCredits(this.ctl, `stripe:${session}`, credits)
      this.tell({ text: tr('充值成功,余额已更新'), ok: true })
    } else if (paid === true) await this.ctl.fetchHosted()
  }
}
