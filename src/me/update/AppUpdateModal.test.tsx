import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { AppUpdate } from './AppUpdate.ts'
import { AppUpdateModal } from './AppUpdateModal.tsx'

const made = vi.hoisted(() => ({ update: undefined as unknown }))
vi.mock('./appUpdateFor.ts', () => ({ appUpdateFor: () => made.update }))

test.each([
  ['can be put off', false],
  ['can’t be put off when it is forced', true],
])('a new version %s', async (_, force) => {
  setLocale('zh')
  const ctl = new MultiNodeController()
  vi.spyOn(ctl, 'checkAppUpdate').mockResolvedValue({ version: '9.0.0', force })
  made.update = new AppUpdate({
    ctl,
    clock: systemClock,
    platform: 'android',
    readVersion: async () => '3.3.1',
    onAppActiveChange: () => () => {},
    install: async () => {},
    open: () => {},
  })
  await render(<AppUpdateModal ctl={ctl} />)
  const offer = page.getByRole('dialog')
  await expect.element(offer).toHaveTextContent('v3.3.1 → v9.0.0')
  expect(page.getByRole('button', { name: '稍后再更' }).query() === null).toBe(force)
  expect(dispatchBack()).toBe(true)
  if (force) await expect.element(page.getByRole('button', { name: '立即更新' })).toBeEnabled()
  else await expect.element(offer).not.toBeInTheDocument()
})
