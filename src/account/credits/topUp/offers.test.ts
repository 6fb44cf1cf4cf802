/*
 * Checks the plain functions that read packages, format their prices, pick the height of their
 * pictures and decide which payment addresses may be opened. None of them asks a relay here: rows,
 * browsers and page locations are handed in as literal values.
 */
import { expect, test } from 'vitest'
import { boardsOf, pricedProducts, readTiers, tierPriceText } from './offers.ts'
import { payableUrl } from './payableUrl.ts'
import { wechatPageUrl } from './wechatRoads.ts'

test('a broken package takes down its own row only', () => {
  // Neither null nor a row without credits passes readOffer. The bonus of 'b' is no number, which
  // costs it only the bonus, read as 0.
  const tiers = readTiers([null, { id: 'a' }, { id: 'b', credits: 10, bonusPct: 'x', priceCents: 990 }])
  expect(tiers).toMatchObject([{ id: 'b', credits: 10, bonusPct: 0, priceCents: 990 }])
  expect(readTiers('none')).toEqual([])
})

test('only what the App Store has a price for is sold, in the relay’s order', () => {
  const listed = [
    { id: 'b', credits: 2 },
    { id: 'x', credits: 3 },
    { id: 'a', credits: 1 },
  ]
  // Listed in another order than the relay's and without 'x', so the result shows both that 'x' is
  // skipped and that 'b' stays ahead of 'a'.
  const priced = ['a', 'b'].map((id) => ({ id, displayPrice: `¥${id}` }))
  expect(pricedProducts(listed, priced).map(({ id }) => id)).toEqual(['b', 'a'])
})

// A ready text wins over the cents. In the last row Intl.NumberFormat throws on the malformed
// currency code, and the fallback writes 1050 / 100 as 10.5, without a trailing zero.
test.each([
  [{ priceText: 'About $5', priceCents: 1 }, 'About $5'],
  [{ priceCents: 1999, currency: 'usd' }, '$19.99'],
  [{ priceCents: 1050, currency: 'no currency' }, '¥10.5'],
])('the price of %j is %s', (tier, text) => expect(tierPriceText(tier, 'en')).toBe(text))

test('more credits are drawn higher, up to four boards', () => {
  const offers = [50, 10, 10, 20, 30, 40].map((credits) => ({ credits }))
  // Equal amounts count once: below 50 lie 10, 20, 30 and 40, which would make five boards and is
  // cut to four, while both tens get one.
  expect(offers.map(({ credits }) => boardsOf(credits, offers))).toEqual([4, 1, 1, 2, 3, 4])
})

const phone = { userAgent: 'Mozilla/5.0 (Linux; Android 14) Mobile', platform: 'Linux', maxTouchPoints: 5 }
const page = { h5: true, checkoutUrl: 'https://pay.example.org/w' }

// The iPad and the computer differ in their touch points alone.
test.each([
  ['on a phone', phone, page, page.checkoutUrl],
  ['inside WeChat', { ...phone, userAgent: `${phone.userAgent} micromessenger/8` }, page, undefined],
  ['on an iPad', { userAgent: 'Macintosh', platform: 'MacIntel', maxTouchPoints: 5 }, page, page.checkoutUrl],
  ['on a computer', { userAgent: 'Macintosh', platform: 'MacIntel', maxTouchPoints: 0 }, page, undefined],
  ['in plain', phone, { ...page, checkoutUrl: 'http://pay.example.org/w' }, undefined],
])('WeChat’s page %s', (_, browser, capabilities, url) =>
  expect(wechatPageUrl(capabilities, browser)).toBe(url),
)

test('a plain address is opened only when the page itself came from there in plain', () => {
  // A URL has the two fields that payableUrl reads of a location: protocol and origin.
  const at = (href: string) => new URL(href) as unknown as Location
  const url = 'http://localhost:4180/pay'
  expect(payableUrl(url, at('http://localhost:4180/me'))).toBe(url)
  expect(payableUrl(url, at('https://localhost:4180/me'))).toBeUndefined()
  // The port is part of the origin, so another port on the same host counts as another place.
  expect(payableUrl(url, at('http://localhost:5173/me'))).toBeUndefined()
})
