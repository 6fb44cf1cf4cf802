import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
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
  const store = memoryKeyValue(stored ? { 'tovra.locale': stored } : {})
  expect(initialLocale(store, preferred)).toBe(locale)
})

test('a text is looked up whole; a missing one stays Chinese, an empty one is empty', () => {
  expect([tr('查看详情'), tr('年'), tr('没有这句话')]).toEqual(['Show details', '', '没有这句话'])
  setLocale('zh')
  expect(tr('查看详情')).toBe('查看详情')
})

test('a table of its own says nothing beyond its texts', () => {
  expect([translateViewerText('收起'), translateViewerText('确定')]).toEqual(['Minimize', '确定'])
  setLocale('zh')
  expect(translateViewerText('收起')).toBe('收起')
})

test('values are filled once and as they stand', () => {
  expect(fillPlaceholders('{a} {b} {toString}', { a: '{b} $&', b: '' })).toBe('{b} $&  {toString}')
})

test('setting the same language again changes nothing', () => {
  const set = vi.fn()
  vi.stubGlobal('localStorage', { setItem: set, getItem: () => null })
  setLocale('en')
  expect(set).not.toHaveBeenCalled()
  setLocale('zh')
  expect([set.mock.calls, currentLocale()]).toEqual([[['tovra.locale', 'zh']], 'zh'])
  vi.unstubAllGlobals()
})
