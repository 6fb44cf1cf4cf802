/*
 * Draws three notices of how something went and checks that each hands its words to announce,
 * which is mocked here.
 */
import type { ReactElement } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { TransferToast } from '#hosts/folders/TransferToast.tsx'
import { setLocale } from '#i18n/locale.ts'
import type { AppUpdate } from '#me/update/AppUpdate.ts'
import { DownloadProgress } from '#me/update/DownloadProgress.tsx'
import type { OaSpecialist } from '#oa/specialist/OaSpecialist.ts'
import { SpecialistNotice } from '#oa/specialist/SpecialistNotice.tsx'
import { announce } from '#ui/announce.ts'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))
setLocale('zh')

/**
 * A store that never changes. snapshot returns the same object each time, as React's
 * useSyncExternalStore requires, and more adds whatever else a component calls.
 */
const storeOf = <View extends object>(view: View, more = {}) => ({
  subscribe: () => () => {},
  snapshot: () => view,
  ...more,
})

const update = storeOf({ message: '下载失败' }, { watch: () => () => {} }) as unknown as AppUpdate
const specialist = storeOf({ isWaiting: false, notice: '没有找到电脑' }) as unknown as OaSpecialist

test.each<[string, () => ReactElement, string]>([
  ['a file from a computer', () => <TransferToast text="保存失败" />, '保存失败'],
  ['a new version', () => <DownloadProgress update={update} />, '下载失败'],
  [
    'the way to the office’s assistant',
    () => <SpecialistNotice specialist={specialist} onClose={() => {}} />,
    '没有找到电脑',
  ],
])('how it went with %s is heard without the screen', async (_, news, words) => {
  await render(news())
  // The mock isn't cleared between rows, so the last call is compared; each row expects other
  // words, so an earlier row's call can't satisfy it.
  expect(announce).toHaveBeenLastCalledWith(expect.stringContaining(words))
})
