import { type CloudIdentity, parseCloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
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

interface Workspace {
  identity: CloudIdentity
  ready: boolean
}

/** Finds the account's cloud assistants, asks each what it offers and registers those with modules. */
export class CloudDiscovery {
  readonly #cloudModuleRows = new Map<string, CloudHostRow>()

  constructor(
    private readonly owner: CloudOwner,
    private readonly targets: CloudTargets,
    private readonly send: typeof fetch,
  ) {}

  forget() {
    this.#cloudModuleRows.clear()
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
    this.#prune(listed)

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

  /** Fails once account, relay, token or sign-in are not the ones that the discovery began with. */
  #guard({ base, token }: HttpAuth) {
    const { cloudEpoch } = this.targets
    return () => {
      const now = this.owner.httpAuth()
      if (this.targets.cloudEpoch !== cloudEpoch || now?.base !== base || now.token !== token) {
        throw new Error('云 Nimbra 账号已变化')
      }
    }
  }

  #requestFor({ base, token }: HttpAuth, guard: () => void): CloudRequest {
    return async (path, method, body, signal) => {
      guard()
      const { ok, status, text } = await this.#fetch(withoutEnding(base, '/') + path, {
        method,
        headers: { authorization: `Bearer ${token}`, ...(body && { 'content-type': 'application/json' }) },
        redirect: 'error',
        signal,
        ...(body && { body }),
      })
      guard()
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
    const listed = new Map<string, Workspace>()
    for (const entry of workspaces) {
      const workspace = readWorkspace(entry, this.owner.account)
      if (workspace) listed.set(workspace.identity.hostDeviceId, workspace)
    }
    return listed
  }

  #prune(listed: ReadonlyMap<string, Workspace>) {
    for (const [host, row] of this.#cloudModuleRows) {
      if (listed.get(host)?.identity.generation !== row.cloudGeneration) this.#cloudModuleRows.delete(host)
    }
    for (const [host, transport] of [...this.targets.cloudTargets]) {
      const workspace = listed.get(host)
      const current = workspace?.ready && workspace.identity.generation === transport.identity.generation
      if (!current) this.targets.removeCloudTarget(host)
    }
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
        return undefined
      }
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

function readWorkspace(entry: unknown, account: string): Workspace | undefined {
  if (!isRecord(entry)) return undefined
  const { workspaceId, hostDeviceId, generation, state, desiredState, ownerAccountId } = entry
  if (state === 'deleted' || state === 'deleting' || desiredState === 'deleted') return undefined
  if (account && ownerAccountId !== undefined && ownerAccountId !== account) return undefined
  const own = { workspaceId, hostDeviceId, generation }
  const identity = parseCloudIdentity(entry.identity ?? { kind: 'cloud-nimbra', ...own })
  const fields = ['workspaceId', 'hostDeviceId', 'generation'] as const
  if (!identity || fields.some((field) => own[field] !== undefined && own[field] !== identity[field]))
    return undefined
  return { identity, ready: state === 'ready' && (desiredState === undefined || desiredState === 'ready') }
}
