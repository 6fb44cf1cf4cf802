/*
 * Sends a GET to the relay of the current sign-in, or to the first listed node when there is none,
 * and passes on only the address, not the sign-in's token.
 */
import { wsToHttpUrl } from '#relay/http/addresses.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { CreditsController } from '../creditGrants.ts'

/** What the relay tells everybody about its payments; nothing when it doesn't. */
export async function openRequest(
  ctl: Pick<CreditsController, 'httpAuth'>,
  path: string,
  timeoutMs?: number,
) {
  const base = ctl.httpAuth()?.base ?? wsToHttpUrl(relayNodes[0]!.ws)
  const anybody = { httpAuth: () => ({ base, token: '' }) }
  const reply = await accountRequest(anybody, 'GET', path, undefined, {
    anonymous: true,
    ...(timeoutMs && { timeoutMs }),
  })
  // A refusal and a failed request look the same to the caller: undefined.
  return reply.ok ? reply.body : undefined
}
