/*
 * Checks how RelayTopUp loads packages, chooses between WeChat orders and cards, and keeps asking
 * about an open order. The orders and cards are mocks, and a manual clock replaces real waiting,
 * so a test can count the questions within a span of time. `comeBack` plays the user's return, and
 * `isHidden` tells whether the page can be seen at that moment.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { CardCheckout } from './CardCheckout.ts'
import type { PayNote } from './payNote.ts'
import { RelayTopUp } from './RelayTopUp.ts'
import { testPayer } from './testPayer.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

const waiting: PayNote = { text: 'waiting', waits: true }

function begin(replies: Parameters<typeof testPayer>[0] = {}) {
  const clock = new ManualClock()
  let comeBack = () => {}
  const around = {
    clock,
    isApp: true,
    isHidden: vi.fn(() => false),
    onReturn(listener: () => void) {
      comeBack = listener
      return () => {}
    },
  }
  // By default an order stays open: `recover` keeps answering with a waiting note, which makes the
  // page ask again until its tries are used up.
  const orders = {
    pay: vi.fn(async (_tierId: string) => waiting),
    recover: vi.fn(async (): Promise<PayNote | undefined> => waiting),
  }
  const cards = { open: vi.fn(async () => undefined), confirm: vi.fn(async () => {}) }
  // The second tier has no credits and is expected to be left out of the view.
  const { ctl, ...payer } = testPayer({
    'GET /api/tiers': { ready: true, tiers: [{ id: 'small', credits: 100 }, { id: 'broken' }] },
    'GET /api/pay/wechat/capabilities': { app: true },
    ...replies,
  })
  const topUp = new RelayTopUp(ctl, around, { orders, cards: cards as unknown as CardCheckout })
  const close = topUp.subscribe(() => {})
  return { ...payer, around, clock, topUp, orders, cards, close, comeBack: () => comeBack() }
}

test('a second tap pays nothing', async () => {
  const { topUp, orders, cards, clock } = begin()
  await clock.advance(0)
  expect(topUp.snapshot()).toMatchObject({ ready: true, wechat: true, tiers: [{ id: 'small' }] })
  // One payment blocks the others whatever the tier, so `other` is turned away like the second tap
  // on `small`.
  await Promise.all([topUp.buy('small'), topUp.buy('small'), topUp.buy('other')])
  expect([orders.pay.mock.calls.map(([tier]) => tier), topUp.snapshot().busy]).toEqual([['small'], undefined])
  // After the switch the same call goes to the cards, and the number of orders stays at one.
  topUp.choose('stripe')
  await topUp.buy('small')
  expect([orders.pay.mock.calls.length, cards.open.mock.calls.length]).toEqual([1, 1])
})

test('a card payment is asked about when the page is seen again, not while the user pays elsewhere', async () => {
  const { around, cards, comeBack } = begin()
  // Forgets the calls made while the page was opening, so that only returns are counted.
  cards.confirm.mockClear()
  around.isHidden.mockReturnValue(true)
  comeBack()
  expect(cards.confirm).not.toHaveBeenCalled()
  around.isHidden.mockReturnValue(false)
  comeBack()
  expect(cards.confirm).toHaveBeenCalledOnce()
})

test('an open order is asked about five times, and again when the user comes back', async () => {
  const { topUp, orders, clock, comeBack, close } = begin()
  await clock.advance(45_000)
  // Four questions fall within the first 45 seconds and the fifth comes later. After that
  // `isChecking` goes off, although the order is still open.
  expect([orders.recover.mock.calls.length, topUp.snapshot().isChecking]).toEqual([4, true])
  await clock.advance(600_000)
  expect([orders.recover.mock.calls.length, topUp.snapshot().isChecking]).toEqual([5, false])
  comeBack()
  // Set after the return has already asked once. That question still gets the waiting note and the
  // next one learns of the payment, which makes 5 + 2 = 7.
  orders.recover.mockResolvedValue({ text: 'paid', ok: true })
  await clock.advance(600_000)
  expect([orders.recover.mock.calls.length, topUp.snapshot().note?.text]).toEqual([7, 'paid'])
  comeBack()
  close()
  await clock.advance(600_000)
  // The return asks an eighth time, and closing right after it leaves no timer behind.
  expect([orders.recover.mock.calls.length, clock.pending]).toEqual([8, 0])
})

test('what has become of an earlier order says nothing while the next one is paid for', async () => {
  const { topUp, orders, clock, comeBack } = begin()
  // With no open order the first round of questions ends at once, so only the one held back below
  // can interfere.
  orders.recover.mockResolvedValue(undefined)
  await clock.advance(0)
  let tell = (_: PayNote) => {}
  orders.recover.mockReturnValueOnce(new Promise((resolve) => (tell = resolve)))
  comeBack()
  // Never settles, which keeps `busy` at `small` until the end of the test.
  orders.pay.mockReturnValueOnce(new Promise(() => {}))
  void topUp.buy('small')
  // The answer about the earlier order arrives in the middle of the new payment and must not put a
  // note over it.
  tell({ text: 'the first was paid', ok: true })
  await clock.advance(0)
  expect(topUp.snapshot()).toMatchObject({ busy: 'small', note: undefined, isChecking: false })
})

test.each([
  ['packages', 'GET /api/tiers', { ready: false }, { ready: true, tiers: [] }],
  ['ways to pay', 'GET /api/pay/wechat/capabilities', { wechat: false }, { app: true }],
] as const)(
  '%s that didn’t arrive come when the user or the network is back',
  async (_, request, lack, reply) => {
    // Only one of the two requests fails, so `lack` names the half that is absent and `isUnread`
    // marks it as worth another try.
    const { topUp, replies, clock, comeBack } = begin({ [request]: 503 })
    await vi.waitFor(() => expect(topUp.snapshot()).toMatchObject({ ...lack, isUnread: true }))
    // Replaced before the return, so the repeated loading finds a good answer. An empty list of
    // packages still counts as `ready`.
    replies[request] = reply
    await clock.advance(0)
    comeBack()
    await vi.waitFor(() =>
      expect(topUp.snapshot()).toMatchObject({ ready: true, wechat: true, isUnread: false }),
    )
  },
)
