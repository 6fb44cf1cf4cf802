/*
 * Builds the controller and the session keeper on first use and hands the same pair to later
 * callers. Creation fills in the remembered user and account, passes the controller to the helpers
 * that work with it, and last gives the keeper its services. Failures are sorted here for the
 * keeper: a 401 for the account key is a refusal, while network errors and unreadable replies
 * count as an outage.
 */
import { bindAiConsentController } from '#account/consent/aiConsent.ts'
import { defaultRelayUrl } from '#account/defaultRelayUrl.ts'
import { knownAccount, rememberAccount } from '#account/knownAccount.ts'
import { storedSession } from '#account/storedSession.ts'
import { systemClock } from '#platform/clock.ts'
import {
  clientHintsHeader,
  clientHintsLoginOptions,
  ensureStorefrontForHints,
  installClientHints,
} from '#relay/http/clientHints.ts'
import { endSignIn } from '#relay/http/login.ts'
import { pickFastestRelay } from '#relay/http/probe.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { AccountKeyError, fetchAccountKey } from '#relay/socket/accountKey.ts'
import { importE2eKey } from '#relay/socket/cipher.ts'
import { FriendRemoteLink } from '#remote/assist/link/FriendRemoteLink.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { isRecord } from '#shared/records.ts'
import { followOtherWindows, logout } from './logout.ts'
import { SessionKeeper } from './SessionKeeper.ts'

/** The app's one controller and its session: made with the first screen and never replaced. */
export interface AppSession {
  ctl: MultiNodeController
  keeper: SessionKeeper
}

let session: AppSession | undefined

export function appSession(): AppSession {
  // Assigned only once `createSession` has returned, so after a throw the next call tries again.
  session ??= createSession()
  return session
}

/**
 * Can't run while this module is still loading, because it reads the constant `isOutage` from
 * further down.
 */
function createSession(): AppSession {
  const ctl = new MultiNodeController({
    aiGate: () => aiConsentStore.ensure('first-use'),
    friendRemote: (socket) => new FriendRemoteLink(socket),
  })
  // What the phone keeps is kept by user and account, so it can be drawn before any connection exists.
  if (storedSession.rememberedSignInExists) {
    // Set first, because `knownAccount` is given the controller and not the name.
    ctl.username = normalizeAccount(storedSession.user)
    ctl.account = knownAccount(ctl)
  }
  rememberAccount(ctl)
  followOtherWindows(ctl)
  installClientHints(ctl)
  bindAiConsentController(ctl)
  const keeper = new SessionKeeper({
    ctl,
    clock: systemClock,
    defaultRelayUrl,
    pickFastestRelay,
    fetchAccountKey,
    importE2eKey,
    // The error itself is the answer, since the keeper's services promise `passwordChanged` on it.
    // Another status gives undefined.
    refusedKey: (error) => (error instanceof AccountKeyError && error.status === 401 ? error : undefined),
    isOutage,
    ensureStorefrontForHints,
    loginRequestHints: clientHintsLoginOptions,
    refreshToken,
    endSignIn,
    logout: (keepServer) => logout(ctl, keepServer),
  })
  return { ctl, keeper }
}

/** A page in place of the key, such as a hotel's sign-in, is a SyntaxError. */
const isOutage = (error: unknown) =>
  error instanceof AccountKeyError
    ? isUncertain(error)
    : [TypeError, DOMException, SyntaxError].some((kind) => error instanceof kind)

/**
 * Turns a reply into its status with an optional token and code: a 200 with `{"token":"t2"}` gives
 * `{ status: 200, token: 't2' }`, and an empty token is left out. A `fetch` that fails rejects
 * instead.
 */
async function refreshToken({ base, token }: { base: string; token: string }) {
  const reply = await fetch(`${base}/token/refresh`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, ...clientHintsHeader(base) },
  })
  // A body that isn't JSON ends up as an empty record, so the status still reaches the caller.
  const body: unknown = await reply.json().catch(() => undefined)
  const { token: renewed, code } = isRecord(body) ? body : {}
  return {
    status: reply.status,
    ...(reply.ok && typeof renewed === 'string' && renewed && { token: renewed }),
    ...(typeof code === 'string' && { code }),
  }
}
