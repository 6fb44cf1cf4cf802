/*
 * Runs the cache page against the real media cache and file index, and checks the arithmetic of
 * shares and sizes on its own. The page tests fill the cache, click through the confirmation sheet
 * and read the result from toasts and from which buttons are enabled.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { fetchImMediaCached, imMediaCacheStats, purgeImMediaCache } from '#files/mediaCaches.ts'
import { clearImFilesIndex, deleteDownloadedFiles, putImFilesEntry } from '#files/relay/downloadedFiles.ts'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { cacheKinds, kindShares, sizeParts } from './cacheKinds.ts'
import { MediaCachePage } from './MediaCachePage.tsx'

// With spy the real functions still run, so files are truly removed from the index unless a test
// overrides a single call.
vi.mock('#files/relay/downloadedFiles.ts', { spy: true })

const ctl = { username: 'ye', account: 'ye', changes: new Changes() } as unknown as MultiNodeController
/**
 * Exact, because many names on this page share the word 清理 and a partial match could find several
 * buttons.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

// The index and the media cache outlive a test, so leftovers would change the counts of the next
// one.
beforeEach(async () => {
  setLocale('zh')
  clearImFilesIndex('ye')
  await purgeImMediaCache()
})

/**
 * Fills the cache the way the app does, through a fetch whose response has exactly the given
 * number of bytes.
 */
const keep = (id: string, kind: 'voice' | 'doc', bytes: number) =>
  fetchImMediaCached(id, kind, async () => new Response(new Uint8Array(bytes)))

test('one kind is cleared and the others stay; everything takes the downloaded files along', async () => {
  await keep('a', 'voice', 3 * 1024)
  await keep('b', 'doc', 1024)
  // Waits until both files are counted, so that the page doesn't start from a half-filled cache.
  await expect.poll(() => imMediaCacheStats().count).toBe(2)
  putImFilesEntry('ye', 'c', { name: '合同.pdf', size: 2048, at: 1, path: 'im-files/x/合同.pdf' })
  await render(<MediaCachePage ctl={ctl} onOpen={() => {}} onBack={() => {}} />)
  // No image was kept, and an empty kind can't be cleared.
  await expect.element(button('清理 图片')).toBeDisabled()

  await button('清理 语音 · 音频').click()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('将从这台手机删除 1 项(3 KB)')
  await button('确认清理').click()
  await expect.element(page.getByText('已清理 3 KB')).toBeVisible()
  await expect.element(button('清理 语音 · 音频')).toBeDisabled()
  await expect.element(button('清理 文档')).toBeEnabled()

  await button('清理全部缓存').click()
  // What is left is the document of 1 KB and the downloaded file of 2 KB: two items, and 3 KB
  // again.
  await expect.element(page.getByRole('dialog')).toHaveTextContent('将从这台手机删除 2 项(3 KB)')
  await button('确认清理').click()
  await expect.element(button('清理全部缓存')).toBeDisabled()
  await expect.element(button('清理 已下载的文件')).toBeDisabled()
})

test('files that the phone doesn’t let go of are still there, and so says the user’s phone', async () => {
  putImFilesEntry('ye', 'c', { name: '合同.pdf', size: 2048, at: 1, path: 'im-files/x/合同.pdf' })
  await render(<MediaCachePage ctl={ctl} onOpen={() => {}} onBack={() => {}} />)
  // Only the next call fails. The index entry stays, so the refresh after the failure counts the
  // file again and its button comes back.
  vi.mocked(deleteDownloadedFiles).mockRejectedValueOnce(new Error('busy'))
  await button('清理 已下载的文件').click()
  await button('确认清理').click()
  await expect.element(page.getByText('操作失败')).toBeVisible()
  await expect.element(button('清理 已下载的文件')).toBeEnabled()
})

test('shares are parts of the whole, also of nothing', () => {
  // Sizes are given in the order of cacheKinds, and the total is their sum, as kindShares expects.
  const stats = (sizes: number[]) => ({
    bytes: sizes.reduce((sum, size) => sum + size, 0),
    byKind: Object.fromEntries(cacheKinds.map(({ id }, at) => [id, { count: 1, bytes: sizes[at] }])) as never,
  })
  // The total is 4, so 1 byte is 25 percent and 2 bytes are 50.
  expect(kindShares(stats([1, 1, 0, 2])).map(({ share }) => share)).toEqual([25, 25, 0, 50])
  // A total of zero must give zeros, not the NaN of 0 / 0.
  expect(kindShares(stats([0, 0, 0, 0])).map(({ share }) => share)).toEqual([0, 0, 0, 0])
})

test.each([
  [0, '0', 'B'],
  [1536, '2', 'KB'],
  [1_572_864, '1.5', 'MB'],
])('%d bytes are %s %s', (bytes, number, unit) => expect(sizeParts(bytes)).toEqual({ number, unit }))
