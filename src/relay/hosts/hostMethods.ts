/*
 * Builds the table of calls a controller can make to a host. Most entries are a function that
 * turns arguments into a request, wrapped by `ask`, `askOr` or `sendOn`, which decide what becomes
 * of a failure: passed on, replaced by a fallback, or dropped. A wrapped entry takes the link
 * first, sends the request with `link.command` and gives the reply to a reader that brings it into
 * a fixed shape. Deliveries, task errors and transfers have functions of their own and are only
 * listed here, and `HostMethods` describes the table once the link is bound.
 */
import { skillInstallTimeoutMs } from '#shared/hosts/methods.ts'
import { readSkillPackageList } from '#shared/hosts/skillPackages.ts'
import { fieldsOf, listOf } from '#shared/records.ts'
import { errorMessage } from '../errors.ts'
import type { HostMethodLink } from '../link.ts'
import {
  binaryReadChunk,
  binaryWriteChunk,
  readImageAttachment,
  uploadImages,
} from '../transfer/imageTransfer.ts'
import { discardVoice, transcribeVoice, uploadVoice } from '../transfer/voiceTransfer.ts'
import { deliverUserMessage, deliveryStatus } from './delivery.ts'
import { taskError } from './taskError.ts'

/** What `command` takes. */
type Request = [method: string, params?: object, timeoutMs?: number, host?: string]
/**
 * Gets the member's arguments without the link, which the wrappers take off first. The result is
 * spread into `command`, so the order of its entries matters, and a host needs undefined before it
 * when there is no time limit.
 */
type RequestOf<Args extends unknown[]> = (...args: Args) => Request
/**
 * Brings a reply of unknown shape into the member's result. Throwing here counts as a failure of
 * the call, just like a failed command.
 */
type Read<Result> = (reply: unknown) => Result

/**
 * The fields are unknown because they are passed on to the host without being looked at.
 */
export interface QuestionAnswer {
  selected?: unknown
  freeText?: unknown
  images?: unknown
}

interface SessionScope {
  sessionId: string
  world?: string
}

const asIs = (reply: unknown) => reply
/**
 * Replaces just undefined and null, so false, 0 or an empty string from the host still reach the
 * caller.
 */
const orNull = (reply: unknown) => reply ?? null
/**
 * Serves as a reader that drops the reply, as a fallback that gives undefined, and as a handler
 * that swallows an error.
 */
const nothing = () => {}
/**
 * With this fallback, null covers a failed command as well as a reader that threw, so a caller
 * can't tell the two apart.
 */
const noAnswer = () => null

/** The host's answer; every failure is the caller's. */
const ask =
  <Args extends unknown[], Result = unknown>(
    request: RequestOf<Args>,
    read: Read<Result> = asIs as Read<Result>,
  ) =>
  async (link: HostMethodLink, ...args: Args) =>
    read(await link.command(...request(...args)))

/** The host's answer, or the fallback when there is none. */
const askOr =
  <Args extends unknown[], Fallback, Result = unknown>(
    fallback: () => Fallback,
    request: RequestOf<Args>,
    read?: Read<Result>,
  ) =>
  (link: HostMethodLink, ...args: Args): Promise<Result | Fallback> =>
    ask(request, read)(link, ...args).catch(fallback)

/** Sends to a host that is checked first, and goes on at once; nobody hears of a failure. */
const sendOn =
  <Args extends unknown[]>(request: RequestOf<Args>) =>
  (link: HostMethodLink, host: string, ...args: Args) => {
    // Takes just the method and params; a time limit or host returned by the request builder would
    // be ignored, since the host is the member's first argument.
    const [method, params] = request(...args)
    // Must stay ahead of the command and outside any promise: a host that fails the check throws
    // straight to the caller, and nothing is sent.
    link.guardSelf(host)
    // The promise isn't returned, so its rejection has to be caught here or it would surface as an
    // unhandled one.
    link.command(method, params, undefined, host).catch(nothing)
  }

const permission = (permissionId: string, decision: unknown): Request => [
  'agent.permission',
  { permissionId, decision },
]

/**
 * Names the three fields instead of spreading the object, so anything else the caller's answer
 * carries doesn't reach the host.
 */
const answer = (questionId: string, { selected, freeText, images }: QuestionAnswer): Request => [
  'agent.answer',
  { questionId, selected, freeText, images },
]

const readServices = (reply: unknown) => {
  // A bare list is also accepted and taken as the services. The other two fields are then
  // undefined and read as false and an empty list: `['a']` gives one service, nothing unreadable
  // and no monitors.
  const { services, unreadable, monitors } = Array.isArray(reply) ? { services: reply } : fieldsOf(reply)
  return { services: listOf(services), unreadable: unreadable === true, monitors: listOf(monitors) }
}

const readMemories = (reply: unknown) => {
  const { entries, total, semantic, health } = fieldsOf(reply)
  const rows = listOf(entries)
  // A numeric total from the host wins over the number of rows, as the rows may be cut off by the
  // limit. With 200 entries and a total of 950, the result says 950; without a total it says 200.
  return {
    entries: rows,
    total: typeof total === 'number' ? total : rows.length,
    semantic: semantic === true,
    health,
  }
}

const readSkills = (reply: unknown) => {
  const { skills, storeInstalls } = fieldsOf(reply)
  // Throws rather than assuming an empty list, so that a broken reply isn't shown as a host with
  // no skills. An empty array is a valid answer.
  if (!Array.isArray(skills)) throw new Error('技能列表响应格式错误')
  return { skills: skills as unknown[], storeInstalls: storeInstalls ?? {} }
}

const readSkillPackages = (reply: unknown) => {
  // The shared reader gives nothing usable for a malformed list, and that is turned into an error
  // here for the same reason as in `readSkills`.
  const list = readSkillPackageList(reply)
  if (!list) throw new Error('技能包列表响应格式错误')
  return list
}

/** An older host says so in these words. */
const isUnknownMethod = (error: unknown) => /^unknown method([\s:：]|$)/i.test(errorMessage(error))

/**
 * Kept outside the table, like the package list below, because the table entries add their own
 * handling of hosts that don't know the method.
 */
const skills = ask((host?: string) => ['skills.list', {}, undefined, host], readSkills)
const skillPackages = ask(
  (params: object, host?: string) => ['skills.listPackages', { ...params }, undefined, host],
  readSkillPackages,
)

/**
 * What a controller asks of a host under a name of its own: the method, its params, its time limit and host, then
 * how the reply is read. Without a host the selected one is meant.
 */
export const hostMethods = {
  shareCreate: ask((params: object, host?: string) => ['share.create', params, 30_000, host]),
  hostMaintenance: ask((action: string, host: string) => ['host.maintenance', { action }, 200_000, host]),

  listAttentionOn: ask((host: string) => ['attention.list', {}, 15_000, host]),
  getAttentionOn: ask((host: string, id: string) => ['attention.get', { id }, 15_000, host]),
  answerAttentionOn: ask((host: string, params: object) => ['attention.answer', params, undefined, host]),
  browserTakeoverOn: ask((host: string, method: string, params: object) => [
    method,
    { ...params },
    undefined,
    host,
  ]),
  respondPermissionOn: sendOn(permission),
  respondQuestionOn: sendOn(answer),

  tasksCmd: ask((method: string, params: object = {}) => [method, params]),
  taskGet: askOr(noAnswer, (id: string) => ['tasks.get', { id }], orNull),
  taskError,
  taskCancel: askOr(nothing, (id: string) => ['tasks.cancel', { id }], nothing),
  taskClearFinished: askOr(
    nothing,
    (world?: string, sessionId?: string) => [
      'tasks.clearFinished',
      { world: world || undefined, sessionId: sessionId || undefined },
    ],
    nothing,
  ),
  servicesList: askOr(noAnswer, () => ['services.list'], readServices),
  serviceStop: askOr(noAnswer, (id: string) => ['services.stop', { id }], orNull),
  serviceLog: askOr(noAnswer, (id: string) => ['services.log', { id }], orNull),
  servicesClearFinished: askOr(
    nothing,
    (scope?: SessionScope) => [
      'services.clearFinished',
      scope ? { sessionId: scope.sessionId, world: scope.world } : {},
    ],
    nothing,
  ),

  queueList: ask((sessionId: string) => ['queue.list', { sessionId }]),
  queueAdd: ask(
    (sessionId: string, text: string, images?: readonly unknown[]) => [
      'queue.add',
      { sessionId, text, images },
    ],
    nothing,
  ),
  queuePromote: ask((sessionId: string, id: string) => ['queue.promote', { sessionId, id }], nothing),
  queueUpdateText: ask(
    (sessionId: string, id: string, text: string) => ['queue.updateText', { sessionId, id, text }],
    nothing,
  ),
  queueCancel: ask((sessionId: string, id: string) => ['queue.cancel', { sessionId, id }], nothing),
  agentInsert: ask(
    (sessionId: string, text: string, id: string, world?: string, inputSource?: string) => [
      'agent.insert',
      { sessionId, text, id, world: world || undefined, inputSource: inputSource || undefined },
    ],
    (reply) => fieldsOf(reply).inserted === true,
  ),
  deliverUserMessage,
  deliveryStatus,

  artifactsScan: askOr(
    () => [],
    (baseDir?: string) => ['artifacts.scan', { baseDir: baseDir || undefined }],
  ),
  readHostFile: ask((path: string) => ['fs.read', { path }]),
  memoryList: askOr(noAnswer, (limit = 200) => ['memory.list', { limit }], readMemories),
  memorySearch: askOr(
    noAnswer,
    (query: string) => ['memory.search', { query }],
    (reply) => listOf(fieldsOf(reply).entries),
  ),
  memoryDelete: ask(
    (id: string) => ['memory.delete', { id }],
    (reply) => fieldsOf(reply).removed === true,
  ),
  personaGet: askOr(noAnswer, () => ['persona.get']),
  personaSave: ask((text: string) => ['persona.save', { text }]),
  channelsList: askOr(
    noAnswer,
    () => ['channels.list'],
    (reply) => listOf(fieldsOf(reply).channels),
  ),

  /** Null when the host is too old to have skills. */
  skillsList: (link: HostMethodLink, host?: string) =>
    skills(link, host).catch((error: unknown) => {
      // Just this one failure turns into null. A lost connection or a malformed list is still
      // thrown, so null can be relied on to mean that the method is unknown.
      if (isUnknownMethod(error)) return null
      throw error
    }),
  skillsListPackages: (link: HostMethodLink, params: object, host?: string) =>
    skillPackages(link, params, host).catch((error: unknown) => {
      // Choosing packages can't go on without the method, so the caller gets a message to show
      // instead of null. Other errors are passed on unchanged.
      throw isUnknownMethod(error) ? new Error('当前宿主不支持技能包选择，请更新后重试') : error
    }),
  skillsSetEnabled: ask((name: string, enabled: boolean, worlds: readonly string[], host?: string) => [
    'skills.setEnabled',
    { name, enabled, worlds },
    undefined,
    host,
  ]),
  skillsDelete: ask((name: string, host?: string) => ['skills.delete', { name }, undefined, host]),
  skillsInstall: ask((source: unknown, worlds: readonly string[], store: unknown, host?: string) => [
    'skills.install',
    { source, worlds, store },
    skillInstallTimeoutMs,
    host,
  ]),

  uploadImages,
  readImageAttachment,
  uploadVoice,
  transcribeVoice,
  discardVoice,
  binaryWriteChunk,
  binaryReadChunk,
}

/**
 * Drops the link from the front of each member's parameters and keeps the rest and the result. A
 * new table entry shows up here by itself, but it must take the link first, or its type becomes
 * `never`.
 */
export type HostMethods = {
  [Name in keyof typeof hostMethods]: (typeof hostMethods)[Name] extends (
    link: HostMethodLink,
    ...args: infer Args
  ) => infer Result
    ? (...args: Args) => Result
    : never
}
