/*
 * Checks which registered card answers the shared consent store, and that no card means no.
 */
import { expect, test, vi } from 'vitest'
import { aiConsentStore, registerConsentPrompt } from './aiConsent.ts'

test('whoever shows the card last is asked; without a card the answer is no', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await aiConsentStore.askOnce()).toBe(false)
  expect(warn).toHaveBeenCalledWith('[ai-consent] 同意卡没有挂上,按「暂不」处理')

  const removeOld = registerConsentPrompt(async () => false)
  const removeNew = registerConsentPrompt(async ({ title }) => title === '使用 AI 前请知悉')
  // Taking the old card away after the new one registered must not clear the new one.
  removeOld()
  expect(await aiConsentStore.askOnce()).toBe(true)
  removeNew()
  expect(await aiConsentStore.askOnce()).toBe(false)
})
