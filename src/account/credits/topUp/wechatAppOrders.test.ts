/*
 * Runs the WeChat app orders against a test relay, a store in memory and a plugin that only notes
 * which orders it was given. Most tests pay once to get a stored order and then pay or recover
 * again, with the relay's replies changed in between. The stored rows are compared as raw JSON,
 * since they are what a later start of the app goes by.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { lostAnswer, ordersPath, testPayer } from './testPayer.ts'
import { createWechatAppOrders } from './wechatAppOrders.ts'

// The stubbed fetch of one test would otherwise answer the requests of the next ones.
afterEach(() => {
  vi.unstubAllGlobals()
})

const begin = (replies?: Parameters<typeof testPayer>[0]) => {
  const payer = testPayer(replies)
  // Each call makes a new service with its own queue on the same store, which is how a restart or
  // a second page is played.
  const orders = () => createWechatAppOrders(payer.ctl, payer.ctl.base, 'mia', payer.surroundings)
  const kept = () => payer.surroundings.store.keys().map((key) => payer.surroundings.store.get(key))
  return { ...payer, orders, kept }
}

const order = (status: string) => ({ orderId: 'o1', status, credits: 50 })

test('a relay that refuses an order says why', async () => {
  const { orders, surroundings } = begin()
  const refused = { status: 404, headers: { 'content-type': 'application/json' } }
  vi.stubGlobal('fetch', async () => new Response('{"error":"No such package"}', refused))
  await expect(orders().pay('small')).rejects.toThrow('No such package')
  // The order was stored before the relay refused it, and a refusal doesn't remove it.
  expect(surroundings.store.keys()).toHaveLength(1)
})

test('an order is stored before it is sent, and found again by another start of the app', async () => {
  const sent: unknown[] = []
  const { orders, kept, replies, paid } = begin()
  const usual = replies[`POST ${ordersPath}`]
  // Notes what is in the store at the moment when the request arrives, then loses the answer.
  replies[`POST ${ordersPath}`] = lostAnswer((body) => sent.push(body, ...kept()))
  await expect(orders().pay('small')).rejects.toThrow('Failed to fetch')
  const request = { tierId: 'small', channel: 'app', requestId: 'r1' }
  expect(sent).toEqual([request, '[{"tierId":"small","requestId":"r1"}]'])

  replies[`POST ${ordersPath}`] = (body) => {
    sent.push(body)
    return usual as object
  }
  expect(await orders().pay('small')).toMatchObject({ text: '等待微信支付确认' })
  // The second tap sends r1 again instead of a new id, so the relay can give back the order that
  // it may already have made.
  expect([sent.at(-1), paid]).toEqual([request, ['o1']])
})

test('an order that the phone can’t store is not sent', async () => {
  const { orders, surroundings, asked } = begin()
  // keep then returns false, and pay stops before it asks the relay.
  surroundings.store.set = () => false
  await expect(orders().pay('small')).rejects.toThrow('创建支付会话失败')
  expect(asked(`POST ${ordersPath}`)).toBe(0)
})

test('WeChat doesn’t come up for whoever has left; the order is there next time', async () => {
  const { orders, kept, paid } = begin()
  expect(await orders().pay('small', () => false)).toBeUndefined()
  // The order id is written before isWanted is asked, so a later tap or recover can go on with o1.
  expect([paid, kept()]).toEqual([[], ['[{"tierId":"small","requestId":"r1","orderId":"o1"}]']])
})

test('a paid order is announced once, and a tap while it is found pays no second time', async () => {
  const { orders, grants, kept, paid } = begin({ [`GET ${ordersPath}/o1`]: order('paid') })
  // Two services don't wait for each other's queue. What keeps the announcement single is that
  // settle succeeds only for the first that removes the row.
  const [page, earlierPage] = [orders(), orders()]
  await page.pay('small')
  const notes = await Promise.all([earlierPage.recover(), page.pay('small'), page.recover()])
  expect(notes.filter((note) => note?.ok)).toHaveLength(1)
  expect([paid, kept()]).toEqual([['o1'], []])
  const scope = '["https://relay.example.org","mia"]'
  expect(grants).toMatchObject([{ id: 'wechat:o1', credits: 50, scope }])
})

test('a tap that waits while its order is found to be paid makes no other one', async () => {
  const { orders, paid } = begin({ [`GET ${ordersPath}/o1`]: order('paid') })
  const page = orders()
  await page.pay('small')
  // recover has the first turn and removes the row. The tap remembered the order before that,
  // checks it again, finds it settled and returns nothing instead of making r2.
  const notes = await Promise.all([page.recover(), page.pay('small')])
  expect(notes).toEqual([{ text: '充值成功,余额已更新', ok: true }, undefined])
  expect(paid).toEqual(['o1'])
})

test.each([
  ['closed', '订单已关闭'],
  ['refunded', '订单已退款'],
])('a %s order ends the next tap, and the one after that makes a new order', async (status, text) => {
  const { orders, kept, paid } = begin({ [`GET ${ordersPath}/o1`]: order(status) })
  const service = orders()
  await service.pay('small')
  expect(await service.pay('small')).toEqual({ text })
  expect([kept(), paid]).toEqual([[], ['o1']])
  await service.pay('small')
  // The new request id shows that this is a new order; the test relay simply answers with o1 each
  // time.
  expect(kept()).toEqual(['[{"tierId":"small","requestId":"r2","orderId":"o1"}]'])
})

test('an order that the relay no longer knows frees its package, and one that fails keeps none from being found', async () => {
  const { orders, kept, replies } = begin({
    [`GET ${ordersPath}/o1`]: 404,
    [`GET ${ordersPath}/o2`]: 500,
    [`GET ${ordersPath}/o3`]: { orderId: 'o3', status: 'paid', credits: 50 },
  })
  const service = orders()
  await service.pay('small')
  for (const [orderId, tierId] of [
    ['o2', 'large'],
    ['o3', 'huge'],
  ] as const) {
    // Gives each package an order id of its own, so that the three orders are looked up
    // separately.
    replies[`POST ${ordersPath}`] = { ...(replies[`POST ${ordersPath}`] as object), orderId }
    await service.pay(tierId)
  }
  // In turn, o1 is unknown and gets removed, o2 fails and is set aside, and o3 is paid, which ends
  // the search with its note before the failure of o2 would be thrown.
  expect(await service.recover()).toMatchObject({ ok: true })
  expect(kept()).toEqual(['[{"tierId":"large","requestId":"r2","orderId":"o2"}]'])
})

test('an open order is paid on, after a cancel too, and no other one in its place', async () => {
  const { orders, replies, paid } = begin({ [`GET ${ordersPath}/o1`]: order('pending') })
  const service = orders()
  await service.pay('small')
  // The order is pending, so the plugin's last return decides the text: its code -2 for o1 means a
  // cancel.
  expect(await service.recover()).toEqual({ text: '已取消微信支付，可重新付款' })
  await service.pay('small')
  expect(paid).toEqual(['o1', 'o1'])
  // The stored order is o1. An answer that names o2 is refused, as paying it could leave two open
  // orders for one package.
  replies[`POST ${ordersPath}`] = { orderId: 'o2', appParams: {} }
  await expect(service.pay('small')).rejects.toThrow('创建支付会话失败')
})

test.each([
  ['another order', { orderId: 'o2', status: 'paid' }, '查询微信支付订单失败'],
  ['an unknown state', order('lost'), '查询微信支付订单失败'],
  ['a refusal without words', 500, '查询微信支付订单失败'],
])('%s in place of the order is an error', async (_, reply, text) => {
  const { orders, grants } = begin({ [`GET ${ordersPath}/o1`]: reply })
  const service = orders()
  await service.pay('small')
  // recover collects failures while it goes through the orders and throws the first one at the
  // end, here the only one.
  await expect(service.recover()).rejects.toThrow(text)
  expect(grants).toEqual([])
})

test('nothing is asked for somebody else, nor told to them', async () => {
  const { orders, ctl, replies, grants } = begin()
  const service = orders()
  await service.pay('small')
  replies[`GET ${ordersPath}/o1`] = () => {
    // The account changes while the request is under way, so it is the check after the reply that
    // throws, before the paid state is read. The tap that follows is stopped before its request is
    // sent.
    ctl.username = 'ben'
    return order('paid')
  }
  await expect(service.recover()).rejects.toThrow('请先登录')
  await expect(service.pay('small')).rejects.toThrow('请先登录')
  expect(grants).toEqual([])
})
