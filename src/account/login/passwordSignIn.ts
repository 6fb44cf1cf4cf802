import { currentLocale } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import { clientHintsAccepted, clientHintsFor, recordClientHintsDecision } from '#relay/http/clientHints.ts'
import type { LoginResult } from '#relay/http/login.ts'
import { fetchLoginConfig } from '#relay/http/loginConfig.ts'
import { pickFastestRelay } from '#relay/http/probe.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { withCause } from '../authReplies.ts'
import type { StoredSession } from '../storedSession.ts'

const loginTimeoutMs = 20_000

export interface PasswordSignIn {
  relayUrl: string
  username: string
  password: string
  register: boolean
  /** Keeps password and token for the next start. */
  remember: boolean
  /** The terms that the user agreed to on this screen; left out where that happened before. */
  consent?: { version?: string }
}

interface Surroundings {
  controller: () => Promise<MultiNodeController>
  stored: StoredSession
  clock: Clock
  /** False once the user has left the screen. */
  wanted(): boolean
}

/** Signs in, connects every region and keeps the sign-in. Without an answer the user has gone on meanwhile. */
export async function passwordSignIn(
  { relayUrl, username, password, register, remember, consent }: PasswordSignIn,
  { controller, stored, clock, wanted }: Surroundings,
): Promise<{ ok: true } | { ok: false; error: string; code?: string } | undefined> {
  const ctl = await controller().catch(errorMessage)
  if (typeof ctl === 'string') return { ok: false, error: unreachable(ctl) }
  const url = stored.node ? relayUrl : await pickFastestRelay(relayUrl).catch(() => relayUrl)
  if (normalizeRelayUrl(url) !== normalizeRelayUrl(relayUrl) && !clientHintsAccepted(url)) {
    recordClientHintsDecision(ctl, url, await fetchLoginConfig(url))
  }
  if (!wanted()) return

  const reply = await inTime(
    clock,
    ctl.login(url, username, password, register, {
      hints: clientHintsFor(url),
      ...(consent && {
        consentVersion: consent.version,
        surface: register ? 'register' : 'login',
        lang: currentLocale(),
      }),
    }),
  )
  if (!wanted()) return
  if (reply.token === undefined) {
    const { error, code, status } = reply
    return { ok: false, error: status === undefined ? unreachable(error) : error, ...(code && { code }) }
  }

  let key: string
  try {
    key = await ctl.connect(url, reply.token, username, password, stored.loadDeviceId())
  } catch (error) {
    return { ok: false, error: isNetworkError(error) ? unreachable(error.message) : errorMessage(error) }
  }
  // The screen has gone by now, for the controller is connecting; the sign-in is kept all the same.
  stored.e2eKey = undefined
  stored.url = url.trim()
  stored.user = username
  stored.password = remember ? password : undefined
  stored.remember = remember
  stored.rememberPassword = remember
  stored.token = remember ? reply.token : undefined
  if (remember) stored.e2eKey = key
  if (reply.identity && !ctl.identity) ctl.identity = reply.identity
  return { ok: true }
}

/** Nobody waits for longer than this, however slow the network is. */
async function inTime(clock: Clock, answer: Promise<LoginResult>): Promise<LoginResult> {
  let disarm = () => {}
  const timeout = new Promise<LoginResult>((resolve) => {
    disarm = clock.after(loginTimeoutMs, () => resolve({ error: `timeout ${loginTimeoutMs / 1000}s` }))
  })
  return Promise.race([answer, timeout]).finally(disarm)
}

const isNetworkError = (error: unknown) => error instanceof TypeError || error instanceof DOMException

const unreachable = (cause: string) => withCause('连不上服务器：{cause}', cause)
