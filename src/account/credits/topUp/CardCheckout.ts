import { tr } from '#i18n/locale.ts'
import { visitPage } from '#platform/inAppBrowser.ts'
import { isNativeApp } from '#platform/native.ts'
import { openTabOnTap } from '#platform/tabOnTap.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { filledText, idOf } from '#shared/records.ts'
import { Reload } from '#shared/sync/Reload.ts'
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
  /** Payments that may still be made on their pages. */
  readonly #begun = new Set<string>()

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
    const session = idOf(reply.ok.id)
    if (session) this.#begun.add(session)
    try {
      await page.show(url)
    } catch (error) {
      return failure(error)
    }
  }

  /** Asks what became of the payments. Whoever looks in before paying has it asked again on their next return. */
  confirm = new Reload(async () => {
    for (const session of this.#begun) await this.#confirm(session)
  }).refresh

  async #confirm(session: string) {
    const path = `/api/checkout/confirm?sid=${encodeURIComponent(session)}`
    const reply = await signedInTo(this.ctl).ask('GET', path, { as: 'account' })
    const { credited, paid, credits } = reply?.ok ?? {}
    if (credited !== true && paid !== true) return
    this.#begun.delete(session)
    if (credited === true) {
      announceCredits(this.ctl, `stripe:${session}`, credits)
      this.tell({ text: tr('充值成功,余额已更新'), ok: true })
    } else await this.ctl.fetchHosted()
  }
}
