/*
 * Runs the pill in a real browser against a faked controller, whose command method stands for the
 * computer. The first test counts the scans and lets one fail, to see what stays on the screen.
 * The others break the way to the film's file and follow the retries of useHostFile up to a film
 * or the note that replaces it.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { RelayLinkError } from '#relay/errors.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { VideoWorksPill } from './VideoWorksPill.tsx'

setLocale('zh')

test('a video that somebody watches stays when the computer can’t be asked again', async () => {
  const scan = vi.fn(async (): Promise<unknown> => [{ dir: '/film', name: 'Film' }])
  const command = (method: string) => (method === 'artifacts.scan' ? scan() : new Promise(() => {}))
  const ctl = { ...testReach().ctl, command } as unknown as MultiNodeController
  const pill = (running: boolean, cwd = '/') => (
    <VideoWorksPill ctl={ctl} host="mac" cwd={cwd} running={running} />
  )
  const shown = await render(pill(false))
  await page.getByRole('button', { name: /^作品/ }).click()
  // One scan comes from mounting, the second from opening the dialog, since the pill scans again
  // when that changes.
  await expect.poll(() => scan.mock.calls.length).toBe(2)

  // From here on scans fail. Going to running and back sets off the third, because nothing is
  // scanned while the assistant works.
  scan.mockRejectedValue(new Error('忙'))
  await shown.rerender(pill(true))
  await shown.rerender(pill(false))
  await expect.poll(() => scan.mock.calls.length).toBe(3)
  // The poll above proves only that the scan was called. The pause gives its failure time to reach
  // the pill, which might otherwise still show the dialog merely because nothing had arrived.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(page.getByRole('dialog').elements()).toHaveLength(1)

  // Those of another folder don't.
  await shown.rerender(pill(false, '/other'))
  // The scan fails here too, but the projects kept belong to '/', not to '/other', so the pill
  // empties its list and vanishes together with the dialog.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

/** Somebody looks at a film while the way to its computer is broken. */
async function filmWithoutLink() {
  const { ctl: reach, go } = testReach()
  // An object, so that a test can mend the way after this function has returned and the command
  // above it sees the change.
  const link = { isThere: false }
  const command = async (method: string) => {
    if (method === 'artifacts.scan') return [{ dir: '/film', name: 'Film', videos: ['/film/a.mp4'] }]
    if (!link.isThere) throw new RelayLinkError('连接已断开')
    return method === 'fs.stat' ? { size: 1, mediaType: 'video/mp4' } : { bytes: 1, dataBase64: 'AA==' }
  }
  const ctl = { ...reach, command } as unknown as MultiNodeController
  await render(<VideoWorksPill ctl={ctl} host="mac" cwd="/" running={false} />)
  await page.getByRole('button', { name: /^作品/ }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent('加载中')
  return { go, link }
}

test.each([
  ['once the computer is back', true],
  ['although the phone never noticed', false],
])('a film whose way broke off comes %s', async (_, isNoticed) => {
  // The way has to work before 'there' is announced, because that makes the hook read at once.
  // Without the announcement only its timer, a second after the failure, finds the film.
  const { go, link } = await filmWithoutLink()
  if (isNoticed) go('no link')
  link.isThere = true
  if (isNoticed) go('there')
  await expect.poll(() => document.querySelector('video')?.src).toMatch(/^blob:/)
})

test('a film whose way breaks off each time isn’t awaited for ever', async () => {
  // Nothing mends the way here: four tries with a second between them fail, and after about three
  // seconds the note appears.
  await filmWithoutLink()
  await expect.element(page.getByText(/^视频太大/)).toBeVisible()
})
