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
  await expect.poll(() => scan.mock.calls.length).toBe(2)

  scan.mockRejectedValue(new Error('忙'))
  await shown.rerender(pill(true))
  await shown.rerender(pill(false))
  await expect.poll(() => scan.mock.calls.length).toBe(3)
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(page.getByRole('dialog').elements()).toHaveLength(1)

  // Those of another folder don't.
  await shown.rerender(pill(false, '/other'))
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('a film whose way broke off comes once the computer is back', async () => {
  const { ctl: reach, go } = testReach()
  const film = '/film/a.mp4'
  let isLinked = false
  const command = async (method: string) => {
    if (method === 'artifacts.scan') return [{ dir: '/film', name: 'Film', videos: [film] }]
    if (!isLinked) throw new RelayLinkError('连接已断开')
    return method === 'fs.stat' ? { size: 1, mediaType: 'video/mp4' } : { bytes: 1, dataBase64: 'AA==' }
  }
  const ctl = { ...reach, command } as unknown as MultiNodeController
  await render(<VideoWorksPill ctl={ctl} host="mac" cwd="/" running={false} />)
  await page.getByRole('button', { name: /^作品/ }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent('加载中')
  go('no link')
  isLinked = true
  go('there')
  await expect.poll(() => document.querySelector('video')?.src).toMatch(/^blob:/)
})
