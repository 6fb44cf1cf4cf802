/*
 * Runs the session hook against a real controller with scripted sockets and shows only which kind
 * of view results. An authentication error must leave the app in place while the keeper is
 * renewing, and signing out must then lead to the sign-in page.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { storedSession } from '#account/storedSession.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { ScriptedSocket } from '#relay/scriptedRelay.ts'
import type { AppSession } from './appSession.ts'
import { sessionView } from './sessionView.ts'
import { useSessionFacts } from './useSessionFacts.ts'

function Session({ session }: { session: AppSession }) {
  return <output>{sessionView(useSessionFacts(session)).kind}</output>
}

test('the app stays while its session is renewed, until somebody signs out', async () => {
  const sockets: ScriptedSocket[] = []
  const ctl = new MultiNodeController({
    WebSocket: class extends ScriptedSocket {
      constructor(url: string) {
        super(url)
        sockets.push(this)
      }
    },
  })
  const request = { showSignIn: false, notice: undefined, isRenewing: true }
  // The snapshot hands out the same object each time: `useSyncExternalStore` compares by identity
  // and would take a fresh one for a change at every look.
  const keeper = { subscribe: () => () => {}, snapshot: () => request }
  storedSession.user = 'mia'
  storedSession.remember = true
  ctl.connectWithKey('wss://relay', 'token', 'mia', {} as CryptoKey, 'phone')
  const shown = (await render(<Session session={{ ctl, keeper } as unknown as AppSession} />)).getByRole(
    'status',
  )
  for (const socket of sockets) socket.deliver({ t: 'error', code: 'auth' })
  await expect.poll(() => ctl.status).toBe('disconnected')
  await expect.element(shown).toHaveTextContent('app')

  // The status is already `disconnected`, so the switch has to come from the remembered sign-in
  // and the credentials.
  storedSession.remember = false
  ctl.close()
  await expect.element(shown).toHaveTextContent('sign-in')
})
