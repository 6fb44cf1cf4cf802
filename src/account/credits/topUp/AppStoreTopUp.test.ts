/*
 * Runs AppStoreTopUp and the StoreKit listener against a pretended relay and a pretended store.
 * `begin` ties the two together, subscribes and waits for the product, so a test starts with an
 * open page that can sell. From there a test changes the relay's answers through `replies`, the
 * store's queue through `arrive` and the account through `ctl.username`, then calls `comeBack` to
 * have the page look again. What remains in the queue shows whether a purchase was finished, and
 * `grants` shows what was credited.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { StoreKitPlugin, StoreTransaction } from '#platform/plugins/storeKit.ts'
import { ApplePurchaseNotes } from '../ApplePurchaseNotes.ts'
import { announceCredits } from '../creditGrants.ts'
import { AppStoreTopUp } from './AppStoreTopUp.ts'
import { startStoreKitListener } from './storeKitPurchases.ts'
import { lostAnswer, testPayer } from './testPayer.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

const verification = 'POST /api/iap/apple/verify'
/** As the store signs it. */
const signed = (productId: string) => `head.${btoa(JSON.stringify({ productId }))}.signature`
const bought = { jws: signed('small'), transactionId: 't1' }

/** An open page, and a store that keeps what isn't finished. */
async function begin(replies: Parameters<typeof testPayer>[0] = {}) {
  const payer = testPayer({
    'GET /api/iap/products': { products: [{ id: 'small', credits: 100 }] },
    [verification]: { credited: true, credits: 100 },
    ...replies,
  })
  // Shared by `purchase`, `unfinished`, `finish`, `arrive` and `left`. It is replaced as a whole
  // and never appended to, so it holds one purchase at most, and `finish` empties it whatever id
  // it is given.
  let unfinished: StoreTransaction[] = []
  const purchase = vi.fn(async (): ReturnType<StoreKitPlugin['purchase']> => {
    unfinished = [bought]
    return { state: 'success', ...bought }
  })
  const store: Partial<StoreKitPlugin> = {
    products: async ({ ids }) => ({ products: ids.map((id) => ({ id, displayPrice: '$1' })) }),
    purchase,
    unfinished: async () => ({ transactions: unfinished }),
    finish: async () => {
      unfinished = []
    },
  }
  // Holds the listener that the page hands to `follow`. `begin` gives out a wrapper that reads
  // this variable at the time of the call, so the listener registered last is the one that runs.
  let comeBack = () => {}
  const follow = (listener: () => void) => {
    comeBack = listener
    return () => {}
  }
  const notes = new ApplePurchaseNotes(memoryKeyValue())
  const topUp = new AppStoreTopUp(payer.ctl, store as StoreKitPlugin, follow, notes)
  // Without a subscriber nothing is loaded, and the wait below would never end.
  const turnAway = topUp.subscribe(() => {})
  await vi.waitFor(() =>
    expect(topUp.snapshot().products).toMatchObject([{ id: 'small', displayPrice: '$1' }]),
  )
  /** The store tells of a purchase that it has taken in by itself. */
  const arrive = (transaction: StoreTransaction) => {
    unfinished = [transaction]
  }
  const left = () => unfinished.length
  return { ...payer, topUp, turnAway, purchase, arrive, left, comeBack: () => comeBack() }
}

test('a second tap buys nothing, and what is credited leaves the queue', async () => {
  const { topUp, purchase, grants, left } = await begin()
  // The first call sets `busy` before it awaits anything, so the second one already turns back at
  // that check. Hence one purchase, one grant and an empty queue.
  await Promise.all([topUp.buy('small'), topUp.buy('small')])
  expect([purchase.mock.calls.length, grants.length, left()]).toEqual([1, 1, 0])
  expect(topUp.snapshot()).toMatchObject({ busy: undefined, note: { ok: true } })
})

test('whoever has paid and can’t reach the relay is never told to pay again, and gets the credits later', async () => {
  // The purchase succeeds in the store but its verification gets no answer, so the transaction
  // stays queued and the note says to wait.
  const { topUp, replies, grants, left, comeBack } = await begin({ [verification]: lostAnswer(() => {}) })
  await topUp.buy('small')
  expect([topUp.snapshot().note, left()]).toMatchObject([{ ok: true, waits: true }, 1])
  replies[verification] = { credited: true, credits: 100 }
  comeBack()
  await vi.waitFor(() => expect(left()).toBe(0))
  await vi.waitFor(() => expect(topUp.snapshot().note?.waits).toBeUndefined())
  // Recovery has to credit the same purchase once, not a second time on top of the first attempt.
  expect(grants).toHaveLength(1)
})

test.each<[string, Awaited<ReturnType<StoreKitPlugin['purchase']>>]>([
  ['paid for while the relay was out of reach', { state: 'success', ...bought }],
  ['approved after its buyer had left', { state: 'pending' }],
])('what was %s waits for its buyer, whoever signs in meanwhile', async (_, outcome) => {
  const { ctl, topUp, purchase, replies, asked, arrive, left, grants, comeBack } = await begin({
    [verification]: 429,
  })
  // An outcome given this way bypasses the body of `purchase`, which would have filled the queue.
  // That is why `arrive` does it two lines further on.
  purchase.mockResolvedValueOnce(outcome)
  await topUp.buy('small')
  arrive(bought)
  replies[verification] = { credited: true, credits: 100 }
  // Empties the record of requests, so the 1 expected below counts nothing from the first attempt.
  asked('')
  ctl.username = 'leo'
  comeBack()
  // What Leo buys himself is his at once.
  purchase.mockResolvedValueOnce({ state: 'success', jws: signed('small'), transactionId: 't2' })
  await topUp.buy('small')
  // Mia's `t1` lay in the queue when Leo came back. One verification and the grant of `t2` alone
  // show that it was not sent in his name.
  expect([asked(verification), grants.map(({ id }) => id)]).toEqual([1, ['apple:t2']])
  // Finishing Leo's purchase emptied the whole queue, so Mia's has to be put back before she
  // returns.
  arrive(bought)
  ctl.username = 'mia'
  comeBack()
  await vi.waitFor(() => expect(left()).toBe(0))
  expect(grants.map(({ id }) => id)).toEqual(['apple:t2', 'apple:t1'])
})

test.each([
  ['while somebody looks', false],
  ['while nobody looks', true],
])('a purchase that has to be approved %s is told to have arrived', async (_, isLeft) => {
  const { ctl, topUp, turnAway, purchase } = await begin()
  purchase.mockResolvedValueOnce({ state: 'pending' })
  await topUp.buy('small')
  expect(topUp.snapshot().note).toMatchObject({ ok: true, waits: true })
  if (isLeft) turnAway()
  // The id is not one that this page has bought: a grant within the same scope is enough to end
  // the wait. In the second row it comes after the last subscriber has gone.
  announceCredits(ctl, 'apple:t2', 100)
  expect(topUp.snapshot().note).toMatchObject({ ok: true })
  expect(topUp.snapshot().note?.waits).toBeUndefined()
})

test('a purchase left from before is credited as soon as somebody is signed in', async () => {
  const { ctl, grants, restoreLink } = testPayer({ [verification]: { credited: true, credits: 100 } })
  ctl.username = ''
  const finish = vi.fn(async () => {})
  const unfinished = vi.fn(async () => ({ transactions: [bought] }))
  const addListener = async () => ({ remove: async () => {} })
  const store: Partial<StoreKitPlugin> = { addListener, finish, unfinished }
  startStoreKitListener(ctl, store as StoreKitPlugin)
  await vi.waitFor(() => expect(unfinished).toHaveBeenCalled())
  // One turn of the timers lets promises that are already under way settle, so that `finish` not
  // being called means something.
  await new Promise((resolve) => setTimeout(resolve))
  expect(finish).not.toHaveBeenCalled()
  ctl.username = 'mia'
  // The account has to be set first, because the listener looks at it when the link is back.
  restoreLink()
  await vi.waitFor(() => expect(finish).toHaveBeenCalledWith({ transactionId: 't1' }))
  expect(grants).toHaveLength(1)
})
