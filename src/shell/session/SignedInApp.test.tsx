import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { SignedInApp } from './SignedInApp.tsx'

vi.mock('../tabs/MainTabShell.tsx', () => ({ MainTabShell: () => <input aria-label="tabs" /> }))
vi.mock('#account/security/IdentityGate.tsx', () => ({ IdentityGate: () => <input aria-label="gate" /> }))

test('another relay region starts the tabs anew, and leaves open questions as they are', async () => {
  const ctl = new MultiNodeController()
  const app = (region: string) => (
    <SignedInApp ctl={ctl} account={region} connected={false} loginConfig={undefined} />
  )
  const screen = await render(app('cn'))
  for (const name of ['tabs', 'gate']) await screen.getByLabelText(name).fill('typed')
  await screen.rerender(app('intl'))
  await expect.element(screen.getByLabelText('tabs')).toHaveValue('')
  await expect.element(screen.getByLabelText('gate')).toHaveValue('typed')
})
