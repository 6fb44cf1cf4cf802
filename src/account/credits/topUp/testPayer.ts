import { memoryKeyValue } from '#platform/keyValue.ts'
import type { WechatPayPlugin } from '#platform/plugins/wechatPay.ts'
import { testRelay } from '#relay/testRelay.ts'
import { type CreditsGrant, creditListeners } from '../creditGrants.ts'

export const ordersPath = '/api/pay/wechat/orders'

const appParams = Object.fromEntries(
  ['appid', 'partnerid', 'prepayid', 'package', 'noncestr', 'timestamp', 'sign'].map((name) => [name, 'x']),
)

/** Somebody with a hundred credits, a relay that makes the order "o1", and the WeChat app. */
export function testPayer(replies: Parameters<typeof testRelay>[1] = {}) {
  const relay = testRelay('mia', { [`POST ${ordersPath}`]: { orderId: 'o1', appParams }, ...replies })
  const ctl = Object.assign(relay.ctl, { balance: 100, fetchHosted: async () => {} })
  const grants: CreditsGrant[] = []
  creditListeners.clear()
  creditListeners.add((grant) => grants.push(grant))
  const paid: string[] = []
  let made = 0
  return {
    ctl,
    replies: relay.replies,
    asked: relay.count,
    restoreLink: relay.restoreLink,
    grants,
    /** The orders that WeChat was given. */
    paid,
    surroundings: {
      store: memoryKeyValue(),
      newId: () => `r${++made}`,
      plugin: {
        pay: async ({ orderId }) => void paid.push(orderId),
        lastReturn: async () => ({ orderId: 'o1', code: -2 }),
      } satisfies WechatPayPlugin,
    },
  }
}

/** Lets a request reach the relay, whose answer never comes back. */
export const lostAnswer = (hear: (body: unknown) => void) => (body: unknown) => {
  hear(body)
  return Promise.reject<object>(new TypeError('Failed to fetch'))
}
