/*
 * Runs the settings against a played Android phone: one test grants and withdraws the consent, the
 * other unmounts while the question is open. Both read the plug-in calls that the phone has
 * recorded.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android', '?amap=1')
/**
 * Loaded after the phone is set up, since the control picks its plug-in by a platform value that
 * it imports.
 */
const { setLocale } = await import('#i18n/locale.ts')
const { LocationSettings } = await import('./LocationSettings.tsx')
setLocale('zh')

const button = (name: string) => page.getByRole('button', { name })
const calls = (method: string) => phone.calls.filter((call) => call.method === method)

test('network location is switched on with the user’s consent, and off without a question', async () => {
  await render(<LocationSettings />)
  await button('定位设置').click()
  await button('启用网络定位').click()
  await button('Agree').click()
  await expect.element(page.getByText('已更新，重新定位时生效')).toBeVisible()
  await button('关闭网络定位').click()
  await expect.element(button('启用网络定位')).toBeVisible()
  // Still one after both switches: turning off goes through `setConsent`. The count also relies on
  // this test running first, as both share `phone.calls`.
  expect(calls('requestConsent')).toHaveLength(1)
  expect(calls('requestConsent')[0]?.request).toMatchObject({ locale: 'zh', timeout: 25_000 })
})

test('who leaves while the question stands takes it back', async () => {
  const { unmount } = await render(<LocationSettings />)
  await button('定位设置').click()
  await button('启用网络定位').click()
  await expect.element(button('Agree')).toBeVisible()
  await unmount()
  // The last call is this test's own; the cancellation must carry the same id to reach that
  // question.
  const { requestId } = calls('requestConsent').at(-1)!.request as { requestId: string }
  expect(calls('cancel').at(-1)!.request).toEqual({ requestId })
  // The played question outlasts the component, so it is answered here.
  await button('Refuse').click()
})
