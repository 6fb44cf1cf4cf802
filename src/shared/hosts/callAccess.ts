/*
 * Decides whether a session may use calls, with one check for code sessions and one for
 * assistants. Both want their own flag to be exactly true, and both end in the same condition for
 * cloud hosts.
 */
import { isPlainWorkspaceSessionId, type World } from './sessionIds.ts'

interface CallHost {
  cloudHost?: boolean
  /** What an assistant in the cloud must offer besides. */
  hostCloudCalls?: boolean
}

/**
 * A host outside the cloud passes at once; for one in the cloud an undefined hostCloudCalls
 * refuses.
 */
const mayCall = ({ cloudHost, hostCloudCalls }: CallHost) => !cloudHost || hostCloudCalls === true

export const canUseCodeCalls = ({
  sessionId,
  workspace,
  hostCodeCalls,
  ...host
}: CallHost & { sessionId?: string; workspace?: boolean; hostCodeCalls?: boolean }): boolean =>
  !!sessionId && !workspace && hostCodeCalls === true && mayCall(host)

export const canUseAssistantCalls = ({
  sessionId,
  world,
  hostAssistantCalls,
  ...host
}: CallHost & { sessionId?: string; world?: World; hostAssistantCalls?: boolean }): boolean =>
  world === 'workspace' &&
  isPlainWorkspaceSessionId(sessionId) &&
  hostAssistantCalls === true &&
  mayCall(host)
