/*
 * Checks against a running sandbox that WeChat orders and card payments bring their credits
 * exactly once. One sandbox serves both tests, so each takes the balance of its phone first and
 * expects a rise from there. Phones ask over the API, while balances, the clock and control orders
 * are reached through the sandbox object itself.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 20 })
})
afterAll(() => sandbox.close())

const creditsOf = ({ account }: { account: string }) => sandbox.world.accounts.get(account)!.credits

test('the same request gives the same order, which brings its credits once', async () => {
  const phone = await TestPhone.connect(sandbox)
  const before = creditsOf(phone)
  const ask = () =>
    phone.ask('POST', '/api/pay/wechat/orders', { tierId: 'credits-1000', channel: 'app', requestId: 'r1' })
  // The second request starts only after the first has been answered, so this tests a retry, not
  // two requests at the same time.
  const [first, second] = [await ask(), await ask()]
  const { orderId } = first.body
  expect([second.body.orderId, first.body.appParams]).toMatchObject([orderId, { package: 'Sign=WXPay' }])
  // The order is reported as paid twice. Only the step from pending to paid adds credits, hence
  // before + 1000 below and not before + 2000.
  for (let i = 0; i < 2; i++) sandbox.control({ action: 'wechatOrder', id: String(orderId), status: 'paid' })
  const { body } = await phone.ask('GET', `/api/pay/wechat/orders/${orderId}`)
  expect([body, creditsOf(phone)]).toEqual([{ orderId, status: 'paid', credits: 1000 }, before + 1000])
})

test('a card payment is credited by its confirmation, or by itself after a while', async () => {
  const phone = await TestPhone.connect(sandbox)
  const before = creditsOf(phone)
  const begin = async () => {
    const { body } = await phone.ask('POST', '/api/checkout/session', {
      tierId: 'credits-1000',
      channel: '网页',
    })
    return { pay: () => fetch(`${body.url}?pay=1`), sid: String(body.id) }
  }
  const confirm = async (sid: string) => (await phone.ask('GET', `/api/checkout/confirm?sid=${sid}`)).body
  const first = await begin()
  expect(await confirm(first.sid)).toMatchObject({ credited: false, paid: false })
  // The clock is held before paying, so that the timer of the payment page can't credit the
  // session ahead of the confirmation.
  const goOn = sandbox.world.clock.hold()
  await first.pay()
  expect(await confirm(first.sid)).toMatchObject({ credited: true, credits: 1000 })
  goOn()
  // The session has been credited by now, so a second confirmation reports it as paid but brings
  // nothing.
  expect(await confirm(first.sid)).toMatchObject({ credited: false, paid: true })
  // This second session is never confirmed, so its 1000 credits can come only from the timer. They
  // arrive some time after the page has answered, which is why the balance is polled: 1000 from
  // each session makes before + 2000.
  await (await begin()).pay()
  await expect.poll(() => creditsOf(phone)).toBe(before + 2000)
})
