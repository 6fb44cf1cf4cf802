import { isPhoneSessionId } from '#shared/hosts/sessionIds.ts'
import type { ControllerLink, SessionModelScope } from '../link.ts'

export type ScopeLink = Pick<ControllerLink, 'accountName' | 'cloudTargets' | 'host'>

/** A replaced cloud assistant is another one. */
function cloudPart({ cloudTargets }: ScopeLink, host: string | undefined) {
  const identity = host ? cloudTargets.get(host)?.identity : undefined
  return identity ? [identity.workspaceId, identity.generation] : []
}

const workspacePart = (sessionId: string) => (isPhoneSessionId(sessionId) ? 'phone-control' : 'assistant')

/** Names what has one model: a coding session, or all conversations with a host's assistant. */
export function modelScopeKey(
  link: ScopeLink,
  { host = link.host, world = 'code', sessionId }: SessionModelScope,
) {
  const part = world === 'workspace' ? workspacePart(sessionId) : sessionId
  return JSON.stringify([link.accountName(), host ?? null, world, part, ...cloudPart(link, host)])
}

export const defaultScopeKey = (link: ScopeLink, host: string) =>
  JSON.stringify([link.accountName(), host, ...cloudPart(link, host)])

/** Every key of the present account begins with this. */
export const accountKeyPrefix = (link: ScopeLink) => `[${JSON.stringify(link.accountName())},`
