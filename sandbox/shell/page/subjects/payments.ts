/*
 * Plays the two ways to pay, chosen by the phone's platform. On iOS a purchase asks the user, then
 * enters a queue in localStorage, where it stays until finish removes it. Otherwise pay opens a
 * question and returns at once; the relay hears of a payment, and the app can read how the user
 * came back from lastReturn once it is active again.
 */
import { listOf, object, optional, text } from '../../../core/shape.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const nothing = object({})

/** Where money is spent: in the App Store on an iPhone, in the WeChat app on an Android phone. */
export const payments: Subject = (phone) =>
  phone.platform === 'ios' ? { StoreKit: storeKit(phone) } : { WechatPay: wechatPay(phone) }

interface Transaction {
  jws: string
  transactionId: string
}

const queueKey = 'played-phone-transactions'
const readQueue = (): Transaction[] => JSON.parse(localStorage.getItem(queueKey) ?? '[]')
const writeQueue = (queue: readonly Transaction[]) => localStorage.setItem(queueKey, JSON.stringify(queue))

const prices: Record<string, string> = { 1000: '¥12.00', 5000: '¥58.00', 10000: '¥118.00' }
/**
 * The last part after a dot decides: "coins.5000" costs ¥58.00. An unknown ending gives undefined,
 * which leaves the product out of the list.
 */
const priceOf = (product: string) => prices[product.split('.').at(-1) ?? '']

/**
 * Swaps the two characters that base64url writes differently; the padding stays. btoa throws for
 * characters above U+00FF.
 */
const encoded = (value: object) => btoa(JSON.stringify(value)).replaceAll('+', '-').replaceAll('/', '_')

/** A purchase stays in the queue until the app has finished it, also when the app is started anew. */
function buy(order: { productId: string; appAccountToken?: string }): Transaction {
  const transactionId = String(Date.now())
  const transaction = {
    transactionId,
    jws: `${encoded({ alg: 'none' })}.${encoded({ ...order, transactionId })}.sandbox`,
  }
  // Queued before it is handed out, so unfinished can return it even if the app never handles the
  // answer.
  writeQueue([...readQueue(), transaction])
  return transaction
}

const storeKit = (phone: Phone) => ({
  products: method(object({ ids: listOf(text) }), ({ ids }) => ({
    products: ids.flatMap((id) => {
      const displayPrice = priceOf(id)
      return displayPrice ? [{ id, displayPrice }] : []
    }),
  })),
  purchase: method(object({ id: text, appAccountToken: optional(text) }), async (request) => {
    const { id: productId, ...rest } = request
    const order = { productId, ...rest }
    const pressed = await phone.ask({
      title: 'App Store',
      lines: [productId, priceOf(productId) ?? ''],
      buttons: ['Buy', 'Ask a parent', 'Cancel'],
    })
    if (pressed === 'Buy') return { state: 'success', ...buy(order) }
    if (pressed !== 'Ask a parent') return { state: 'cancelled' }
    // The parent's consent comes three seconds later, as an event instead of an answer. Only then
    // does the transaction enter the queue.
    setTimeout(() => phone.emit('StoreKit', 'transactionUpdated', buy(order)), 3000)
    return { state: 'pending' }
  }),
  unfinished: method(nothing, () => ({ transactions: readQueue() })),
  finish: method(object({ transactionId: text }), ({ transactionId }) =>
    writeQueue(readQueue().filter((transaction) => transaction.transactionId !== transactionId)),
  ),
  storefront: method(nothing, () => ({ countryCode: phone.option('storefront') })),
})

const order = {
  appid: text,
  partnerid: text,
  prepayid: text,
  package: text,
  noncestr: text,
  timestamp: text,
  sign: text,
  orderId: text,
}

/** The WeChat app tells the relay what was paid, and the phone only how its user came back. */
function wechatPay(phone: Phone) {
  // Kept in memory and overwritten by the next order; until the first return the app gets an empty
  // object.
  let lastReturn: { orderId: string; code: number } | undefined
  const tellRelay = (id: string, status: string) =>
    fetch('/sandbox/control', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ action: 'wechatOrder', id, status }),
    })

  const openWechat = async (id: string) => {
    phone.emit('App', 'appStateChange', { isActive: false })
    const pressed = await phone.ask({ title: 'WeChat Pay', lines: [id], buttons: ['Pay', 'Cancel'] })
    // Awaited, so the relay has replied before the app wakes up and can ask it about the order.
    if (pressed === 'Pay') await tellRelay(id, 'paid')
    // Set before the app becomes active, because the app may ask for it as soon as it hears that
    // event.
    lastReturn = { orderId: id, code: pressed === 'Pay' ? 0 : -2 }
    phone.emit('App', 'appStateChange', { isActive: true })
  }
  return {
    pay: method(object(order), ({ orderId }) => {
      if (phone.option('wechat') === 'missing') throw new Refusal('WeChat is not installed')
      // Not awaited: pay answers when WeChat opens, not when the user has decided.
      void openWechat(orderId)
    }),
    lastReturn: method(nothing, () => lastReturn ?? {}),
  }
}
