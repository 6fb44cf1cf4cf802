import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import { officialProviderId } from '#shared/models/hostedModels.ts'
import { type Im, ImContext } from '../../Im.ts'
import { ColleagueSettings } from './ColleagueSettings.tsx'

setLocale('zh')

test.each([
  ['which the computer has, isn’t chosen anew', undefined, 0],
  ['is chosen once more after another choice had no answer', '电脑端无响应', 1],
])('the model of a colleague %s', async (_, error, times) => {
  const model = { providerId: officialProviderId, model: 'sail' }
  const selectSessionModel = vi.fn(async () => {})
  const ctl = {
    ...testReach().ctl,
    balance: 0,
    command: async () => ({}),
    getSessionModel: () => model,
    hostedModels: [{ id: 'sail', label: '帆' }],
    hosts: [],
    selectSessionModel,
    sessionModelError: () => error,
    sessionModelPending: () => false,
    watchHost: () => () => {},
  }
  const messaging = { sending: { trackGroupModelSave() {} } }
  await render(
    <ImContext value={{ ctl, messaging } as unknown as Im}>
      <ColleagueSettings name="小满" host="mac" sessionId="s" conv="g" />
    </ImContext>,
  )
  await page.getByRole('button', { name: /^模型/ }).click()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('button', { name: /帆/ }).first().click()
  await expect.element(sheet).not.toBeInTheDocument()
  expect(selectSessionModel).toHaveBeenCalledTimes(times)
})
