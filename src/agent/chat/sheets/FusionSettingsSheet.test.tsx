/*
 * Plays through the fusion sheet with real settings and a faked computer. It switches fusion on,
 * picks too few models, then as many as are allowed, swaps one for another and goes back. The last
 * command to the computer must then carry the final choice.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import { FusionSettings } from '../session/FusionSettings.ts'
import { FusionSettingsSheet } from './FusionSettingsSheet.tsx'

setLocale('zh')

test('two or three models deliberate, and what was chosen is saved as the sheet closes', async () => {
  // Four options are one more than can be chosen, which leaves a row to be disabled. They are
  // shown because hostedModels is empty below.
  const localOptions = ['甲', '乙', '丙', '丁'].map((model) => ({ model }))
  const hostCommand = vi.fn(async (method: string, _: object) =>
    method === 'fusion.get' ? { supported: true, localOptions } : {},
  )
  const binding = { id: 's', world: 'code', worldParams: {}, hostCommand } as unknown as ConversationBinding
  const fusion = new FusionSettings(binding, {} as ConversationNotices)
  const ctl = { changes: new Changes(), hostedModels: [] } as unknown as MultiNodeController
  await render(<FusionSettingsSheet ctl={ctl} chat={{ fusion } as unknown as ConversationCoordinator} />)
  // The sheet renders nothing until the settings are opened.
  fusion.openFusionSettings()

  const row = (name: string) => page.getByRole('button', { name, exact: true })
  await page.getByRole('switch').click()
  await row('甲').click()
  await expect.element(page.getByText('至少选择 2 个模型才会生效。')).toBeVisible()
  // With these two, three models are chosen and the fourth is locked.
  for (const name of ['乙', '丙']) await row(name).click()
  await expect.element(row('丁')).toBeDisabled()
  // Giving up one choice frees a place, so the fourth can be taken and the first is locked in its
  // turn.
  await row('甲').click()
  await row('丁').click()
  await expect.element(row('甲')).toBeDisabled()
  expect(dispatchBack()).toBe(true)
  // The models are saved in the order in which they were chosen.
  const models = ['乙', '丙', '丁'].map((model) => ({ model }))
  // Saving happens asynchronously after the back step, hence the polling. The rounds were never
  // touched here, so 3 is the value the settings had by themselves.
  await expect
    .poll(() => hostCommand.mock.lastCall)
    .toEqual(['fusion.set', { sessionId: 's', fusion: { models, maxRounds: 3 } }])
  await expect.element(row('丁')).not.toBeInTheDocument()
})
