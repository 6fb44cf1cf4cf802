/*
 * Checks which place is chosen for a phone and a file name, and how the outcome is worded. The two
 * small builders make phones that know more or less about themselves, so that missing answers are
 * covered too.
 */
import { expect, test } from 'vitest'
import { androidPlace, type SavingPhone, saveDestinationFor, saveResultText } from './saveResult.ts'

const android = (sdk?: number): SavingPhone => ({ platform: 'android', ...(sdk && { sdk }) })
/**
 * ios() is a phone whose saver said nothing, ios(false) one that saves photos but no other files;
 * the two must not be mixed up.
 */
const ios = (files?: boolean): SavingPhone => ({
  platform: 'ios',
  ...(files !== undefined && { ios: { files } }),
})

// Levels 28 and 29 lie on either side of the first one that saves directly.
test.each<[SavingPhone, string, string]>([
  [{ platform: 'web' }, 'a.png', 'browser'],
  [ios(), 'a.png', 'sheet'],
  [ios(false), 'a.heic', 'album'],
  [ios(false), 'a.pdf', 'sheet'],
  [ios(true), 'a.pdf', 'downloads'],
  [android(28), 'a.png', 'sheet'],
  [android(28), 'a.Apk', 'installer'],
  [android(), 'a.pdf', 'sheet'],
  [android(29), 'a.MKV', 'album'],
  [android(29), 'a.pdf', 'downloads'],
])('on %j %s goes to %s', (phone, name, place) => expect(saveDestinationFor({ ...phone, name })).toBe(place))

const same = (text: string) => text

test('the place of a download is told as the user knows it', () => {
  // The folder's prefix and the last slash go, in either case of letters; a bare folder and a
  // missing path get the same fallback.
  expect(androidPlace('downloads', 'download/Pemberlo/', same)).toBe('下载/Pemberlo')
  expect(androidPlace('downloads', 'Download/', same)).toBe('下载/Pemberlo')
  expect(androidPlace('downloads', undefined, same)).toBe('下载/Pemberlo')
  const saved = { where: 'downloads', name: 'a', shownPath: '下载/x' } as const
  expect(saveResultText(saved, same)).toBe('已保存到 下载/x')
  const sheet = { where: 'sheet', name: 'a', note: 'old-android' } as const
  expect(saveResultText(sheet, same)).toContain('这台设备还不支持')
  expect(saveResultText({ ...sheet, dismissed: true }, same)).toBe('已取消，文件没有保存')
})
