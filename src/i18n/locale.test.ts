/*
 * Checks how the language is chosen, how texts are looked up, how placeholders and counts are
 * filled in, and what `setLocale` does to storage and to the page. The language is state of the
 * module and outlives a test, so each test starts from English with all tables loaded, and those
 * that need Chinese switch to it themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { counted } from '#shared/text/translate.ts'
import {
  currentLocale,
  fillPlaceholders,
  initialLocale,
  prepareEnglish,
  setLocale,
  tr,
  translateViewerText,
} from './locale.ts'

beforeEach(async () => {
  // Comes first and is awaited, because the load that `setLocale` starts isn't waited for.
  await prepareEnglish()
  setLocale('en')
})

test.each([
  ['nothing stored, a Chinese phone', undefined, 'zh-TW', 'zh'],
  ['nothing stored, Chinese in capitals', undefined, 'ZH-Hans', 'zh'],
  ['nothing stored, another language', undefined, 'fr-FR', 'en'],
  ['no language at all', undefined, undefined, 'en'],
  ['the stored choice wins', 'zh', 'en-US', 'zh'],
  ['an unknown choice is ignored', 'EN', 'zh-CN', 'zh'],
])('%s', (_, stored, preferred, locale) => {
  // The stored value must match exactly, so `EN` is passed over and `zh-CN` decides. The phone's
  // language is lowercased first, which is why `ZH-Hans` counts as Chinese.
  const store = memoryKeyValue(stored ? { 'tovra.locale': stored } : {})
  expect(initialLocale(store, preferred)).toBe(locale)
})

test('a text is looked up whole; a missing one stays Chinese, an empty one is empty', () => {
  // The English of `年` is an empty text. It must survive the lookup, which therefore falls back
  // with `??`; with `||` the Chinese would show.
  expect([tr('查看详情'), tr('年'), tr('没有这句话')]).toEqual(['Show details', '', '没有这句话'])
  setLocale('zh')
  expect(tr('查看详情')).toBe('查看详情')
})

test('a table of its own says nothing beyond its texts', () => {
  // `确定` isn't in this table and comes back unchanged, because a translator bound to one table
  // never asks the others.
  expect([translateViewerText('收起'), translateViewerText('确定')]).toEqual(['Minimize', '确定'])
  setLocale('zh')
  expect(translateViewerText('收起')).toBe('收起')
})

test('values are filled once and as they stand', () => {
  // The `{b}` that comes in with the value of `a` isn't filled again, and `$&` isn't read as a
  // replacement pattern. `{toString}` stays, though objects inherit a member of that name. The two
  // spaces surround the empty `b`.
  expect(fillPlaceholders('{a} {b} {toString}', { a: '{b} $&', b: '' })).toBe('{b} $&  {toString}')
})

test.each([
  ['{n} tasks', { n: 1 }, '1 task'],
  ['{n} tasks · {m} results', { n: 2, m: 1 }, '2 tasks · 1 result'],
  ['{n} more lines', { n: 1 }, '1 more line'],
  ['{n} replies', { n: 1 }, '1 reply'],
  ['Segment {index} lies beyond the end', { index: 1 }, 'Segment 1 lies beyond the end'],
  ['{n} ms', { n: 1 }, '1 ms'],
  ['{name} has no levels', { name: '1' }, '1 has no levels'],
])('English has one of a thing: %s', (text, values, filled) => {
  // The last three rows must keep their wording: a 1 before `lies`, `ms` or `has` doesn't make
  // these words plurals.
  expect(fillPlaceholders(text, values)).toBe(filled)
})

test('one thing is counted without a plural, wherever its word stands alone', () => {
  // The same English entry has to serve both counts, 1 and 2.
  const said = [1, 2].map((count) => counted(count, tr('条新消息')))
  expect([...said, counted(1, tr('条'))]).toEqual(['1 new message', '2 new messages', '1 entry'])
  setLocale('zh')
  expect(counted(1, tr('条新消息'))).toBe('1 条新消息')
})

test('setting the same language again changes nothing', () => {
  const set = vi.fn()
  vi.stubGlobal('localStorage', { setItem: set, getItem: () => null })
  // English is already set by `beforeEach`, so this returns before it writes anything.
  setLocale('en')
  expect(set).not.toHaveBeenCalled()
  setLocale('zh')
  expect([set.mock.calls[0], currentLocale()]).toEqual([['tovra.locale', 'zh'], 'zh'])
  vi.unstubAllGlobals()
})

test('the page itself speaks the language, too', () => {
  const page = { documentElement: { lang: '' }, title: '' }
  // Works after the module has loaded, because `document` is looked up anew at each change of
  // language.
  vi.stubGlobal('document', page)
  setLocale('zh')
  expect(page).toEqual({ documentElement: { lang: 'zh-CN' }, title: 'Pemberlo · 手机接力' })
  setLocale('en')
  expect(page).toEqual({ documentElement: { lang: 'en' }, title: 'Pemberlo · Phone relay' })
  // Takes the stub away, so that later changes of language don't write to this object.
  vi.unstubAllGlobals()
})
