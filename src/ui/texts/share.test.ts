import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { errorMessageOf, isShareCancelled, systemShare } from './share.ts'

const link = () => Promise.resolve({ url: 'https://example.org' })

test('a second share is refused before it builds anything, and the first goes on', async () => {
  let dismiss = () => {}
  const dismissed = new Promise<void>((resolve) => (dismiss = resolve))
  const share = systemShare(() => dismissed)
  const build = vi.fn(link)
  const first = share(link)
  await expect(share(build)).rejects.toMatchObject({
    code: 'SHARE_BUSY',
    message: '正在处理另一项分享，请稍后重试',
  })
  expect(build).not.toHaveBeenCalled()
  dismiss()
  await expect(first).resolves.toBeUndefined()
})

test('what no tap has brought is shared one after the other, also when a sheet was dismissed', async () => {
  const sheets: { url?: string; dismiss: () => void }[] = []
  const share = systemShare(
    ({ url }) => new Promise((_, reject) => sheets.push({ ...(url && { url }), dismiss: () => reject() })),
  )
  const first = share(link).catch(() => {})
  const others = ['a', 'b'].map((url) => share(async () => ({ url }), undefined, true).catch(() => {}))
  for (const url of ['https://example.org', 'a', 'b']) {
    await settled()
    expect(sheets.map((sheet) => sheet.url)).toEqual([url])
    sheets.pop()!.dismiss()
  }
  await Promise.all([first, ...others])
})

test.each([
  [new Error('Share canceled'), 'SHARE_CANCELLED', '已取消分享'],
  [new DOMException('', 'AbortError'), 'SHARE_CANCELLED', '已取消分享'],
  [new Error("Can't share while sharing is in progress"), 'SHARE_BUSY', '已有系统面板打开，请关闭后重试分享'],
  [new Error('no app'), 'SHARE_FAILED', '无法完成分享，请稍后重试'],
  [undefined, 'SHARE_FAILED', '无法完成分享，请稍后重试'],
])('a sheet that rejects with %s gives %s', async (cause, code, message) => {
  const share = systemShare(() => Promise.reject(cause))
  const failure = await share(link).catch((error: unknown) => error)
  expect(failure).toMatchObject({ code, message, cause })
  expect(isShareCancelled(failure)).toBe(code === 'SHARE_CANCELLED')
})

test('a failed or abandoned preparation opens no sheet and blocks nothing', async () => {
  const open = vi.fn(() => Promise.resolve())
  const share = systemShare(open)
  await expect(share(() => Promise.reject(new Error('disk full')))).rejects.toMatchObject({
    code: 'SHARE_FAILED',
  })
  await expect(share(link, () => true)).rejects.toMatchObject({ code: 'SHARE_CANCELLED', name: 'AbortError' })
  expect(open).not.toHaveBeenCalled()
  await share(link, () => false)
  expect(open).toHaveBeenCalledWith({ url: 'https://example.org' })
})

test.each([
  ['text', 'text'],
  [new Error('why'), 'why'],
  [{ message: 7 }, ''],
  [7, ''],
  [null, ''],
  [undefined, ''],
])('the message of %s is %j', (failure, message) => expect(errorMessageOf(failure)).toBe(message))
