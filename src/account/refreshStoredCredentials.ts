import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type StoredSession, storedSession } from './storedSession.ts'

interface NewPassword {
  username: string
  password: string
  /** The relay may answer a new password with a new token. */
  token?: string
}

/** Keeps this phone signed in after its user has changed the password. Fails when it can't reconnect. */
export async function refreshStoredCredentials(
  ctl: Pick<MultiNodeController, 'httpAuth' | 'relayUrl' | 'connect'>,
  { username, password, token }: NewPassword,
  stored: StoredSession = storedSession,
) {
  // Another window may have somebody else's sign-in remembered.
  const remember = stored.remember && stored.token !== undefined
  if (remember || stored.password) stored.password = password
  if (!token) return
  if (token === ctl.httpAuth()?.token) {
    if (remember) stored.token = token
    return
  }
  if (stored.e2eKey) stored.e2eKey = undefined
  if (remember) stored.token = token
  // Another window may have chosen another region.
  const url = ctl.relayUrl || stored.url
  if (!url) throw new Error('不知道该连哪台服务器，请重新登录')
  const key = await ctl.connect(url, token, username, password, stored.loadDeviceId())
  if (remember && stored.token === token) stored.e2eKey = key
}
