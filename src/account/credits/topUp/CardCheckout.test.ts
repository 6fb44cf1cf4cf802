/*
 * Drives CardCheckout with a pretended relay and a page that only records being shown and closed.
 * The path under test runs from the tap, through the session's address, to the question of what
 * became of the payment. A session is asked about until the relay calls it credited or paid, and
 * the counted requests show when that ends.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { CardCheckout } from './CardCheckout.ts'
import type { PayNote } from './payNote.ts'
import { lostAnswer, testPayer } from './testPayer.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

const sessions = 'POST /api/checkout/session'
const confirmation = 'GET /api/checkout/confirm'
const session = { url: 'https://pay.example.org/s1', id: 's1' }

function begin(replies: Parameters<typeof testPayer>[0]) {
  const payer = testPayer({ [sessions]: session, ...replies })
  const page = { show: vi.fn(), close: vi.fn() }
  // Takes the callback for the page's end as its argument, so a test can fetch it from the
  // recorded call and end the page itself.
  const openPage = vi.fn((_onClosed: () => void) => page)
  const notes: PayNote[] = []
  const cards = new CardCheckout(payer.ctl, (note) => notes.push(note), openPage)
  return { ...payer, cards, page, openPage, notes, open: () => cards.open('small', () => true) }
}

test('the page opens on the tap, before the relay has named an address', async () => {
  const { open, openPage, page } = begin({})
  const opening = open()
  // Checked before `opening` is awaited: one page is open and no address has been shown. Browsers
  // tend to block a tab that is opened only after a request has returned.
  expect([openPage.mock.calls.length, page.show.mock.calls.length]).toEqual([1, 0])
  expect(await opening).toBeUndefined()
  expect(page.show).toHaveBeenCalledExactlyOnceWith(session.url)
})

test.each<[string, object, string]>([
  ['an address without encryption', { url: 'http://pay.example.org/s1', id: 's1' }, '创建支付会话失败'],
  ['a script', { url: 'javascript:alert(1)', id: 's1' }, '创建支付会话失败'],
  ['a refusal', { error: 'Not open yet' }, 'Not open yet'],
])('%s is not opened', async (_, reply, text) => {
  const { open, page } = begin({ [sessions]: reply })
  expect(await open()).toEqual({ text, ok: false })
  // The page was opened on the tap, before the reply could be judged, so a refused address has to
  // close it again.
  expect([page.show.mock.calls.length, page.close.mock.calls.length]).toEqual([0, 1])
})

test.each([
  ['no answer', lostAnswer(() => {})],
  ['word of some trouble behind the relay', 502],
  ['the word that nothing is paid yet', { credited: false, paid: false }],
])('a payment is confirmed once, but a question that brought %s is put again', async (_, trouble) => {
  const { cards, open, replies, grants, notes, asked } = begin({ [confirmation]: trouble })
  await open()
  await cards.confirm()
  // None of the three replies says credited or paid, so the session is kept, and neither a note
  // nor a grant comes of it.
  expect([notes, grants]).toEqual([[], []])
  replies[confirmation] = { credited: true, paid: true, credits: 50 }
  asked('')
  // Two calls at once and a third one afterwards make a single request: once the session is
  // credited it is dropped, and there is nothing left to ask about.
  await Promise.all([cards.confirm(), cards.confirm()])
  await cards.confirm()
  expect(asked(confirmation)).toBe(1)
  expect(notes).toEqual([{ text: '充值成功,余额已更新', ok: true }])
  expect(grants).toMatchObject([{ id: 'stripe:s1', credits: 50 }])
})

test('the end of a page over the app is the moment to ask', async () => {
  const { open, openPage, asked } = begin({ [confirmation]: { credited: true, credits: 50 } })
  await open()
  // Ends the page as the browser over the app would. The confirmation it starts is not awaited by
  // the callback, hence the wait below.
  openPage.mock.calls[0]![0]()
  await vi.waitFor(() => expect(asked(confirmation)).toBe(1))
})

test('a payment that the relay has credited by itself is asked about no more, and the balance is read', async () => {
  const { cards, open, ctl, notes, asked } = begin({ [confirmation]: { credited: false, paid: true } })
  const read = vi.spyOn(ctl, 'fetchHosted')
  await open()
  await cards.confirm()
  await cards.confirm()
  // One question, one reading of the balance, no note: `paid` without `credited` drops the session
  // but announces no credits.
  expect([asked(confirmation), read.mock.calls.length, notes]).toEqual([1, 1, []])
})

test('of two payments that were begun, the first one can still be made', async () => {
  const { cards, open, replies, grants } = begin({ [confirmation]: { credited: false, paid: false } })
  await open()
  // The second session gets an id of its own, since sessions are kept by id and an equal one would
  // merge with the first.
  replies[sessions] = { ...session, id: 's2' }
  await open()
  await cards.confirm()
  replies[confirmation] = { credited: true, credits: 50 }
  await cards.confirm()
  // Both sessions survived the unpaid answer, and they are asked about in the order in which they
  // were opened.
  expect(grants).toMatchObject([{ id: 'stripe:s1' }, { id: 'stripe:s2' }])
})
