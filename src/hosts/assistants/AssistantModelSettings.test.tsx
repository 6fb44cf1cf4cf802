import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { AssistantModelSettings } from './AssistantModelSettings.tsx'

afterEach(() => setLocale('zh'))

test('what went wrong is told in the language of the user', async () => {
  setLocale('en')
  const command = async () => {
    throw new Error('该电脑已离线')
  }
  const ctl = { ...testReach().ctl, command, hostedModels: [], balance: 0 } as unknown as MultiNodeController
  await render(<AssistantModelSettings ctl={ctl} device="pc" isOnline />)
  await expect.element(page.getByText('This computer is offline')).toBeVisible()
})
