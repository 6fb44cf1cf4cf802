/*
 * Draws the prompts in a real browser and follows them from appearing to being put off. The
 * platform's answers are mocked, but snoozes and the mark of dismissal go through the real
 * storage, which is what a second drawing relies on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AddToHomeScreenPrompt } from './AddToHomeScreenPrompt.tsx'
import { BackgroundPermissionPrompt } from './BackgroundPermissionPrompt.tsx'
import { NotificationPermissionPrompt } from './NotificationPermissionPrompt.tsx'

const phone = vi.hoisted(() => ({ runsInBackground: false }))

vi.mock('#platform/plugins/backgroundService.ts', async (original) => ({
  ...(await original<object>()),
  isBatteryOptimizationExempt: async () => phone.runsInBackground,
  areNotificationsBlocked: async () => true,
}))

// The browser running the tests is a desktop one, to which the invitation wouldn't be shown.
vi.mock('./homeScreen.ts', async (original) => ({ ...(await original<object>()), isPhone: () => true }))

// Snoozes from one test would otherwise silence the prompts of the next.
beforeEach(() => {
  phone.runsInBackground = false
  localStorage.clear()
})

const prompts = (
  <>
    <BackgroundPermissionPrompt />
    <NotificationPermissionPrompt />
  </>
)

test('a first start asks for one permission after the other, and the next one for none', async () => {
  const page = await render(prompts)
  const sheet = page.getByRole('dialog')
  await expect.element(sheet).toHaveAccessibleName('保持后台连接')
  // Both prompts want to be shown by now, but the second waits for its turn until the first has
  // gone.
  expect(sheet.elements()).toHaveLength(1)
  await page.getByRole('button', { name: '知道了' }).click()
  await expect.element(sheet).toHaveAccessibleName('打开通知')
  await page.getByRole('button', { name: '以后再说' }).click()
  await page.unmount()
  await render(prompts)
  // Lets the mocked checks, which answer at once, finish before the absence of a sheet is judged.
  await new Promise((resolve) => setTimeout(resolve))
  expect(sheet.query()).toBeNull()
})

test('the request for a permission goes once that was given in the settings', async () => {
  const page = await render(<BackgroundPermissionPrompt />)
  await expect.element(page.getByRole('dialog')).toBeVisible()
  phone.runsInBackground = true
  // Stands for coming back from the settings, since the prompt asks again only on this event.
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

/** Draws it once the time has come for an invitation. */
async function invite() {
  // Only `setTimeout` is faked, and just until the invitation's delay has been run through;
  // waiting for elements needs the real one.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const page = await render(<AddToHomeScreenPrompt />)
  vi.runAllTimers()
  vi.useRealTimers()
  return page
}

test('whoever has been invited to the home screen isn’t invited again', async () => {
  const page = await invite()
  await page.getByRole('button', { name: '知道了' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await page.unmount()
  await invite()
  // An absence can't be waited for, so a sheet gets twenty turns of the event loop to appear.
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  expect(page.getByRole('dialog').query()).toBeNull()
})
