import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { parseJson } from '#shared/json.ts'
import { sameJson } from '#shared/sameJson.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { readErrorShape } from '../errors.ts'
import type { HttpAuth } from '../link.ts'
import type { HostRow } from '../socket/frames.ts'
import type { CloudModuleFlags } from './moduleFlags.ts'
import type { CloudOwner, CloudTargets } from './targets.ts'
import { CloudRpcTransport } from './transport.ts'
import { CloudHttpError, type CloudRequest, NetworkFailure, OutdatedSession } from './wire.ts'
import { type CloudWorkspace, readWorkspaces } from './workspaces.ts'

const timeoutMs = 15_000
const unreachable = '暂时无法连接云 Nimbra'

/** A cloud assistant as a row among the computers, with what it offers. */
export interface CloudHostRow extends HostRow, CloudModuleFlags {
  cloudGeneration: number
}

/** An assistant in the cloud that the relay lists and that nobody is deleting. */
export type ListedAssistant = CloudWorkspace & { identity: CloudIdentity }

/** Finds the account's cloud assistants, asks each what it offers and registers those with modules. */
export class CloudDiscovery {
  readonly #cloudModuleRows = new Map<string, CloudHostRow>()
  #looks = 0
  /** The newest look whose answer is known here. */
  #answered = 0
  /** All that the relay lists. Nothing until it has told; an outage changes nothing. */
  workspaces: readonly CloudWorkspace[] | undefined
  /** Those of them that nobody is deleting, by device. */
  listed: ReadonlyMap<string, ListedAssistant> | undefined
  /** Those that are ready and have no modules. */
  readonly plain = new Map<string, CloudIdentity>()

  constructor(
    private readonly owner: CloudOwner,
    private readonly targets: CloudTargets,
    private readonly send: typeof fetch,
  ) {}

  forget() {
    this.#answered = 0
    this.#cloudModuleRows.clear()
    this.workspaces = undefined
    this.listed = undefined
    this.plain.clear()
  }

  /** A way to an assistant, for whoever keeps it. */
  transportTo(identity: CloudIdentity) {
    const auth = this.owner.httpAuth()
    return auth && new CloudRpcTransport(identity, this.#requestFor(auth, this.#guard(auth)))
  }

  /** Asks the relay which there are; an older answer never replaces a newer one. */
  async look() {
    const auth = this.owner.httpAuth()
    if (!auth?.token) return
    const look = ++this.#looks
    const guard = this.#guard(auth)
    const limit = AbortSignal.timeout(timeoutMs)
    try {
      const reply = await this.#requestFor(auth, guard)('/cloud/workspaces', 'GET', undefined, limit)
      guard()
      const workspaces = readWorkspaces(reply, this.owner.account)
      if (!workspaces) throw new Error('无效云 Nimbra 名单')
      if (look > this.#answered) this.#take(workspaces, look)
    } catch (error) {
      if (look > this.#answered) throw limit.aborted ? new NetworkFailure(unreachable) : error
    }
  }

  #take(workspaces: readonly CloudWorkspace[], look: number) {
    this.#answered = look
    const isNews = !sameJson(this.workspaces, workspaces)
    if (isNews) {
      this.workspaces = workspaces
      this.listed = new Map(
        workspaces.filter(isListed).map((workspace) => [workspace.identity.hostDeviceId, workspace]),
      )
    }
    this.#prune()
    if (isNews) this.owner.changed()
  }

  async run(): Promise<CloudHostRow[]> {
    const auth = this.owner.httpAuth()
    if (!auth?.token) return []
    const guard = this.#guard(auth)
    const request = this.#requestFor(auth, guard)
    await this.look()
    const { listed = new Map<string, ListedAssistant>() } = this

    const found: CloudHostRow[] = []
    let failed = false
    for (const [host, workspace] of listed) {
      if (workspace.ready) {
        const outcome = await this.#probe(workspace.identity, request, guard)
        if (outcome !== 'failed') {
          if (outcome) found.push(outcome)
          continue
        }
        failed = true
      }
      const known = this.#cloudModuleRows.get(host)
      if (known) found.push({ ...known, online: false })
    }
    if (!found.length && failed) throw new Error(unreachable)
    return found
  }

  /**
   * The token of this moment, which is renewed when the line comes up, at most hourly. Fails once account, relay or
   * sign-in are not the ones that the discovery began with.
   */
  #guard({ base }: HttpAuth) {
    const { cloudEpoch } = this.targets
    return () => {
      const now = this.owner.httpAuth()
      if (this.targets.cloudEpoch !== cloudEpoch || now?.base !== base || !now.token) {
        throw new OutdatedSession()
      }
      return now.token
    }
  }

  #requestFor({ base }: HttpAuth, guard: () => string): CloudRequest {
    return async (path, method, body, signal) => {
      const token = guard()
      const { ok, status, text } = await this.#fetch(withoutEnding(base, '/') + path, {
        method,
        headers: { authorization: `Bearer ${token}`, ...(body && { 'content-type': 'application/json' }) },
        redirect: 'error',
        signal,
        ...(body && { body }),
      })
      if (guard() !== token && status === 401) throw new NetworkFailure(unreachable)
      if (status === 401 || (status === 403 && path === '/cloud/workspaces')) this.targets.clearCloudSession()
      if (!ok) throw new CloudHttpError(status, readErrorShape(parseJson(text)).message)
      return parseJson(text)
    }
  }

  /** A reply that breaks off counts as none. */
  async #fetch(url: string, init: RequestInit) {
    try {
      const reply = await this.send(url, init)
      return { ok: reply.ok, status: reply.status, text: await reply.text() }
    } catch (error) {
      if (init.signal?.aborted) throw error
      throw new NetworkFailure('无法连接中继服务', { cause: error })
    }
  }

  #prune() {
    for (const [host, row] of this.#cloudModuleRows) {
      if (this.listed?.get(host)?.identity.generation !== row.cloudGeneration)
        this.#cloudModuleRows.delete(host)
    }
    for (const [host, { identity }] of [...this.targets.cloudTargets])
      if (!this.#isReady(identity)) this.targets.removeCloudTarget(host)
    for (const [host, identity] of [...this.plain]) if (!this.#isReady(identity)) this.plain.delete(host)
  }

  #isReady({ hostDeviceId, generation }: CloudIdentity) {
    const workspace = this.listed?.get(hostDeviceId)
    return workspace?.ready === true && workspace.identity.generation === generation
  }

  /** The assistant's row, nothing when it offers no module, or "failed" when it didn't answer. */
  async #probe(identity: CloudIdentity, request: CloudRequest, guard: () => void) {
    const host = identity.hostDeviceId
    const registered = () => this.targets.cloudTargets.get(host)
    const before = registered()
    const transport = before ?? new CloudRpcTransport(identity, request)
    try {
      const flags = await transport.probeModules(AbortSignal.timeout(timeoutMs)).catch(() => undefined)
      guard()
      if (!flags) return 'failed'
      if (registered() !== before || !this.#isReady(identity)) return undefined
      if (!flags.cloudCode && !flags.cloudColleagues && !flags.cloudAssistantCalls) {
        this.#cloudModuleRows.delete(host)
        this.plain.set(host, identity)
        return undefined
      }
      this.plain.delete(host)
      if (!before) this.targets.registerCloudTarget(identity, transport)
      const row: CloudHostRow = {
        device: host,
        name: '云 Nimbra',
        platform: 'linux',
        online: true,
        cloudGeneration: identity.generation,
        ...flags,
      }
      this.#cloudModuleRows.set(host, row)
      return { ...row }
    } finally {
      if (registered() !== transport) transport.close()
    }
  }
}

const isListed = (workspace: CloudWorkspace): workspace is ListedAssistant =>
  workspace.identity !== undefined && !workspace.leaving
