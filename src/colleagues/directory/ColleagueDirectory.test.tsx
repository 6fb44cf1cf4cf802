import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { ColleagueDirectory } from './ColleagueDirectory.tsx'

setLocale('zh')
afterEach(() => void vi.unstubAllGlobals())

test('a roster that can’t be read isn’t taken for an empty one', async () => {
  const relay = testRelay('ann', { 'GET /app/colleagues': 500 })
  const ctl = { ...testReach('ann').ctl, ...relay.ctl, hosts: [], moduleHosts: [], regions: () => [] }
  const none = { hosts: [], isKnown: true }
  const clouds = { subscribe: () => () => {}, snapshot: () => none } as unknown as CloudHosts
  const directory = { ctl: ctl as unknown as MultiNodeController, clouds, active: true, onOpen: () => {} }
  await render(<ColleagueDirectory {...directory} />)
  await expect.element(page.getByText(/暂时读不到名册/)).toBeVisible()
  relay.replies['GET /app/colleagues'] = { colleagues: [] }
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByText(/还没有 AI 同事/)).toBeVisible()
})
