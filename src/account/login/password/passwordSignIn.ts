import { wasUnanswered, withCause } from '#account/authReplies.ts'
import type { StoredSession } from '#account/storedSession.ts'
import { currentLocale } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import { clientHintsAccepted, clientHintsFor, recordClientHintsDecision } from '#relay/http/clientHints.ts'
import { endSignIn } from '#relay/http/login.ts'
import { fetchLoginConfig } from '#relay/http/loginConfig.ts'
import { pickFastestRelay } from '#relay/http/probe.ts'
import { isTimeout } from '#relay/http/timedRequest.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { fetchAccountKey } from '#relay/socket/accountKey.ts'
import { importE2eKey } from '#relay/socket/cipher.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'

interface PasswordSignIn {
  relayUrl: string
  username: string
  password: string
  register: boolean
  /** What the next start finds here: everything, the sign-in without the password, or nothing. Asked at the end. */
  keeps: () => 'password' | 'sign-in' | 'nothing'
  /** The terms that the user agreed to on this screen; left out where that happened before. */
  consent?: { version?: string }
}

interface Surroundings {
  controller: () => Promise<MultiNodeController>
  stored: StoredSession
  /** False once the user has left the screen. */
  wanted(): boolean
}

type Outcome =
  | { ok: true }
  | {
      ok: false
      error: string
      code?: string
      /** Somebody who registers may have the account all the same. */
      isOpen: boolean
      /** The name has an account already. */
      isTaken?: boolean
    }

/** Signs in, connects every region and keeps the sign-in. Without an answer the user has gone on meanwhile. */
export async function passwordSignIn(
  { relayUrl, username, password, register, keeps, consent }: PasswordSignIn,
  { controller, stored, wanted }: Surroundings,
): Promise<Outcome | undefined> {
  const ctl = await controller().catch(errorMessage)
  if (typeof ctl === 'string') return { ok: false, error: unreachable(ctl), isOpen: false }
  const url = stored.node ? relayUrl : await pickFastestRelay(relayUrl).catch(() => relayUrl)
  if (normalizeRelayUrl(url) !== normalizeRelayUrl(relayUrl) && !clientHintsAccepted(url)) {
    recordClientHintsDecision(ctl, url, await fetchLoginConfig(url))
  }
  if (!wanted()) return

  const reply = await ctl.login(url, username, password, register, {
    hints: clientHintsFor(url),
    ...(consent && {
      consentVersion: consent.version,
      surface: register ? 'register' : 'login',
      lang: currentLocale(),
    }),
  })
  const isAbandoned = () => {
    if (wanted()) return false
    if (reply.token) endSignIn(url, reply.token)
    return true
  }
  if (isAbandoned()) return
  if (reply.token === undefined) {
    const { error, code, status } = reply
    const told = status === undefined ? unreachable(error) : error
    const isTaken = register && status === 409
    return { ok: false, error: told, ...(code && { code }), isOpen: wasUnanswered(reply), isTaken }
  }

  let key: string
  try {
    const bytes = await fetchAccountKey(url, reply.token)
    const imported = await importE2eKey(bytes)
    if (isAbandoned()) return
    key = bytesToBase64(bytes)
    ctl.connectWithKey(url, reply.token, username, imported, stored.loadDeviceId(), key)
  } catch (error) {
    const told = isNetworkError(error) ? unreachable(causeOf(error)) : errorMessage(error)
    return { ok: false, error: told, isOpen: true }
  }
  // The screen has gone by now, for the controller is connecting; the sign-in is kept all the same.
  stored.e2eKey = undefined
  stored.url = url.trim()
  stored.user = username
  const kept = keeps()
  stored.password = kept === 'password' ? password : undefined
  stored.rememberPassword = kept === 'password'
  stored.remember = kept !== 'nothing'
  stored.token = stored.remember ? reply.token : undefined
  if (stored.remember) stored.e2eKey = key
  if (reply.identity && !ctl.identity) ctl.identity = reply.identity
  return { ok: true }
}

const isNetworkError = (error: unknown) => error instanceof TypeError || error instanceof DOMException

const causeOf = (error: unknown) => (isTimeout(error) ? '请求超时' : errorMessage(error))

const unreachable = (cause: string) => withCause('连不上服务器：{cause}', cause)
