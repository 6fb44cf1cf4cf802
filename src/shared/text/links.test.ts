/*
 * Checks which links are found in running text and when a message counts as nothing but one link.
 * The second question builds on the first: the link found is compared with the trimmed text.
 */
import { expect, test } from 'vitest'
import { extractUrls, isBareUrlMessage, singleUrlOf } from './links.ts'

// The address ends before a Chinese character, so of "(密码1234)" only "(" is matched, and it goes
// as a bracket without its other half; the pair in "b_(c)" stays. Repeated and unreadable
// addresses take no place among the three allowed by default.
test.each([
  ['see https://a.example/x).', ['https://a.example/x']],
  ['看https://a.example/路径', ['https://a.example/']],
  ['**https://a.example** "http://b.example"', ['https://a.example', 'http://b.example']],
  ['https://a.example https://a.example,', ['https://a.example']],
  ['https://a.example/1 http://[bad https://a.example/2', ['https://a.example/1', 'https://a.example/2']],
  ['http://a.b http://c.d http://e.f http://g.h', ['http://a.b', 'http://c.d', 'http://e.f']],
  ['https://!!! ftp://a.example', []],
  ['点https://a.example/88～', ['https://a.example/88']],
  ['打开“https://a.example/12”填写', ['https://a.example/12']],
  ['进群https://a.example/88👍🏻 https://a.example/89❤️', ['https://a.example/88', 'https://a.example/89']],
  [
    'https://a.example/s/1(密码1234) https://a.example/s/2[码 12]',
    ['https://a.example/s/1', 'https://a.example/s/2'],
  ],
  ['(https://a.example/b_(c)), [https://a.example/d]', ['https://a.example/b_(c)', 'https://a.example/d']],
  ['https://a.example/café–bar', ['https://a.example/café–bar']],
  [
    'https://a.example/1,https://a.example/2;http://b.example',
    ['https://a.example/1', 'https://a.example/2', 'http://b.example'],
  ],
])('%j holds %j', (text, urls) => expect(extractUrls(text)).toEqual(urls))

test('all links come without a limit', () =>
  expect(extractUrls('http://a.b http://c.d http://e.f http://g.h', Number.POSITIVE_INFINITY)).toHaveLength(
    4,
  ))

// A full stop behind the link is enough to fail: it is taken off the address found, which then
// differs from the text.
test.each([
  [' https://a.example/x ', 'https://a.example/x'],
  ['https://a.example/x.', undefined],
  ['go https://a.example/x', undefined],
  ['https://a.example https://b.example', undefined],
  ['ftp://a.example', undefined],
])('the one link of %j is %s', (text, url) => {
  expect(singleUrlOf(text)).toBe(url)
  // Both ways must agree, though here up to three links are looked for and in singleUrlOf two: a
  // second one already rules it out.
  expect(isBareUrlMessage(text, extractUrls(text))).toBe(url !== undefined)
})
