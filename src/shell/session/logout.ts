import { storedSession } from '#account/storedSession.ts'
import { forgetHosts } from '#hosts/list/rememberHosts.ts'
import { keyValue } from '#platform/keyValue.ts'
import { setAppBadge, stopBackgroundService } from '#platform/plugins/backgroundService.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { forgetAccount } from './forgetAccount.ts'

const requestTimeoutMs = 5000

interface SignedIn {
  httpAuth(): { base: string; token: string } | null
  close(): void
}

/**
 * Ends the session on this phone at once, whatever the relay says. `keepServer` leaves the relay out of it,
 * for a sign-in that it has ended itself.
 */
export function logout(ctl: SignedIn, keepServer = false) {
  endGeneration()
  const auth = ctl.httpAuth()
  if (auth && !keepServer) {
    void fetch(`${auth.base}/logout`, {
      method: 'POST',
      headers: { authorization: `Bearer ${auth.token}` },
      signal: AbortSignal.timeout(requestTimeoutMs),
    }).catch(() => {})
  }
  storedSession.forgetRememberedLogin()
  storedSession.token = undefined
  storedSession.e2eKey = undefined
  keyValue.remove('tovra.lastTab')
  void setAppBadge(0)
  void stopBackgroundService()
  ctl.close()
  forgetHosts()
  void forgetAccount()
}
