/*
 * Makes, pays and follows up orders in the WeChat app, with the stored records as the memory
 * between starts. Paying stores a request id, has the relay make the order for it, stores the
 * order id and then hands the parameters to the plugin. Recovering asks the relay about the stored
 * orders that have an id, until one turns out to be paid. Both use the same check, which removes a
 * paid order from the records before it announces the credits.
 */
import { tr } from '#i18n/locale.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type WechatAppParams, type WechatPayPlugin, wechatPayPlugin } from '#platform/plugins/wechatPay.ts'
import { randomId } from '#platform/randomId.ts'
import { type AccountResult, accountKeyOf, accountRequest } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { filledText, idOf, isRecord } from '#shared/records.ts'
import { announceCredits, type CreditsController, relayBaseOf } from '../creditGrants.ts'
import type { PayNote } from './payNote.ts'
import { type WechatAppOrder, WechatOrderRecords } from './WechatOrderRecords.ts'

interface Surroundings {
  store?: KeyValueStore
  plugin?: WechatPayPlugin
  newId?: () => string
}

const ordersPath = '/api/pay/wechat/orders'
const paramNames = ['appid', 'partnerid', 'prepayid', 'package', 'noncestr', 'timestamp', 'sign'] as const

/**
 * One missing or empty parameter makes the whole set unusable.
 */
function readAppParams(value: unknown): WechatAppParams | undefined {
  if (!isRecord(value) || !paramNames.every((name) => filledText(value[name]))) return
  return Object.fromEntries(paramNames.map((name) => [name, value[name]])) as unknown as WechatAppParams
}

const unchecked = () => new Error(tr('查询微信支付订单失败'))
const waiting = (): PayNote => ({ text: tr('等待微信支付确认'), waits: true })

/**
 * Payments in the WeChat app for one account on one relay. Both ways answer with what there is to say, and fail with a
 * text for the user. They take turns, so that no order is settled by one while the other is at it.
 */
export function createWechatAppOrders(
  ctl: CreditsController,
  base: string,
  account: string,
  { store = keyValue, plugin = wechatPayPlugin(), newId = randomId }: Surroundings = {},
) {
  const records = new WechatOrderRecords(base, account, store)
  // The queue belongs to this service alone. Another one for the same account can run beside it,
  // and then the result of settle decides which of them announces.
  const inTurn = oneAfterAnother()

  async function ask(method: string, path: string, body?: object) {
    // Taken before the request, so that the same test after the reply notices a change of sign-in,
    // account or relay in between. A reply for somebody else is dropped there.
    const isSame = sameSignIn(ctl)
    const isOwn = () => isSame() && accountKeyOf(ctl) === account && relayBaseOf(ctl) === base
    if (!isOwn()) throw new Error(tr('请先登录'))
    const reply = await accountRequest(ctl, method, path, body)
    if (!isOwn()) throw new Error(tr('请先登录'))
    return reply
  }

  function bodyOf(reply: AccountResult) {
    if (reply.ok) return reply.body
    const isAnswered = reply.status !== undefined
    // The relay's own words go to the user, and so does the error of a request that got no answer.
    // Only an answer without words gets the general text.
    throw isAnswered && !filledText(reply.body?.error) ? unchecked() : new Error(reply.error)
  }

  /** What became of an order; nothing while it can still be paid, and when that was told before. */
  async function check(order: WechatAppOrder): Promise<PayNote | undefined> {
    const { orderId = '' } = order
    const answer = await ask('GET', `${ordersPath}/${encodeURIComponent(orderId)}`)
    // Looked at before bodyOf, which would throw and leave the order stored, so that its package
    // would stay bound to it.
    if (answer.status === 404) {
      // The relay no longer knows it.
      records.settle(order)
      return { text: tr('订单已关闭') }
    }
    const reply = bodyOf(answer)
    if (idOf(reply.orderId) !== orderId) throw unchecked()
    switch (reply.status) {
      case 'pending':
        return
      case 'paid':
        // False when another service has settled it first; announcing it again would report the
        // same credits twice.
        if (!records.settle(order)) return
        announceCredits(ctl, `wechat:${orderId}`, reply.credits)
        return { text: tr('充值成功,余额已更新'), ok: true }
      case 'closed':
      case 'refunded':
        records.settle(order)
        return { text: tr(reply.status === 'closed' ? '订单已关闭' : '订单已退款') }
      default:
        throw unchecked()
    }
  }

  const openOrder = (tierId: string) => records.all().find((order) => order.tierId === tierId)

  async function pay(
    tierId: string,
    tapped: WechatAppOrder | undefined,
    isWanted: () => boolean,
  ): Promise<PayNote | undefined> {
    // A stored order comes first, so that no second one is made for the package. The tapped one
    // counts only when its row has gone since the tap.
    const order = openOrder(tierId) ?? tapped ?? { tierId, requestId: newId() }
    if (order.orderId) {
      const settled = await check(order)
      // check also returns nothing for an order that was settled elsewhere. Without the look at
      // the records, keep would write it back and it would be sent for payment again.
      if (settled || !records.has(order)) return settled
    }

    const { requestId } = order
    const refused = () => new Error(tr('创建支付会话失败'))
    // Stored before it is sent: if the answer gets lost, the next tap repeats the same request id.
    if (!records.keep(order)) throw refused()
    const reply = bodyOf(await ask('POST', ordersPath, { tierId, channel: 'app', requestId }))
    const orderId = idOf(reply.orderId)
    if (!orderId || (order.orderId && orderId !== order.orderId)) throw refused()
    const made = { ...order, orderId }
    // recover passes over rows without an order id, so the id has to be there before WeChat opens.
    records.keep(made)

    // Without parameters the order may already be settled, which check then tells. If it is still
    // pending, the missing parameters become the error below.
    const found = reply.appParams ? undefined : await check(made)
    if (found) return found
    const params = readAppParams(reply.appParams)
    if (!params || !plugin) throw new Error(tr('微信支付参数无效'))
    // The order waits for the next time; WeChat doesn't come up over something else.
    if (!isWanted()) return
    await plugin.pay({ ...params, orderId })
    return waiting()
  }

  async function recover(): Promise<PayNote | undefined> {
    const orders = records.all().filter(({ orderId }) => orderId)
    if (orders.length === 0) return
    // Where WeChat can't say how it was last left, the orders are still checked and the note stays
    // a general one.
    const last = await plugin?.lastReturn().catch(() => undefined)
    let note = waiting()
    const failures: unknown[] = []
    for (const order of orders) {
      // A failure is set aside, so that one order that can't be checked doesn't hide a paid one
      // after it.
      const found = await check(order).catch((error: unknown) => void failures.push(error))
      // A paid order ends the round; those after it stay stored for the next call.
      if (found?.ok) return found
      if (found) note = found
      else if (last?.orderId === order.orderId) note = returnNote(last?.code) ?? note
    }
    if (failures.length > 0) throw failures[0]
    return note
  }

  return {
    pay(tierId: string, isWanted = () => true) {
      // Whoever taps means this one, even if it is settled before their turn comes.
      const tapped = openOrder(tierId)
      return inTurn(() => pay(tierId, tapped, isWanted))
    },
    recover: () => inTurn(recover),
  }
}

/**
 * Codes other than -1 and -2 give nothing, and recover then keeps the note that it has.
 */
function returnNote(code: unknown): PayNote | undefined {
  if (code === -2) return { text: tr('已取消微信支付，可重新付款') }
  return code === -1 ? { text: tr('微信支付未完成，可重新付款') } : undefined
}

export type WechatAppOrders = ReturnType<typeof createWechatAppOrders>
