/*
 * Puts the key from `useAccountKey` on an input and watches whether typed text survives: kept text
 * means the same key, an empty field a new one. The first test changes token, region and user in
 * turn. The second stays with one account while the relay greets, the name changes and the same
 * sign-in is repeated.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { ScriptedRelay, ScriptedSocket } from '#relay/scriptedRelay.ts'
import { useController } from '#relay/useController.ts'
import { useAccountKey } from './useAccountKey.ts'

function Screens({ ctl }: { ctl: MultiNodeController }) {
  return (
    <>
      <input key={useAccountKey(ctl)} aria-label="draft" />
      <output>{useController(ctl, ({ status }) => status)}</output>
    </>
  )
}

test('screens outlive the finding of a relay and a renewed sign-in, but no other region or user', async () => {
  const ctl = new MultiNodeController({ WebSocket: ScriptedSocket })
  ctl.username = 'mia'
  const [region, otherRegion] = relayNodes
  // The token differs from call to call while the relay stays the first region, so a renewed
  // sign-in is told apart from a move.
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
  // Typed again because the switch emptied the field; otherwise the last check would pass even
  // with an unchanged key.
  await draft.fill('typed')
  signIn('third', 'leo')
  await expect.element(draft).toHaveValue('')
})

test('what is opened right after the first sign-in stays when the relay greets the phone, whatever it calls its user', async () => {
  const relay = await ScriptedRelay.start()
  const ctl = new MultiNodeController(relay.adapters)
  // The first part of the token is base64 without padding and names the account in `sub`. Both
  // sign-ins below use this token, so the account stays while the user's name changes.
  const claims = btoa(JSON.stringify({ sub: 'account-1', sid: 'first' })).replaceAll('=', '')
  const signIn = () =>
    ctl.connectWithKey(relayNodes[0]!.ws, `${claims}.proof`, '13800138000', relay.key, 'phone')
  signIn()
  const screen = await render(<Screens ctl={ctl} />)
  const draft = screen.getByLabelText('draft')
  await draft.fill('typed')
  relay.greet()
  await expect.element(screen.getByText('online')).toBeVisible()
  // Another name than the one given at sign-in, which must not count as another user.
  ctl.username = 'nina'
  ctl.balance = 5
  ctl.changed()
  await expect.element(draft).toHaveValue('typed')
  // Repeating the sign-in must keep the draft and also what the controller has learnt since, the
  // name and the balance.
  signIn()
  await expect.element(draft).toHaveValue('typed')
  expect([ctl.username, ctl.balance]).toEqual(['nina', 5])
})
