/*
 * Serves the ways to buy credits: App Store transactions, WeChat Pay orders, card checkout
 * sessions, and the plain HTML pages on which a sandbox payment is made. An App Store transaction
 * is credited in the request that brings it. A WeChat order stays pending here until something
 * outside this table settles it. A card session is opened by the app, marked as paid by its page,
 * and credited either by the app's confirmation or by a timer, whichever comes first. Everything
 * is kept in the payments state of the world, and credits land directly on the account.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, open, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { escapeHtml, page } from '../account/pages.ts'
import {
  type CardSession,
  creditSession,
  orderFor,
  paymentsOf,
  products,
  tierOf,
  tiers,
  type WechatOrder,
} from './state.ts'

/** The relay credits a payment by itself when no phone comes to confirm it. */
const unconfirmedMs = 20_000

export const paymentEndpoints: Endpoints = {
  'GET /api/tiers': open({}, ({ world }) => ({ ready: paymentsOf(world).card, tiers })),

  'GET /api/iap/products': open({}, () => ({ products })),

  'POST /api/iap/apple/verify': signedIn({ body: object({ jws: text }) }, (visit) => {
    const { account, body, world } = visit
    const { transactionId, productId } = readTransaction(body.jws)
    // The product is looked up before the transaction is recorded, so an unknown product throws
    // without using up its transaction id.
    const product = products.find(({ id }) => id === productId)
    if (!product) throw new ShapeError(`there is no product ${productId}`)
    const { transactions } = paymentsOf(world)
    // This has to be read before the id is added to the set below, or each transaction would look
    // like a repeat. When a transaction of 1000 credits is sent twice, the balance rises by 1000
    // once, and the second answer still says credited, with duplicate: true beside it.
    const duplicate = transactions.has(transactionId)
    if (!duplicate) account.credits += product.credits
    transactions.add(transactionId)
    return { credited: true, credits: product.credits, ...(duplicate && { duplicate }) }
  }),

  'GET /api/pay/wechat/capabilities': open({}, ({ world, origin }) => {
    const { wechat } = paymentsOf(world)
    return { app: wechat, jsapi: wechat, h5: wechat, native: wechat, checkoutUrl: `${origin}/pay/wechat` }
  }),

  'POST /api/pay/wechat/orders': signedIn(
    { body: object({ tierId: text, channel: oneOf('app'), requestId: text }) },
    (visit) => {
      const { account, body, world, say } = visit
      // This comes before the check of the channel, so a sub-account gets 403 even while WeChat
      // Pay is closed.
      refuseMembers(visit)
      if (!paymentsOf(world).wechat)
        throw new Decline(503, say('微信支付暂不可用', 'WeChat Pay is unavailable'))
      // A repeated requestId brings back the order it made before, so a phone that retries doesn't
      // open a second one. That order may have been settled meanwhile, which is why appParams are
      // sent only while it is pending.
      const order = orderFor(world, account, tierOf(body.tierId), body.requestId)
      return {
        orderId: order.id,
        ...(order.status === 'pending' && { appParams: appParamsOf(order, world.clock.now()) }),
      }
    },
  ),

  'GET /api/pay/wechat/orders/:id': signedIn({}, ({ account, path, world, say }) => {
    const order = paymentsOf(world).orders.find(({ id }) => id === path.id)
    // A missing order makes the left side undefined, which equals no account, so an unknown id and
    // somebody else's order get the same 404.
    if (order?.account !== account) throw new Decline(404, say('没有这个订单', 'No such order'))
    return { orderId: order.id, status: order.status, credits: order.tier.credits }
  }),

  'POST /api/checkout/session': signedIn(
    { body: object({ tierId: text, channel: oneOf('手机端', '网页') }) },
    (visit) => {
      const { account, body, world, origin, say } = visit
      refuseMembers(visit)
      const { card, sessions } = paymentsOf(world)
      if (!card) throw new Decline(503, say('支付通道尚未开通', 'Payments are not enabled'))
      const tier = tierOf(body.tierId)
      // Both flags start as false: the payment page sets isPaid, and creditSession sets
      // isCredited.
      const session = { id: `cs_${randomUUID()}`, account, tier, isPaid: false, isCredited: false }
      sessions.push(session)
      return { url: `${origin}/pay/card/${session.id}`, id: session.id }
    },
  ),

  'GET /api/checkout/confirm': signedIn({ query: object({ sid: text }) }, (visit) => {
    const { account, query, world } = visit
    const session = paymentsOf(world).sessions.find(({ id }) => id === query.sid)
    if (session?.account !== account) throw new ShapeError(`there is no session ${query.sid}`)
    // Here credited tells whether this very call brought the credits. After the timer or an
    // earlier confirmation has done so, the answer is credited: false with paid: true.
    return { credited: creditSession(session), paid: session.isPaid, credits: session.tier.credits }
  }),

  'GET /pay/card/:id': open({ query: object({ pay: optional(oneOf('1')) }) }, ({ path, query, world }) => {
    const session = paymentsOf(world).sessions.find(({ id }) => id === path.id)
    if (!session) return page('Checkout (sandbox)', '<p>There is no such payment.</p>')
    if (query.pay) {
      session.isPaid = true
      // The wait isn't awaited, so the page answers at once. If the app confirms within the 20,000
      // ms, creditSession returns false here and nothing is pushed. Opening the paid link again
      // starts another wait, but the session is still credited only once.
      void world.clock.wait(unconfirmedMs).then(() => {
        if (creditSession(session)) world.relay.push(session.account, { t: 'models-changed' })
      })
    }
    return page('Checkout (sandbox)', session.isPaid ? paid : offerOf(session))
  }),

  'GET /pay/wechat': open(
    { query: object({ account: optional(text), tier: optional(text) }) },
    ({ query, world }) => {
      const account = world.accounts.get(query.account?.toLowerCase() ?? '')
      if (account && query.tier) {
        account.credits += tierOf(query.tier).credits
        return page('WeChat Pay (sandbox)', '<p>Paid. <a href="/">Back to the app</a></p>')
      }
      // The form below has neither action nor method, so the browser sends it back to this same
      // path as a GET with account and tier in the query, which leads to the branch above. The
      // first option has the value credits-1000 and reads "1000 credits, ¥10".
      const options = tiers.map(
        ({ id, credits, amountRmb }) => `<option value="${id}">${credits} credits, ¥${amountRmb}</option>`,
      )
      return page(
        'WeChat Pay (sandbox)',
        `<form><p><label>Account <input name="account" value="demo"></label></p>
<p><label>Package <select name="tier">${options.join('')}</select></label></p><button>Pay</button></form>`,
      )
    },
  ),
}

/**
 * The handlers above can use this and offerOf although both are declared after the table, since
 * they run only once the module has loaded.
 */
const paid = '<p>Paid. This page can be closed now.</p>'

/**
 * The account's name is escaped because it goes into HTML. The link holds only a query, so it
 * leads back to the page of the same session.
 */
const offerOf = ({ account, tier }: CardSession) =>
  `<p>${tier.credits} credits for ${escapeHtml(account.name)}, ¥${tier.amountRmb}</p><p><a href="?pay=1">Pay</a></p>`

/**
 * A colon in the name marks a sub-account. For other accounts this returns without a value and the
 * caller goes on.
 */
function refuseMembers({ account, say }: SignedInVisit) {
  if (account.name.includes(':'))
    throw new Decline(403, say('子账号不能充值', 'Sub-accounts cannot recharge'))
}

/**
 * The clock counts milliseconds while timestamp is a string of whole seconds, so 1500 becomes "1".
 * The UUID loses its 4 hyphens, which leaves 32 characters for noncestr.
 */
const appParamsOf = ({ id }: WechatOrder, now: number) => ({
  appid: 'wx-sandbox',
  partnerid: '1900000109',
  prepayid: `prepay-${id}`,
  package: 'Sign=WXPay',
  noncestr: randomUUID().replaceAll('-', ''),
  timestamp: String(Math.floor(now / 1000)),
  sign: 'sandbox-signature',
})

/** The sandbox's App Store signs with a plain word. */
function readTransaction(jws: string) {
  // The first part, the header, is skipped. "a.b.sandbox" gives the payload "b" and the signature
  // "sandbox"; with fewer than three parts the signature is undefined and is refused.
  const [, payload = '', signature] = jws.split('.')
  if (signature !== 'sandbox') throw new ShapeError('jws was not signed by the App Store of the sandbox')
  return object({ transactionId: text, productId: text, appAccountToken: optional(text) })(
    JSON.parse(Buffer.from(payload, 'base64url').toString()),
    'transaction',
  )
}
