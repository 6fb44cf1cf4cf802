import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { ScriptedSocket } from '#relay/scriptedRelay.ts'
import { useController } from '#relay/useController.ts'
import { useAccountKey } from './useAccountKey.ts'

function Screens({ ctl }: { ctl: MultiNodeController }) {
  const account = useController(ctl, ({ account }) => account)
  return (
    <>
      <output>{account}</output>
      <input key={useAccountKey(ctl)} aria-label="draft" />
    </>
  )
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

test('screens outlive that the relay tells the account of somebody who is new here', async () => {
  const sockets: ScriptedSocket[] = []
  const ctl = new MultiNodeController({
    WebSocket: class extends ScriptedSocket {
      constructor(url: string) {
        super(url)
        sockets.push(this)
      }
    },
  })
  ctl.connectWithKey(relayNodes[0]!.ws, 'token', 'ann', {} as CryptoKey, 'phone')
  const shown = await render(<Screens ctl={ctl} />)
  const draft = shown.getByLabelText('draft')
  await draft.fill('typed')
  for (const socket of sockets) {
    socket.deliver({ t: 'ready', account: 'u1' })
    socket.deliver({ t: 'approved' })
  }
  await expect.element(shown.getByRole('status')).toHaveTextContent('u1')
  await expect.element(draft).toHaveValue('typed')
})
