/*
 * Starts commands that a host answers with a series of events, and settles when the stream ends.
 * The public methods check that the target is allowed, build the command and choose the way: cloud
 * targets go through `cloudRequest`, computers through `HostCommands.stream`. A run waits longest,
 * since the model and permission mode must be saved before it leaves. Runs, subscriptions and
 * coding agents are given up after a time of silence; other streams have no such limit.
 */
import type { World } from '#shared/hosts/sessionIds.ts'
import type { CloudTargets } from '../cloud/targets.ts'
import { RelayLinkError, UnconfirmedError } from '../errors.ts'
import type { HostSettings } from '../hosts/HostSettings.ts'
import type { ControllerLink } from '../link.ts'
import type { SessionModels } from '../models/SessionModels.ts'
import { type HostCommands, imageRefMethod, isPhoneSession } from './HostCommands.ts'

/** How long a run, a subscription or a coding agent may stay silent. */
export const runInactivityTimeoutMs = 180_000

type StreamListener = (event: unknown) => void

export interface RunOptions {
  /** Runs right before the command leaves the phone, which may take a while; what it throws keeps it here. */
  leaving?: () => void
}

interface SubscribeOptions {
  world?: World
  colleagueId?: string
  /** Asks for events without the parts that only a full view draws. */
  lean?: boolean
}

interface StreamParts {
  settings: Pick<HostSettings, 'waitForPermissionModeSave'>
  sessionModels: Pick<SessionModels, 'waitForModelSaves'>
  cloud: Pick<CloudTargets, 'cloudRequest'>
}

/**
 * `renewed` makes the limit one of silence and not of total length: an event sets the time back to
 * the start.
 */
const silentFor = (ms: number, error: () => Error) => ({ ms, error, renewed: true })
/**
 * The two errors differ on purpose: silence in a run counts as a broken link, while a coding
 * agent's leaves open whether the command took effect.
 */
const silentHost = silentFor(runInactivityTimeoutMs, () => new RelayLinkError('电脑端长时间无响应'))
const silentClaude = silentFor(
  runInactivityTimeoutMs,
  () => new UnconfirmedError('电脑端 Claude 长时间无响应'),
)

/**
 * `runOn` and `subscribeOn` are reached through the link and not through `this`, so the short
 * forms use whatever the link offers under these names.
 */
type StreamLink = Pick<
  ControllerLink,
  | 'accountName'
  | 'aiGate'
  | 'cloudTargets'
  | 'command'
  | 'guardSelf'
  | 'nextId'
  | 'resolveTarget'
  | 'targetHost'
> &
  Pick<HostStreams, 'runOn' | 'subscribeOn'>

/** Commands that a host answers with a series of events: runs, subscriptions, coding agents. */
export class HostStreams {
  constructor(
    private readonly link: StreamLink,
    private readonly parts: StreamParts,
    private readonly commands: Pick<HostCommands, 'stream'>,
  ) {}

  /**
   * Being `async`, it turns an error thrown while finding the host into a rejection, so callers
   * have one way of failure to handle.
   */
  run = async (params: object, onEvent: StreamListener) =>
    this.link.runOn(this.link.targetHost(), params, onEvent)

  async runOn(
    host: string,
    params: object,
    onEvent: StreamListener,
    { leaving }: RunOptions = {},
  ): Promise<unknown> {
    const { link, parts } = this
    const request = params as Record<string, unknown>
    // Remembered before the first await, to be compared by identity just before sending.
    const cloudTarget = link.cloudTargets.get(host)
    await link.aiGate('run')
    // Throws on invalid references before anything is waited for or sent.
    const method = imageRefMethod('agent.run', request)
    link.guardSelf(host)
    const account = link.accountName()
    const { sessionId } = request
    if (typeof sessionId === 'string') {
      const world = request.world === 'workspace' ? 'workspace' : 'code'
      // The host should know the model chosen for this session before the run starts; a run
      // without a session id has none to wait for.
      await parts.sessionModels.waitForModelSaves({ host, sessionId, world })
    }
    if (!isPhoneSession(request)) await parts.settings.waitForPermissionModeSave(host)
    // Stands after the last await. From here to the sending of the command nothing else can switch
    // the account on the cloud way, and `#encrypt` guards the key on the other.
    if (link.accountName() !== account) throw new Error('账号已切换，请重新发送')
    // The caller's last chance to stop the run: if this throws, no id is taken and nothing is
    // sent.
    leaving?.()
    const command = { id: link.nextId(), method, params }
    if (host.startsWith('cloud-')) {
      if (!cloudTarget || link.cloudTargets.get(host) !== cloudTarget) {
        throw new RelayLinkError('云 Nimbra 身份已变化')
      }
      // The cloud's result is returned, whereas a run on a computer resolves with undefined.
      return parts.cloud.cloudRequest(host, command, runInactivityTimeoutMs, onEvent)
    }
    await this.commands.stream(host, command, onEvent, silentHost)
  }

  subscribe = async (sessionId: string, onEvent: StreamListener, options?: SubscribeOptions) =>
    this.link.subscribeOn(this.link.resolveTarget(), sessionId, onEvent, options)

  async subscribeOn(
    host: string,
    sessionId: string,
    onEvent: StreamListener,
    { world = 'workspace', colleagueId, lean }: SubscribeOptions = {},
  ): Promise<unknown> {
    this.link.guardSelf(host)
    // `lean` is sent as 1 or not at all: `{ lean: false }` leaves just the session id.
    const params = { sessionId, ...(lean && { lean: 1 }) }
    const command = { id: this.link.nextId(), method: 'agent.subscribe', params }
    if (this.link.cloudTargets.has(host)) {
      // World and colleague are added for the cloud alone; the world is `workspace` unless the
      // caller names another.
      const cloudParams = { ...params, world, ...(colleagueId && { colleagueId }) }
      const request = { ...command, params: cloudParams }
      return this.parts.cloud.cloudRequest(host, request, runInactivityTimeoutMs, onEvent)
    }
    await this.commands.stream(host, command, onEvent, silentHost)
  }

  /** Any other stream; it ends by the host's word or with the link only. */
  async streamOn(host: string, method: string, params: object, onEvent: StreamListener): Promise<unknown> {
    this.link.guardSelf(host)
    const command = { id: this.link.nextId(), method, params }
    if (this.link.cloudTargets.has(host)) {
      // The infinite time corresponds to the missing limit on the way to a computer.
      return this.parts.cloud.cloudRequest(host, command, Number.POSITIVE_INFINITY, onEvent)
    }
    await this.commands.stream(host, command, onEvent)
  }

  /** A new native session of a computer, and a further turn of one. */
  createClaude = (host: string, params: object, onEvent: StreamListener) =>
    this.#streamClaude(host, 'claude.create', params, onEvent)

  /**
   * Drops the final answer, which `createClaude` hands to its caller.
   */
  async runClaude(host: string, params: object, onEvent: StreamListener) {
    await this.#streamClaude(host, 'claude.run', params, onEvent)
  }

  /**
   * Has a gate of its own kind and no cloud way: the command goes to a computer whatever the host
   * is called.
   */
  async #streamClaude(host: string, method: string, params: object, onEvent: StreamListener) {
    await this.link.aiGate('claude')
    this.link.guardSelf(host)
    return this.commands.stream(host, { id: this.link.nextId(), method, params }, onEvent, silentClaude)
  }

  /**
   * An ordinary command beside the stream; `runId` and `requestId` tell the host which question is
   * being answered.
   */
  answerClaudePermission = (
    host: string,
    runId: string,
    requestId: string,
    allow: boolean,
    denyMessage?: string,
  ) => this.link.command('claude.permission', { runId, requestId, allow, denyMessage }, undefined, host)

  abortClaude = (host: string, runId: string) => this.#sendAndForget('claude.abort', { runId }, host)

  /**
   * Names no host, which leaves the choice to `command`; `abortOn` is for a run on a given one.
   */
  abort = (runId: string) => this.#sendAndForget('agent.abort', { runId })

  abortOn = (host: string, runId: string, extra: object = {}) =>
    this.#sendAndForget('agent.abort', { runId, ...extra }, host)

  /**
   * A failed abort is swallowed, because the caller does not wait and could do nothing with the
   * error.
   */
  #sendAndForget(method: string, params: object, host?: string) {
    this.link.command(method, params, undefined, host).catch(() => {})
  }
}
