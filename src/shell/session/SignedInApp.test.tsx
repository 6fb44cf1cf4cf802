/*
 * Renders the signed-in app with bare inputs mocked in place of the tabs, the identity gate and
 * the call, then changes only the `account` prop. An input keeps typed text as long as React keeps
 * its element, so the value tells a remount from a plain rerender.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useVoiceCall } from '#calls/ui/voiceCall.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { SignedInApp } from './SignedInApp.tsx'

vi.mock('../tabs/MainTabShell.tsx', () => ({
  MainTabShell() {
    const { start } = useVoiceCall()
    // The mocked tabs start the call themselves, so the call is begun by a component that the new
    // region then throws away.
    const dial = { name: '小满', host: 'pc', sessionId: 's1', cwd: '', history: [], voiceId: '' }
    return (
      <>
        <input aria-label="tabs" />
        <button type="button" onClick={() => start(dial)}>
          call
        </button>
      </>
    )
  },
}))
vi.mock('#account/security/IdentityGate.tsx', () => ({ IdentityGate: () => <input aria-label="gate" /> }))
vi.mock('#shared/account/aiConsent.ts', async (load) => ({
  ...(await load<object>()),
  aiConsentAccepted: () => true,
}))
vi.mock('#calls/ui/session/VoiceCallSession.tsx', () => ({
  VoiceCallSession: () => <input aria-label="talk" />,
}))

test('another relay region starts the tabs anew, and leaves a call and open questions as they are', async () => {
  const ctl = new MultiNodeController()
  // Both renders share one `ctl`, so only the prop can cause a difference.
  const app = (region: string) => (
    <SignedInApp ctl={ctl} account={region} connected={false} loginConfig={undefined} />
  )
  const screen = await render(app('cn'))
  await screen.getByRole('button', { name: 'call' }).click()
  for (const name of ['tabs', 'gate', 'talk']) await screen.getByLabelText(name).fill('typed')
  await screen.rerender(app('intl'))
  // Empty means a new element: the changed key unmounted the old tabs.
  await expect.element(screen.getByLabelText('tabs')).toHaveValue('')
  for (const name of ['gate', 'talk']) await expect.element(screen.getByLabelText(name)).toHaveValue('typed')
})
