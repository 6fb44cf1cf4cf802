import { endSignIn } from '#relay/http/login.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { fetchAccountKey } from '#relay/socket/accountKey.ts'
import { importE2eKey } from '#relay/socket/cipher.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { type StoredSession, storedSession } from './storedSession.ts'

interface TokenSignIn {
  identity: { token?: string; username?: string; escrow?: boolean; error?: string }
  url: string
  controller: Pick<MultiNodeController, 'connectWithKey'>
  deviceId: string
  fetcher?: typeof fetch
  storage?: StoredSession
  /** False once the user has turned to another sign-in. */
  wanted?: () => boolean
}

type TokenSignInResult =
  | { ok: true; username: string }
  /** The account's key isn't to be had with a token alone. */
  | { ok: false; needPassword: true; username: string }
  | { ok: false; needPassword?: undefined; error?: string }

/** Turns the token of a sign-in without password into a connected session, which the next start restores. */
export async function finishTokenSignIn({
  identity: { token, username, escrow, error },
  url,
  controller,
  deviceId,
  fetcher,
  storage = storedSession,
  wanted = () => true,
}: TokenSignIn): Promise<TokenSignInResult> {
  const name = normalizeAccount(username)
  if (!token || !name) return { ok: false, error }
  const bytes = escrow === false ? undefined : await fetchAccountKey(url, token, fetcher).catch(() => {})
  if (!bytes) return { ok: false, needPassword: true, username: name }
  const key = await importE2eKey(bytes)
  if (!wanted()) {
    endSignIn(url, token)
    return { ok: false }
  }
  const keyText = bytesToBase64(bytes)
  storage.password = undefined
  storage.url = url.trim()
  storage.user = name
  storage.token = token
  storage.e2eKey = keyText
  storage.remember = true
  controller.connectWithKey(url, token, name, key, deviceId, keyText)
  return { ok: true, username: name }
}
