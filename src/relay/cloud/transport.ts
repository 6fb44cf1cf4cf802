/*
 * Sends commands to a cloud host and follows their answers by polling with a cursor. Commands pass
 * through normalisation, which depends on the module flags; these start empty and are filled from
 * the host's system.info answers. Some reads share one call, and any other command or new notice
 * makes the transport forget those calls so that later reads start afresh. A single lifetime
 * signal ends everything: closing the transport, or a notice loop that fails, stops all calls for
 * good.
 */
import { randomId } from '#platform/randomId.ts'
import { type CloudIdentity, parseCloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { isRecord } from '#shared/records.ts'
import { errorMessage, RelayLinkError } from '../errors.ts'
import type { HostCommand } from '../socket/frames.ts'
import { abortableDelay, followSignals } from './abortable.ts'
import { type CloudModuleFlags, deltaModuleFlags, moduleFlags } from './moduleFlags.ts'
import { normalizeCloudCommand } from './normalize.ts'
import { coalescedReadMethods, pollingPace } from './pollingPace.ts'
import { CoalescedReads } from './reads.ts'
import {
  type CloudCommand,
  CloudHttpError,
  type CloudRequest,
  checkCloudRpcJsonSize,
  decodeCloudRpcBinary,
  encodeCloudRpcBinary,
  type HostReply,
  isOutage,
  NetworkFailure,
  parseNoticeItem,
  parseNoticePage,
  parsePage,
  parsePageItem,
  parseReceipt,
  requireCloudRpcObject,
} from './wire.ts'

type ReplyHandler = (reply: HostReply) => void

const attempts = 3
/** How long to wait between two looks during an outage: at first, and at most. */
const outageMs = 500
const longestOutageMs = 4000
/** The host may have the command all the same, just as when the link to a computer goes. */
const withoutAnswer = (error: unknown, signal: AbortSignal) =>
  signal.aborted ? signal.reason : new RelayLinkError(errorMessage(error), { cause: error })

/**
 * A refusal has ok set to false and ends the call too, hence the comparison with undefined. Only
 * events leave it open.
 */
const isTerminal = (reply: HostReply) => reply.ok !== undefined || reply.done === true

/**
 * Carries the commands for one cloud-hosted assistant over the relay's HTTP API: a POST hands a command over,
 * pages of its answers are fetched until the last one. Notices are polled beside it.
 */
export class CloudRpcTransport {
  readonly identity: CloudIdentity
  modules: CloudModuleFlags = {}
  /** False while the phone has no way to the relay; the host itself may be fine. */
  isReachable = true
  readonly #lifetime = new AbortController()
  /**
   * Must stay below the lifetime field, as fields are set up in order and this one reads it.
   */
  readonly #reads = new CoalescedReads(this.#lifetime.signal)

  constructor(
    identity: CloudIdentity,
    private readonly request: CloudRequest,
  ) {
    const { kind, workspaceId, hostDeviceId, generation } = identity
    const sound =
      kind === 'cloud-nimbra' &&
      workspaceId &&
      hostDeviceId.startsWith('cloud-') &&
      Number.isSafeInteger(generation) &&
      generation >= 1
    if (!sound) throw new Error('无效云 Nimbra 身份')
    // A frozen copy, so a caller that changes its own object later can't redirect commands to
    // another workspace or generation.
    this.identity = Object.freeze({ ...identity })
  }

  normalize({ id, method, params }: HostCommand): CloudCommand {
    return normalizeCloudCommand({ id, method, params: { ...params } }, this.modules)
  }

  close() {
    this.#lifetime.abort(new Error('云 Nimbra 连接已关闭'))
  }

  /** Sends the command and hands on every answer, under the command's own id, until the last one. */
  async execute(command: CloudCommand, onResponse: ReplyHandler, bytes?: Uint8Array, signal?: AbortSignal) {
    if (coalescedReadMethods.has(command.method) && !bytes) {
      const normalized = this.normalize(command)
      // The shared call runs on the signal it gets from the join, not on this caller's, so one
      // caller can leave while the others still get their answer.
      return this.#reads.join(normalized, onResponse, signal, (shared, handler) =>
        this.executeBound(normalized, handler, undefined, shared),
      )
    }
    // Whatever is not a shared read may change something. A read that starts from now on must not
    // join one that began before this command.
    this.#reads.forget()
    try {
      await this.executeBound(
        command,
        (reply) => {
          // Reads begun while the command ran may have seen the old state. Forgetting comes before
          // the handler, so a read started from there is already a fresh one.
          if (isTerminal(reply)) this.#reads.forget()
          onResponse(reply)
        },
        bytes,
        signal,
      )
    } catch (error) {
      // A command that failed here may still have taken effect on the host.
      this.#reads.forget()
      throw error
    }
  }

  /** One command on its own, never joined with another. A probe asks before the host's modules are known. */
  async executeBound(
    command: CloudCommand,
    onResponse: ReplyHandler,
    bytes?: Uint8Array,
    signal?: AbortSignal,
    probe = false,
  ) {
    const call = followSignals(signal, this.#lifetime.signal)
    try {
      // The briefing is what confirms the calls flag, so it can't wait for it. The flag is assumed
      // for this one command, and the stored flags stay as they are.
      const assumed = probe && command.method === 'call.briefing' ? { cloudCalls: 1 as const } : this.modules
      const normalized = normalizeCloudCommand(command, assumed)
      const rpcId = await this.#send(normalized, bytes, call.signal)
      // From the receipt on the host has the command, so whatever fails here, even a 404 or an
      // error thrown by the handler, is reported as a lost link and not as a refusal.
      await this.#follow(rpcId, normalized, onResponse, call.signal).catch((error: unknown) => {
        throw withoutAnswer(error, call.signal)
      })
    } finally {
      call.release()
    }
  }

  async #send(command: CloudCommand, bytes: Uint8Array | undefined, signal: AbortSignal) {
    // Made once, outside the retries, so that each try carries the same id and the receipt can be
    // checked against it.
    const requestId = randomId()
    const body = JSON.stringify({
      workspaceId: this.identity.workspaceId,
      requestId,
      expectedGeneration: this.identity.generation,
      command,
      binaryBase64: bytes && encodeCloudRpcBinary(bytes),
    })
    // Stands outside the try block, so a body that is too large fails with its own error and not
    // as a lost link.
    checkCloudRpcJsonSize(body)
    const tries = command.method === 'browser.viewer.input' ? 1 : attempts
    try {
      const post = () => this.request('/cloud/rpc', 'POST', body, signal)
      return parseReceipt(await this.#persist(tries, signal, post), requestId)
    } catch (error) {
      throw error instanceof CloudHttpError && error.isRefusal ? error : withoutAnswer(error, signal)
    }
  }

  async #follow(rpcId: string, command: CloudCommand, onResponse: ReplyHandler, signal: AbortSignal) {
    const pace = pollingPace(command)
    let cursor = 0
    let finished = false
    for (;;) {
      const before = cursor
      const path = `/cloud/rpc/${encodeURIComponent(rpcId)}?after=${cursor}`
      const page = parsePage(await this.read(path, signal), cursor)
      for (const item of page.items) {
        const { seq, response, binaryBase64 } = parsePageItem(item, page.nextSeq, command.id)
        // A page may repeat what was already handed on. Gaps between numbers are accepted, but
        // numbers must rise.
        if (seq <= cursor) continue
        cursor = seq
        if (binaryBase64 !== undefined) {
          if (!isRecord(response.result)) throw new Error('云 RPC 二进制结果缺失')
          response.result.binaryBody = decodeCloudRpcBinary(binaryBase64)
        }
        if (finished) continue
        finished = isTerminal(response)
        if (command.method === 'system.info' && response.ok) await this.#learn(response, signal)
        onResponse(response)
      }
      // Comes before the checks below: once the last answer is in, an unknown state or a cursor
      // that doesn't fit no longer matters.
      if (finished) return
      if (page.state === 'unknown') throw new Error('云 RPC 执行结果未知，不会自动重放')
      if (page.done) throw new Error('云 RPC 已结束但缺少终止响应')
      // With 4 as the last number taken and nextSeq 5, an answer is missing from the page, and
      // going on would hide that.
      if (page.nextSeq !== cursor) throw new Error('云 RPC 分页游标不匹配')
      await abortableDelay(signal, pace(cursor > before))
    }
  }

  /** Takes from the host's own account of itself what it can do, and calls only when their route answers. */
  async #learn(reply: HostReply, signal: AbortSignal) {
    const info = isRecord(reply.result) ? reply.result : {}
    const known = parseCloudIdentity(this.identity) !== undefined
    // The extra request goes out only if the host claims calls. It is a call.briefing, so it
    // doesn't lead back into this method.
    const calls = known && info.cloudCalls === 1 && (await this.confirmCallRoute(signal))
    if (!calls && 'cloudCalls' in info) {
      const { cloudCalls: _, ...rest } = info
      reply.result = rest
    }
    // These three flags are dropped and return only if the new answer supports them; the others
    // stay as the last probe left them.
    const {
      cloudCalls: _,
      cloudWorkspaceSessionsDelta: __,
      sessionsFullDisplayDelta: ___,
      ...others
    } = this.modules
    this.modules = { ...others, ...(calls && { cloudCalls: 1 }), ...(known && deltaModuleFlags(info)) }
  }

  /** Whether the host really takes calls. */
  async confirmCallRoute(signal: AbortSignal): Promise<boolean> {
    if (this.modules.cloudCalls) return true
    const params = { world: 'workspace', sessionId: 'workspace-main', capabilityProbe: true }
    try {
      const reply = await this.#probe('call.briefing', params, signal)
      return reply?.ok === true && isRecord(reply.result) && reply.result.cloudCalls === 1
    } catch (error) {
      if (signal.aborted) throw error
      return false
    }
  }

  /** Asks the host what it offers; a failed probe leaves it with nothing confirmed. */
  async probeModules(signal: AbortSignal): Promise<CloudModuleFlags> {
    try {
      if (!parseCloudIdentity(this.identity)) throw new Error('无效云 Nimbra 身份')
      const reply = await this.#probe('system.info', {}, signal)
      if (!reply?.ok) throw new Error(reply?.error)
      // The result has already been through #learn, so a calls claim that was not confirmed is
      // gone from it.
      this.modules = moduleFlags(isRecord(reply.result) ? reply.result : {})
      return { ...this.modules }
    } catch (error) {
      this.modules = {}
      throw error
    }
  }

  async #probe(method: string, params: Record<string, unknown>, signal: AbortSignal) {
    let last: HostReply | undefined
    const keep = (reply: HostReply) => {
      last = reply
    }
    await this.executeBound({ id: randomId(), method, params }, keep, undefined, signal, true)
    return last
  }

  async read(path: string, signal: AbortSignal): Promise<Record<string, unknown>> {
    return this.#persist(attempts, signal, async () => {
      const page = requireCloudRpcObject(await this.request(path, 'GET', undefined, signal))
      signal.throwIfAborted()
      checkCloudRpcJsonSize(page)
      return page
    })
  }

  /** Polls the host's notices until something ends it, which no outage does; the transport is closed then. */
  async notices(onNotice: ReplyHandler, onReachChange = () => {}): Promise<never> {
    const { signal } = this.#lifetime
    const { workspaceId, generation } = this.identity
    let cursor = 0
    try {
      for (;;) {
        signal.throwIfAborted()
        const path = `/cloud/rpc/notices?workspaceId=${encodeURIComponent(workspaceId)}&after=${cursor}`
        const page = parseNoticePage(
          await this.#readInTheEnd(path, signal, onReachChange),
          cursor,
          generation,
        )
        for (const item of page.items) {
          const { seq, notice } = parseNoticeItem(item, page.nextSeq)
          if (seq <= cursor) continue
          cursor = seq
          // Done even for a notice this app doesn't know, since it may still mean that something
          // changed.
          this.#reads.forget()
          if (notice) onNotice(notice)
        }
        if (page.nextSeq !== cursor) throw new Error('云 RPC 通知游标不匹配')
        await abortableDelay(signal)
      }
    } catch (error) {
      this.close()
      throw error
    }
  }

  async #readInTheEnd(path: string, signal: AbortSignal, onReachChange: () => void) {
    const reach = (isReachable: boolean) => {
      if (this.isReachable === isReachable) return
      this.isReachable = isReachable
      onReachChange()
    }
    // Waits 500, 1000, 2000 and then 4000 ms each time. Every look is itself up to three tries,
    // and the first success ends the loop.
    for (let wait = outageMs; ; wait = Math.min(2 * wait, longestOutageMs)) {
      try {
        const page = await this.read(path, signal)
        reach(true)
        return page
      } catch (error) {
        if (!isOutage(error) || signal.aborted) throw error
        reach(false)
        await abortableDelay(signal, wait)
      }
    }
  }

  /** Tries again after a failure of the network, and after no other. */
  async #persist<T>(tries: number, signal: AbortSignal, action: () => Promise<T>): Promise<T> {
    // Three tries start with 2 left, so the failure that finds 0 is thrown without another wait.
    for (let left = tries - 1; ; left--) {
      try {
        signal.throwIfAborted()
        return await action()
      } catch (error) {
        // After an abort its reason replaces whatever error the action gave, so callers see why
        // the call was ended.
        if (signal.aborted) throw signal.reason
        if (left <= 0 || !(error instanceof NetworkFailure)) throw error
        await abortableDelay(signal)
      }
    }
  }
}
