import { withoutEnding } from '#shared/text/withoutEnding.ts'
import type { Connection, HttpAuth } from '../link.ts'
import { relayHttpBase, relaySocketBase, relaySocketUrl, withRelayScheme } from './addresses.ts'

/** What other parts of the app reach the relay with, besides the controller's own socket. */
export const httpAuth = ({ url, token }: Connection): HttpAuth => ({ base: relayHttpBase(url), token })

export const voiceCallUrl = ({ url, token }: Connection) =>
  `${relaySocketBase(url)}/v1/voice/call?token=${encodeURIComponent(token)}`

/** The native background service keeps a connection of its own, under an id of its own. */
export const backgroundSocketUrl = (connection: Connection) => `${relaySocketUrl(connection)}-bg`

export const backgroundApiAuth = ({ url, token }: Connection) => ({
  api: withoutEnding(withRelayScheme(url), '/'),
  token,
})

/** The name of the relay's machine, unless its address lacks a scheme. */
export function relayHost({ url }: Connection) {
  try {
    return new URL(url).hostname || null
  } catch {
    return null
  }
}
