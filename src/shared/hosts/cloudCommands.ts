/*
 * Checks a command for an assistant in the cloud, without changing it, and answers with a plain
 * yes or no. The outer shape is tested first, then the rules that hold in both worlds, and at last
 * the world picks one of two checks. Each of those ends in a lookup in the method lists, so a
 * method that is on none of them is refused even when its parameters are fine.
 */
import { hasOnlyKeys, isRecord } from '../records.ts'
import { uuidPattern } from './cloudIdentity.ts'
import {
  anyWorldMethods,
  attentionMethods,
  codeWorldMethods,
  colleagueMigrationActions,
  colleagueMobilityActions,
  colleagueScopedMethods,
  isBrowserViewerCommand,
  isBrowserViewerTarget,
  isCallCommand,
  workspaceWorldMethods,
} from './methods.ts'
import { codeSessionIdPattern, isPlainWorkspaceSessionId, isSessionIdForWorld } from './sessionIds.ts'

type Params = Record<string, unknown>

/** Whether an assistant in the cloud takes this command, {id, method, params?, binaryBody?}. */
export function isCloudCommandAllowed(command: unknown): boolean {
  if (!isRecord(command) || !hasOnlyKeys(command, ['id', 'method', 'params', 'binaryBody'])) return false
  // The default stands in for undefined only; null stays null and fails the record test below.
  const { id, method, params = {}, binaryBody } = command
  if (typeof id !== 'string' || !/^[A-Za-z0-9_-]{1,100}$/.test(id)) return false
  if (typeof method !== 'string' || !isRecord(params)) return false
  const { world } = params
  // A command may leave its world out. It then goes through the workspace check, which refuses the
  // methods that must name their world.
  if (world !== undefined && world !== 'workspace' && world !== 'code') return false
  // Raw bytes go with one method only, and a plain array such as [1] doesn't count as bytes.
  if (binaryBody !== undefined && !(binaryBody instanceof Uint8Array && method === 'fs.writeChunk'))
    return false
  return (
    hasNoForeignFields(method, params) &&
    (!isCallCommand({ method, params }) || isCallSession(params)) &&
    (params.colleagueId === undefined || isColleagueAllowed(method, params)) &&
    (world === 'code' ? isCodeCommandAllowed(method, params) : isWorkspaceCommandAllowed(method, params))
  )
}

const isUuid = (value: unknown) => typeof value === 'string' && uuidPattern.test(value)

const isCodeSession = (id: unknown) => isSessionIdForWorld('code', id)

/**
 * For an optional parameter: it may be missing, but a value that is there, null included, has to
 * pass the test.
 */
const isAbsentOr = (test: (value: unknown) => boolean, value: unknown) => value === undefined || test(value)

/** Routing is the relay's affair, and phones are controlled by computers only. */
function hasNoForeignFields(method: string, params: Params) {
  // Any value but undefined counts as present, so null or an empty string under one of these keys
  // refuses the command, too.
  const routing = ['ownerAccountId', 'nodeId', 'hostDeviceId', 'phoneDeviceId', 'colleague']
  if (routing.some((key) => params[key] !== undefined)) return false
  if (params.generation !== undefined && !isBrowserViewerCommand(method)) return false
  // A session can be named under any of these three keys, depending on the method, so the phone
  // prefix is looked for in all of them.
  const ids = [params.sessionId, params.id, params.sourceId]
  return params.scope !== 'phone' && !ids.some((id) => typeof id === 'string' && id.startsWith('wsphone-'))
}

/**
 * A call needs a world by name and a session that fits it: 'workspace-main' passes with the
 * workspace world, while 's-1' without a world doesn't.
 */
const isCallSession = ({ world, sessionId }: Params) =>
  isSessionIdForWorld(world, sessionId) &&
  codeSessionIdPattern.test(sessionId) &&
  (world === 'code' || isPlainWorkspaceSessionId(sessionId))

/**
 * A migration needs no session here; its action is tested in isCodeCommandAllowed, and
 * codeWorldMethods alone lists it, so it is refused outside the code world.
 */
const isColleagueAllowed = (method: string, { world, sessionId, colleagueId }: Params) =>
  method === 'colleagues.migration' ||
  (world === 'code' &&
    colleagueScopedMethods.includes(method) &&
    isCodeSession(sessionId) &&
    isUuid(colleagueId))

/**
 * The tests of the parameters can only refuse. A case that is content leaves the switch, and the
 * last line still has to find the method.
 */
function isCodeCommandAllowed(method: string, params: Params): boolean {
  const { sessionId, sourceId, id, ids, worlds, action } = params
  if (!isAbsentOr(isCodeSession, sessionId) || !isAbsentOr(isCodeSession, sourceId)) return false
  // The bare id is a session for these methods only. For colleagues.activity it is a UUID, so
  // testing it as a session everywhere would refuse valid commands.
  if (method.startsWith('sessions.') && !isAbsentOr(isCodeSession, id)) return false
  switch (method) {
    case 'sessions.lastTexts':
      if (!isAbsentOr(isShortSessionList, ids)) return false
      break
    case 'skills.install':
    case 'skills.setEnabled':
      if (!isWorldListWithCode(worlds)) return false
      break
    case 'skills.listPackages':
      // The test above lets a missing session pass; this method can't do without one.
      if (!isCodeSession(sessionId)) return false
      break
    case 'colleagues.skills':
    case 'colleagues.skillDelete':
      if (!isUuid(id)) return false
      break
    case 'colleagues.activity':
      if (!isCodeSession(sessionId) || !isUuid(id)) return false
      break
    case 'colleagues.mobility':
      // A missing action turns into the text 'undefined', which is not on the list, so it is
      // refused.
      if (!colleagueMobilityActions.includes(String(action))) return false
      break
    case 'colleagues.migration':
      if (!colleagueMigrationActions.includes(String(action))) return false
  }
  // The viewer methods are in none of the world sets, so the session they name decides for them.
  return isBrowserViewerCommand(method) ? isBrowserViewerTarget(params) : codeWorldMethods.has(method)
}

const isShortSessionList = (ids: unknown) =>
  Array.isArray(ids) && ids.length <= 100 && ids.every(isCodeSession)

/**
 * A single entry must be 'code', and a pair must hold both worlds in either order. ['code',
 * 'code'] has the right length but lacks 'workspace', so a duplicate is refused.
 */
const isWorldListWithCode = (worlds: unknown) =>
  Array.isArray(worlds) &&
  worlds.includes('code') &&
  (worlds.length === 1 || (worlds.length === 2 && worlds.includes('workspace')))

function isWorkspaceCommandAllowed(method: string, params: Params): boolean {
  const { world, id, messageId, index } = params
  if (method === 'sessions.block') {
    const namesBlock = typeof messageId === 'string' && messageId !== '' && Number.isSafeInteger(index)
    const namesSession = isSessionIdForWorld(world, id) && codeSessionIdPattern.test(id)
    // Number.isSafeInteger doesn't narrow the type of index, hence the conversion before the
    // comparison.
    if (!namesSession || !namesBlock || Number(index) < 0) return false
  }
  if (isBrowserViewerCommand(method)) return world === 'workspace' && isBrowserViewerTarget(params)
  // Methods that must name their world are settled here. Without a world they get false and don't
  // reach the lookup below, which takes its methods with no world as well.
  if (workspaceWorldMethods.has(method)) return world === 'workspace'
  return anyWorldMethods.has(method) || attentionMethods.includes(method)
}
