/*
 * Checks the helpers for amounts, texts and visibility with tables, then drives a real `Referral`
 * store against `testRelay`. The store tests swap entries of `replies` between calls, so that the
 * relay changes its mind midway, and look at the snapshot, at the returned text and at how often a
 * route was asked.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testRelay } from '#relay/testRelay.ts'
import { Referral } from './Referral.ts'
import {
  formatReferralAmount,
  hasRedeemableEarnings,
  referralEntryVisible,
  referralLedgerText,
  referralRedeemableCredits,
} from './referralAmounts.ts'
import { type ReferralLedgerRow, readReferralSummary } from './referralRecords.ts'

// The store takes its texts from the global locale, and the expected ones are Chinese.
setLocale('zh')
afterEach(() => {
  vi.unstubAllGlobals()
})

/**
 * The space and the capitals are meant to be there: the code is trimmed and lowercased before its
 * symbol is looked up.
 */
const usd = { zh: false, fx: { currency: ' USD', cnyPerUnit: 7.2 } }

// For -5 fen, 5 / 7.2 is about 0.69 and rounds to one cent, with the sign before the symbol. A
// currency without a symbol shows its code, a rate of 0 falls back to yuan, and NaN counts as 0.
test.each([
  [720, {}, '¥7.20'],
  [720, { ...usd, zh: true }, '¥7.20'],
  [720, usd, '$1.00'],
  [-5, usd, '-$0.01'],
  [800, { zh: false, fx: { currency: 'chf', cnyPerUnit: 8 } }, 'CHF 1.00'],
  [12_345_678, { zh: false, fx: { currency: 'usd', cnyPerUnit: 0 } }, '¥123456.78'],
  [Number.NaN, {}, '¥0.00'],
])('%d fen with %j are %s', (cents, options, text) => expect(formatReferralAmount(cents, options)).toBe(text))

// 1 fen at 50 credits per yuan makes 1 * 50 / 100 = 0.5, which is rounded down to 0.
test('earnings below a credit can’t be redeemed', () => {
  expect(referralRedeemableCredits(1, 50)).toBe(0)
  expect(hasRedeemableEarnings({ balanceCents: 1, creditsPerYuan: 50 })).toBe(false)
  expect(referralRedeemableCredits(1999, 100)).toBe(1999)
})

// The translator hands back its Chinese key. Without `fromUsername` the row falls back to a
// general word for the friend.
test.each<[Partial<ReferralLedgerRow>, string]>([
  [{ kind: 'redeem' }, '兑换积分'],
  [{ kind: 'redeem', note: 'For the team' }, 'For the team'],
  [{ kind: 'earn', baseRmb: 50, ratePct: 10 }, '下级用户 充值 ¥50 · 10%'],
])('%j reads "%s"', (row, text) =>
  expect(referralLedgerText(row as ReferralLedgerRow, (chinese) => chinese)).toBe(text),
)

// Without a summary only the iPhone hides the entry. With one, `enabled` must hold everywhere, and
// `iosVisible` counts on the iPhone alone.
test.each([
  [false, undefined, true],
  [true, undefined, false],
  [true, { enabled: true, iosVisible: false }, false],
  [true, { enabled: true, iosVisible: true }, true],
  [false, { enabled: false, iosVisible: true }, false],
])('on an iPhone: %s, told %j, the way there shows: %s', (isIos, summary, isVisible) =>
  expect(referralEntryVisible(isIos, summary)).toBe(isVisible),
)

/**
 * `fetchHosted` is replaced by a mock, so that a test can see whether the balance was asked for.
 */
function openReferral(told: Parameters<typeof testRelay>[1]) {
  const { ctl, ...relay } = testRelay('mia', told)
  const fetchHosted = vi.fn(async () => {})
  const referral = new Referral(signedInTo(Object.assign(ctl, { fetchHosted })))
  return { ...relay, referral, fetchHosted }
}

/**
 * Three friends are counted but one is listed by default, so `hasMore` holds and a next page can
 * be asked for.
 */
const summary = (balanceCents: number, invited = 1) => ({
  enabled: true,
  balanceCents,
  creditsPerYuan: 100,
  invitedCount: 3,
  invited: Array.from({ length: invited }, (_, at) => ({ username: `u${at}`, at })),
})

test('more friends are appended, and a fresh summary begins anew', async () => {
  const { referral, count, replies } = openReferral({
    'GET /app/referral/me': summary(0),
    'GET /app/referral/invited': { rows: [{ username: 'x' }, null, { username: 'y' }] },
  })
  await referral.load()
  // The second call finds `isLoadingMore` already set, since the first sets it before it waits.
  // One request brings two usable rows, and the null is dropped.
  await Promise.all([referral.loadMore('invited'), referral.loadMore('invited')])
  expect(referral.snapshot().invited.map(({ username }) => username)).toEqual(['u0', 'x', 'y'])
  // Now 3 of 3 are there, so nothing is asked.
  await referral.loadMore('invited')
  expect(count('GET /app/referral/invited')).toBe(1)
  await referral.load()
  expect(referral.snapshot().invited).toHaveLength(1)
  let answer = (_: object) => {}
  // Holds the page back until a newer summary has arrived. The page then belongs to an older
  // summary and is thrown away, which leaves the one row of the new one.
  replies['GET /app/referral/invited'] = () => new Promise<object>((resolve) => (answer = resolve))
  const late = referral.loadMore('invited')
  await referral.load()
  answer({ rows: [{ username: 'x' }] })
  await late
  expect(referral.snapshot().invited).toHaveLength(1)
})

test.each([
  ['when the answer is lost', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['when the browser has asked once more', () => 409],
])('everything is redeemed once, also %s', async (_, answer) => {
  const { referral, replies, count } = openReferral({ 'GET /app/referral/me': summary(1999) })
  await referral.load()
  // Here the summary still shows 1999 fen after the failure, so nothing was redeemed and the error
  // is told.
  replies['POST /app/referral/redeem'] = () => Promise.reject(new TypeError('Failed to fetch'))
  expect(await referral.redeem()).toBe('网络错误: Failed to fetch')
  replies['POST /app/referral/redeem'] = () => {
    // The relay has booked it although the answer is an error. The summary read afterwards shows
    // 0, so the store reports success and works out 1,999 from the summary it held before.
    replies['GET /app/referral/me'] = summary(0)
    return answer()
  }
  count('')
  // The second call returns undefined because the first is still under way.
  expect(await Promise.all([referral.redeem(), referral.redeem()])).toEqual(['已兑换 1,999 积分', undefined])
  expect(count('POST /app/referral/redeem')).toBe(1)
})

test('after redeeming the balance is read anew, and so is the summary until that has worked', async () => {
  const { referral, replies, fetchHosted } = openReferral({
    'GET /app/referral/me': summary(1999),
    'POST /app/referral/redeem': { credits: 1999 },
  })
  await referral.load()
  expect(fetchHosted).not.toHaveBeenCalled()
  // The redeeming works but the summary can't be read: the text comes from the reply's own
  // `credits`, and the old summary is marked as outdated.
  replies['GET /app/referral/me'] = 503
  expect(await referral.redeem()).toBe('已兑换 1,999 积分')
  expect(fetchHosted).toHaveBeenCalledOnce()
  expect(referral.snapshot().isOutdated).toBe(true)
  replies['GET /app/referral/me'] = summary(0)
  await referral.load()
  expect(referral.snapshot()).toMatchObject({ isOutdated: false, summary: { balanceCents: 0 } })
})

test('a summary without its flag is none', () => {
  expect(readReferralSummary({ balanceCents: 1 })).toBeUndefined()
  // Of the three entries only the one with an id is kept.
  expect(readReferralSummary({ enabled: true, ledger: [{ id: 1 }, {}, null] })?.ledger).toHaveLength(1)
})
