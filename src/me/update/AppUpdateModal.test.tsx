/*
 * Renders the update offer and the download display in a browser page and checks when the user can
 * get past them. The first test gives a real AppUpdate stubbed platform functions, hands it to the
 * modal through the mocked appUpdateFor, and covers forced or not, downloading or not. The second
 * test uses a bare object instead, because there only the calls of watch and of the function it
 * returns matter.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack, PaneActiveContext } from '#ui/layers/back.ts'
import { AppUpdate } from './AppUpdate.ts'
import { AppUpdateModal } from './AppUpdateModal.tsx'
import { DownloadProgress } from './DownloadProgress.tsx'

/**
 * Vitest moves vi.mock above the imports, so the holder its factory reads has to be hoisted too. A
 * test case fills in the update before it renders.
 */
const made = vi.hoisted(() => ({ update: undefined as unknown }))
vi.mock('./appUpdateFor.ts', () => ({ appUpdateFor: () => made.update }))

test.each([
  ['can be put off', false, false],
  ['can be put off while it is downloaded', false, true],
  ['can’t be put off when it is forced', true, false],
  ['can’t be put off while it is downloaded when it is forced', true, true],
])('a new version %s', async (_, force, isDownloading) => {
  setLocale('zh')
  const ctl = new MultiNodeController()
  vi.spyOn(ctl, 'checkAppUpdate').mockResolvedValue({
    version: '9.0.0',
    url: 'https://relay.example.org/app.apk',
    force,
  })
  made.update = new AppUpdate({
    ctl,
    clock: systemClock,
    platform: 'android',
    readVersion: async () => '3.3.1',
    onAppActiveChange: () => () => {},
    // This promise stays pending, so the download is still under way whenever the test looks at
    // the buttons.
    install: () => new Promise(() => {}),
    open: () => {},
    tell: () => {},
  })
  await render(<AppUpdateModal ctl={ctl} />)
  const offer = page.getByRole('dialog')
  await expect.element(offer).toHaveTextContent('v3.3.1 → v9.0.0')
  if (isDownloading) await page.getByRole('button', { name: '立即更新' }).click()
  const main = page.getByRole('button', { name: isDownloading ? '下载中…' : '立即更新' })
  await expect.element(main).toBeVisible()
  const putOff = page.getByRole('button', { name: isDownloading ? '后台下载' : '稍后再更' })
  expect(putOff.query() === null).toBe(force)
  // Back counts as handled in both cases; whether the offer closes is what differs.
  expect(dispatchBack()).toBe(true)
  if (force) await expect.element(main).toBeVisible()
  else await expect.element(offer).not.toBeInTheDocument()
})

test('only a tab that is shown counts as a place that tells of a download', async () => {
  const leave = vi.fn()
  const view = {}
  const update = { subscribe: () => () => {}, snapshot: () => view, watch: vi.fn(() => leave) }
  const tab = (isShown: boolean) => (
    <PaneActiveContext value={isShown}>
      <DownloadProgress update={update as unknown as AppUpdate} />
    </PaneActiveContext>
  )
  const { rerender } = await render(tab(false))
  expect(update.watch).not.toHaveBeenCalled()
  await rerender(tab(true))
  // Counted against the calls of watch, not as a fixed number: one watch is open while the tab is
  // shown, and none once it is hidden.
  expect(leave).toHaveBeenCalledTimes(update.watch.mock.calls.length - 1)
  await rerender(tab(false))
  expect(leave).toHaveBeenCalledTimes(update.watch.mock.calls.length)
})
