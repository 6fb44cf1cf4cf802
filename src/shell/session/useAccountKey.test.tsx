import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { ScriptedSocket } from '#relay/scriptedRelay.ts'
import { useAccountKey } from './useAccountKey.ts'

function Screens({ ctl }: { ctl: MultiNodeController }) {
  return <input key={useAccountKey(ctl)} aria-label="draft" />
}

test('screens outlive the finding of a relay and a renewed sign-in, but no other region or user', async () => {
  const ctl = new MultiNodeController({ WebSocket: ScriptedSocket })
  ctl.username = 'mia'
  const [region, otherRegion] = relayNodes
  const signIn = (token: string, user = 'mia') =>
    ctl.connectWithKey(region!.ws, token, user, {} as CryptoKey, 'phone')
  const draft = (await render(<Screens ctl={ctl} />)).getByLabelText('draft')
  await draft.fill('typed')
  signIn('first')
  await expect.element(draft).toHaveValue('typed')
  signIn('second')
  await expect.element(draft).toHaveValue('typed')
  ctl.switchRelay(otherRegion!.ws)
  await expect.element(draft).toHaveValue('')
  await draft.fill('typed')
  signIn('third', 'leo')
  await expect.element(draft).toHaveValue('')
})
