import { definedFields } from '#shared/definedFields.ts'
import { type CloudIdentity, parseCloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import type { HttpAuth } from '../link.ts'
import type { HostRow } from '../socket/frames.ts'
import type { CloudModuleFlags } from './moduleFlags.ts'
import type { CloudOwner, CloudTargets } from './targets.ts'
import { CloudRpcTransport } from './transport.ts'
import { CloudHttpError, type CloudRequest, NetworkFailure } from './wire.ts'

const timeoutMs = 15_000
const unreachable = '暂时无法连接云 Nimbra'

/** A cloud assistant as a row among the computers, with what it offers. */
export interface CloudHostRow extends HostRow, CloudModuleFlags {
  cloudGeneration: number
}

/** An assistant in the cloud that the relay lists and that nobody is deleting. */
export interface ListedAssistant {
  identity: CloudIdentity
  ready: boolean
  /** What its user calls it. */
  name?: string
}

/** Finds the account's cloud assistants, asks each what it offers and registers those with modules. */
export class CloudDiscovery {
  readonly #cloudModuleRows = new Map<string, CloudHostRow>()
  /** By device. Nothing until the relay has told; an outage changes nothing. */
  listed: ReadonlyMap<string, ListedAssistant> | undefined
  /** Those that are ready and have no modules. */
  readonly plain = new Map<string, CloudIdentity>()

  constructor(
    private readonly owner: CloudOwner,
    private readonly targets: CloudTargets,
    private readonly send: typeof fetch,
  ) {}

  forget() {
    this.#cloudModuleRows.clear()
    this.listed = undefined
    this.plain.clear()
  }

  /** A way to an assistant, for whoever keeps it. */
  transportTo(identity: CloudIdentity) {
    const auth = this.owner.httpAuth()
    return auth && new CloudRpcTransport(identity, this.#requestFor(auth, this.#guard(auth)))
  }

  async run(): Promise<CloudHostRow[]> {
    const auth = this.owner.httpAuth()
    if (!auth?.token) return []
    const guard = this.#guard(auth)
    const request = this.#requestFor(auth, guard)
    const limit = AbortSignal.timeout(timeoutMs)
    const reply = await request('/cloud/workspaces', 'GET', undefined, limit).catch((error) => {
      throw limit.aborted ? new NetworkFailure(unreachable) : error
    })
    guard()
    const listed = this.#listed(reply)
    if (!this.listed || !sameJson([...this.listed], [...listed])) this.listed = listed
    this.#prune(listed)
    this.owner.changed()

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
   * The token of this moment, which is renewed every hour. Fails once account, relay or sign-in are not the ones that the
   * discovery began with.
   */
  #guard({ base }: HttpAuth) {
    const { cloudEpoch } = this.targets
    return () => {
      const now = this.owner.httpAuth()
      if (this.targets.cloudEpoch !== cloudEpoch || now?.base !== base || !now.token) {
        throw new Error('云 Nimbra 账号已变化')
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
      if (!ok) throw new CloudHttpError(status)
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

  #listed(reply: unknown) {
    const workspaces = isRecord(reply) ? reply.workspaces : undefined
    if (!Array.isArray(workspaces)) throw new Error('无效云 Nimbra 名单')
    const listed = new Map<string, ListedAssistant>()
    for (const entry of workspaces) {
      const workspace = readWorkspace(entry, this.owner.account)
      if (workspace) listed.set(workspace.identity.hostDeviceId, workspace)
    }
    return listed
  }

  #prune(listed: ReadonlyMap<string, ListedAssistant>) {
    for (const [host, row] of this.#cloudModuleRows) {
      if (listed.get(host)?.identity.generation !== row.cloudGeneration) this.#cloudModuleRows.delete(host)
    }
    const isReady = (host: string, { generation }: CloudIdentity) => {
      const workspace = listed.get(host)
      return workspace?.ready && workspace.identity.generation === generation
    }
    for (const [host, { identity }] of [...this.targets.cloudTargets])
      if (!isReady(host, identity)) this.targets.removeCloudTarget(host)
    for (const [host, identity] of [...this.plain]) if (!isReady(host, identity)) this.plain.delete(host)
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
      if (registered() !== before) return undefined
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

function readWorkspace(entry: unknown, account: string): ListedAssistant | undefined {
  if (!isRecord(entry)) return undefined
  const { workspaceId, hostDeviceId, generation, state, desiredState, ownerAccountId } = entry
  if (state === 'deleted' || state === 'deleting' || desiredState === 'deleted') return undefined
  if (account && ownerAccountId !== undefined && ownerAccountId !== account) return undefined
  const own = { workspaceId, hostDeviceId, generation }
  const identity = parseCloudIdentity(entry.identity ?? { kind: 'cloud-nimbra', ...own })
  const fields = ['workspaceId', 'hostDeviceId', 'generation'] as const
  if (!identity || fields.some((field) => own[field] !== undefined && own[field] !== identity[field]))
    return undefined
  return definedFields({
    identity,
    ready: state === 'ready' && (desiredState === undefined || desiredState === 'ready'),
    name: trimmedText(entry.name),
  })
}
