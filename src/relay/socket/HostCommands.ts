/*
 * Sends single commands to a host and resolves with the host's answer. `command` passes the AI
 * gate, settles the target, waits for settings still being saved and then takes one of two ways: a
 * `cloud-` target is asked through `cloudRequest`, a computer gets an encrypted frame over the
 * socket. On the second way `#encrypt` makes the payload and `#exchange` enters it in
 * `PendingCommands` before sending, and the answer comes back through that entry. Since the
 * account, the socket and the key can change during an await, they are read before it and compared
 * after it.
 */
import { isPhoneSessionId } from '#shared/hosts/sessionIds.ts'
import { imageRefLimit, validateImageRef } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import type { RelaySocket } from '../adapters.ts'
import type { CloudTargets } from '../cloud/targets.ts'
import { errorMessage, ProjectWorkspaceNotSentError, RelayLinkError, UnconfirmedError } from '../errors.ts'
import type { HostSettings } from '../hosts/HostSettings.ts'
import type { AiUse, ControllerLink, SessionModelScope } from '../link.ts'
import type { HostedCatalogue } from '../models/HostedCatalogue.ts'
import type { SessionModels } from '../models/SessionModels.ts'
import { encryptCommand } from './cipher.ts'
import type { HostCommand, OutgoingFrame } from './frames.ts'
import type { PendingCommands, TimeLimit } from './PendingCommands.ts'

const hostCommandTimeoutMs = 25_000
/** So much takes a slow line more than a moment. */
const largePayload = 64 * 1024

/**
 * Looked up with the method as the caller named it, before image references rename it, so both
 * forms are listed. A method without an entry passes no gate.
 */
const aiGateKinds: Partial<Record<string, AiUse>> = {
  'agent.run': 'run',
  'agent.runWithImageRefs': 'run',
  'queue.add': 'queue',
  'queue.addWithImageRefs': 'queue',
  'agent.insert': 'insert',
  'agent.insertWithImageRefs': 'insert',
  'agent.deliver': 'deliver',
  'agent.deliverUserMessage': 'deliver',
  'agent.deliverUserMessageWithImages': 'deliver',
  'audio.transcribe': 'transcribe',
}

/**
 * Two methods share `agent.insertWithImageRefs`. A method without an entry keeps its name even
 * when it carries valid references.
 */
const referencingMethods: Partial<Record<string, string>> = {
  'agent.run': 'agent.runWithImageRefs',
  'queue.add': 'queue.addWithImageRefs',
  'agent.insert': 'agent.insertWithImageRefs',
  'agent.deliverUserMessageWithImages': 'agent.insertWithImageRefs',
}

type Params = Record<string, unknown>

/** The form of the method that takes references to uploaded images in place of the images. */
export function imageRefMethod(method: string, { imageRefs, images }: Params) {
  if (imageRefs === undefined) return method
  // An empty list is refused just as one beyond the limit is, and so are references that come
  // together with at least one image. An empty `images` array beside them is accepted.
  const valid =
    Array.isArray(imageRefs) &&
    imageRefs.length > 0 &&
    imageRefs.length <= imageRefLimit &&
    imageRefs.every((ref) => validateImageRef(ref)) &&
    (images === undefined || (Array.isArray(images) && !images.length))
  if (!valid) throw new Error('无效图片引用，草稿已保留')
  return referencingMethods[method] ?? method
}

/** Phone-control sessions take no permission mode from the user. */
export const isPhoneSession = ({ world, sessionId }: Params) =>
  world === 'workspace' && isPhoneSessionId(sessionId)

/**
 * Held as a live object and read again after awaits; copies taken in the constructor would hide a
 * new key, socket or account.
 */
interface CommandLink
  extends Pick<
    ControllerLink,
    'accountName' | 'aiGate' | 'cloudTargets' | 'host' | 'key' | 'linkDown' | 'nextId' | 'resolveTarget'
  > {
  readonly socket: RelaySocket | undefined
  /** Sends the frame, or answers with it while it waits for the socket. */
  send(frame: OutgoingFrame): OutgoingFrame | undefined
  /** Tells the link that something large is on its way, until the answer is called. */
  carryLarge(): () => void
}

interface CommandParts {
  hosted: Pick<HostedCatalogue, 'hostedEpoch' | 'workspaceOfferings'>
  settings: Pick<HostSettings, 'waitForPermissionModeSave'>
  sessionModels: Pick<
    SessionModels,
    'observeSessionModel' | 'sessionModelGeneration' | 'waitForDefaultModelSave'
  >
  cloud: Pick<CloudTargets, 'cloudRequest'>
}

/** Sends commands to the user's hosts and brings back their answers. */
export class HostCommands {
  constructor(
    private readonly link: CommandLink,
    private readonly parts: CommandParts,
    private readonly pending: PendingCommands,
  ) {}

  async command(
    method: string,
    params: object = {},
    timeoutMs = hostCommandTimeoutMs,
    host?: string,
  ): Promise<unknown> {
    const { link, parts } = this
    const given = params as Params
    // With `||` an empty string falls back to the selected host too.
    const candidate = host || link.host
    // Taken before the first await, so that the comparison further down notices when another
    // target has since taken the same id.
    const cloudTarget = candidate ? link.cloudTargets.get(candidate) : undefined
    const use = aiGateKinds[method]
    // A refusal by the gate ends the command here, before it has an id or a target.
    if (use) await link.aiGate(use)
    const sentMethod = imageRefMethod(method, given)
    const savesProject = method === 'sessions.project.save'
    const target = savesProject ? this.#projectTarget(candidate) : link.resolveTarget(candidate)
    // What starts or feeds an agent waits until the permission mode is saved, lest it overtake the
    // user's latest choice. Transcription has no use for the mode.
    if (use && use !== 'transcribe' && !isPhoneSession(given)) {
      await parts.settings.waitForPermissionModeSave(target)
    }

    // What the link looks like now, to be compared once the payload is encrypted; encryption takes
    // time in which the link may reconnect.
    const account = link.accountName()
    const { socket } = link
    const epoch = parts.hosted.hostedEpoch
    if (method === 'colleagues.create') {
      await parts.sessionModels.waitForDefaultModelSave(target)
      // The wait above may outlast a sign-in, and the colleague must not be created under the
      // other account.
      if (link.accountName() !== account) throw new Error('账号已切换，请重新创建同事')
    }

    const command = { id: link.nextId(), method: sentMethod, params }
    // Has to come before the request, because it notes the model generation at this moment.
    const read = this.#sessionRead(target, command)
    let result: unknown
    if (target.startsWith('cloud-')) {
      // Compares the objects, not the ids: an equal id with a new target object counts as changed.
      const sameTarget = () => cloudTarget !== undefined && link.cloudTargets.get(target) === cloudTarget
      if (!cloudTarget || !sameTarget()) throw new RelayLinkError('云 Nimbra 身份已变化')
      result = await parts.cloud.cloudRequest(target, command, timeoutMs)
      // After a change of target the answer still goes to the caller, but no model is learned from
      // it.
      if (sameTarget()) read?.(result)
    } else {
      const payload = await (savesProject ? notSentIfFailing(this.#encrypt(command)) : this.#encrypt(command))
      // Another socket counts as a change even if the link is up again by now.
      const linkChanged = link.linkDown() || link.socket !== socket || link.accountName() !== account
      // Saving a project is the strictest case: a new catalogue epoch stops it as well. The error
      // type tells the caller that nothing was sent.
      if (savesProject && (linkChanged || parts.hosted.hostedEpoch !== epoch)) {
        throw new ProjectWorkspaceNotSentError('连接已变化，项目文件夹尚未保存，请重新查看后操作')
      }
      // These act on a state the user has just looked at, which may be outdated after a
      // reconnection. Other commands, such as `sessions.get`, go on to the exchange.
      if (linkChanged && (method.startsWith('browser.takeover.') || method === 'attention.answer')) {
        throw new RelayLinkError('连接已断开，请重新查看当前状态后操作')
      }
      result = await this.#exchange(command, target, payload, this.#limit(timeoutMs))
      if (link.accountName() === account) read?.(result)
    }
    // Passes on the epoch from before the request, not the one in force when the answer arrives.
    return method === 'workspace.models' ? parts.hosted.workspaceOfferings(result, epoch) : result
  }

  /** Sends raw bytes along with the command. */
  async commandBinary(
    method: string,
    params: object,
    bytes: Uint8Array,
    timeoutMs = hostCommandTimeoutMs,
    host?: string,
  ): Promise<unknown> {
    const target = this.link.resolveTarget(host)
    const command = { id: this.link.nextId(), method, params }
    if (this.link.cloudTargets.has(target)) {
      return this.parts.cloud.cloudRequest(target, command, timeoutMs, undefined, bytes)
    }
    return this.#exchange(command, target, await this.#encrypt(command, bytes), this.#limit(timeoutMs))
  }

  /** Encrypts a command for a computer and waits for the end of its stream, whose events go to `onEvent`. */
  async stream(host: string, command: HostCommand, onEvent: (event: unknown) => void, limit?: TimeLimit) {
    return this.#exchange(command, host, await this.#encrypt(command), limit, onEvent)
  }

  /**
   * Resolves or rejects through the entry in `pending`; without a limit no time is set for it.
   */
  #exchange(
    { id, method }: HostCommand,
    host: string,
    payload: string,
    limit?: TimeLimit,
    onEvent?: (event: unknown) => void,
  ): Promise<unknown> {
    // Measures the encrypted text, so 65,537 characters are large and 65,536 are not.
    // `fs.readChunk` counts as large whatever its request measures.
    const isLarge = payload.length > largePayload || method === 'fs.readChunk'
    const arrived = isLarge ? this.link.carryLarge() : () => {}
    // The first event already shows that the large payload got through. `arrived` runs again on
    // later events and at the end, so it must bear repeated calls.
    const heard = (event: unknown) => {
      arrived()
      onEvent?.(event)
    }
    return new Promise((resolve, reject) => {
      // Entered before it is sent, so that even an immediate answer finds its command.
      this.pending.add(id, { host, resolve, reject, onEvent: heard }, limit)
      // `send` answers with the frame while that still waits for the socket, and the entry is told
      // of it.
      this.pending.queued(id, this.link.send({ t: 'to-host', host, payload }))
    }).finally(arrived)
  }

  async #encrypt(command: HostCommand, bytes?: Uint8Array) {
    const { key } = this.link
    if (!key) throw new Error('尚未连接')
    const payload = await encryptCommand(key, command, bytes)
    // Another sign-in came between: what was meant for the one must not leave with the other.
    if (this.link.key !== key) throw new RelayLinkError('连接已断开')
    return payload
  }

  /**
   * The error is made when the time runs out, so its text reflects the state of the link then, not
   * at sending.
   */
  #limit = (ms: number): TimeLimit => ({ ms, error: () => new UnconfirmedError(this.timeoutReason()) })

  timeoutReason = () =>
    this.link.linkDown()
      ? '与中继的连接已断开:命令没能发出去(不是对方电脑没响应)'
      : '电脑端无响应（可能离线）'

  /**
   * Turns a failure to find the target into the error that says nothing was sent. The check for a
   * broken link spares cloud targets, which do not go over this socket.
   */
  #projectTarget(candidate: string | undefined) {
    let target: string
    try {
      target = this.link.resolveTarget(candidate)
    } catch (error) {
      throw new ProjectWorkspaceNotSentError(errorMessage(error))
    }
    if (!this.link.cloudTargets.has(target) && this.link.linkDown()) {
      throw new ProjectWorkspaceNotSentError('连接已断开，项目文件夹尚未保存')
    }
    return target
  }

  /** What to do with the answer when the command reads a session: it tells the session's model. */
  #sessionRead(host: string, { method, params }: HostCommand) {
    const { id, world } = params as Params
    if (method !== 'sessions.get' || typeof id !== 'string') return undefined
    const { sessionModels } = this.parts
    // Applies when the params name neither world: without one, `cloud-1` gives `workspace` and
    // `mac` gives `code`.
    const cloudDefault = host.startsWith('cloud-') ? 'workspace' : 'code'
    const scope: SessionModelScope = {
      host,
      world: world === 'workspace' || world === 'code' ? world : cloudDefault,
      sessionId: id,
    }
    // Read now and not in the callback, where a model change made during the request would no
    // longer show.
    const generation = sessionModels.sessionModelGeneration(scope)
    return (session: unknown) => {
      if (isRecord(session) && typeof session.model === 'string') {
        sessionModels.observeSessionModel(scope, session, { generation })
      }
    }
  }
}

/**
 * The step is already running when it gets here; this changes the type of its error and keeps the
 * message.
 */
async function notSentIfFailing<T>(step: Promise<T>) {
  try {
    return await step
  } catch (error) {
    throw new ProjectWorkspaceNotSentError(errorMessage(error))
  }
}
