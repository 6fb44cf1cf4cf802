/*
 * Checks the pure functions of shareContent.ts with tables of inputs and expected results; nothing
 * is rendered.
 */
import { expect, test } from 'vitest'
import type { ResultShare } from '#shared/results/resultShare.ts'
import {
  resultItemCategory,
  shareExcerpt,
  shareKindLabel,
  shareLinkHost,
  withoutKeys,
} from './shareContent.ts'

/**
 * Stands in for the translator: without a second text it returns the Chinese one, which is why 链接
 * is expected below among English labels.
 */
const english = (chinese: string, own = chinese) => own
const file = (name: string) => ({ kind: 'file' as const, attachment: { name } })

// Tone and label are checked together because they can differ: a.pdf has the tone of a file but
// the label of a document. a.XLSX shows that case doesn't matter.
test.each<[Pick<ResultShare, 'attachment' | 'kind'>, string, string]>([
  [{ kind: 'text' }, 'text', 'Note'],
  [{ kind: 'link' }, 'link', '链接'],
  [{ kind: 'video' }, 'media', '视频'],
  [file('a.XLSX'), 'sheet', 'Sheet'],
  [file('a.pdf'), 'file', 'Document'],
  [file('a.zip'), 'file', '文件'],
])('%j', (share, tone, label) => {
  expect(resultItemCategory(share)).toBe(tone)
  expect(shareKindLabel(share, english)).toBe(label)
})

test.each([
  ['## 老会员\n**半价** 见 [这里](https://a.cn)', '老会员 半价 见 这里'],
  ['![图](a.png) `x` ```\ncode\n``` ~~旧~~', '图 x 旧'],
  [
    '涨了，**湖滨最快**。\n\n| 店 | 本周 |\n| --- | ---: |\n| 湖滨 | 4210 |',
    '涨了，湖滨最快。 店 本周 湖滨 4210',
  ],
  ['', ''],
])('the excerpt of %j', (markdown, excerpt) => expect(shareExcerpt(markdown)).toBe(excerpt))

test.each([
  ['https://www.a.cn:8080/x', 'a.cn'],
  ['nonsense', 'nonsense'],
  [undefined, ''],
])('the host of %s', (url, host) => expect(shareLinkHost(url)).toBe(host))

test('a key that another app has passed on isn’t shown', () => {
  const share = { resultId: 'r', conv: 'g:1', kind: 'link', title: 'https://a.cn/?token=1' } as const
  // The title is nothing but the address, so it shrinks to the host. That is no full address any
  // more, so url comes out empty, and toEqual treats undefined like a missing field.
  expect(withoutKeys({ ...share, url: share.title })).toEqual({ ...share, title: 'a.cn' })
})
