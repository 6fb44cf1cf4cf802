import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import type { CloudHostRow, ListedAssistant } from '../cloud/discovery.ts'
import type { CloudRpcTransport } from '../cloud/transport.ts'
import { isOutage, OutdatedSession } from '../cloud/wire.ts'
import type { CloudWorkspace } from '../cloud/workspaces.ts'
import type { Controller } from '../controller.ts'
import type { HttpAuth } from '../link.ts'

/** What cloud clients need of the app-wide controller. */
interface CloudClientsOwner {
  readonly state: { selectedHost: string | undefined }
  readonly account: string
  readonly username: string
  httpAuth(): HttpAuth | null
  spawn(): Controller
  detach(controller: Controller): void
  changed(): void
}

type Fields = Record<string, unknown>

/** Puts another function before a member, for callers outside and inside the controller alike. */
function wrap<Name extends 'command' | 'commandBinary' | 'runOn' | 'subscribeOn'>(
  controller: Controller,
  name: Name,
  around: (original: Controller[Name]) => Controller[Name],
) {
  const original = controller[name].bind(controller) as Controller[Name]
  Object.defineProperty(controller, name, { value: around(original) })
}

const inWorld = <World extends string>(world: World, params: object | undefined) => ({
  world,
  ...defined(params),
})

const defined = (params: Fields | object = {}) =>
  Object.fromEntries(Object.entries(params).filter(([, value]) => value !== undefined))

/**
 * The controllers of cloud assistants: one for all that offer modules, which finds every assistant, and one for each of
 * the others, which only have a conversation. None opens a socket.
 */
export class CloudClients {
  readonly #assistants = new Map<string, Controller>()
  #modules: Controller | undefined
  #moduleOwner = ''
  #moduleRows: readonly CloudHostRow[] = []

  constructor(private readonly owner: CloudClientsOwner) {}

  /** Equal as long as account and relay are; empty while signed out. Each request takes the token of its moment. */
  moduleOwnerKey(): string {
    const auth = this.owner.httpAuth()
    return auth?.token ? JSON.stringify([this.owner.account, auth.base]) : ''
  }

  controllers = () => [...this.#assistants.values(), ...(this.#modules ? [this.#modules] : [])]

  get moduleClient() {
    return this.#modules
  }

  assistant = (host: string) => this.#assistants.get(host)

  /** The controller of a cloud host, or undefined for a computer. */
  ownerOf(device: string): Controller | undefined {
    if (this.#modules && this.#moduleRows.some((row) => row.device === device)) {
      const reachable = this.moduleHosts.some((row) => row.device === device && row.online)
      if (!reachable || !this.moduleIdentity(device)) throw new Error('云 Nimbra 已离线')
      return this.#modules
    }
    const assistant = this.#assistants.get(device)
    if (!assistant && device.startsWith('cloud-')) throw new Error('云 Nimbra 尚未注册')
    return assistant
  }

  // Assistants with modules

  /** The controller for the account and relay of now; none while signed out. */
  #currentClient() {
    const key = this.moduleOwnerKey()
    if (key !== this.#moduleOwner) this.close()
    if (key) this.#modules ??= this.#createModuleClient(key)
    return this.#modules
  }

  /** Asks the relay which assistants there are, but not them what they offer: `workspaces` has the newest answer. */
  look = async (): Promise<void> => {
    try {
      await this.#currentClient()?.parts.cloud.discovery.look()
    } catch (error) {
      if (!(error instanceof OutdatedSession)) throw error
      await this.look()
    }
  }

  async cloudModuleHosts(): Promise<readonly CloudHostRow[]> {
    const client = this.#currentClient()
    if (!client) return []
    const key = this.#moduleOwner
    const current = () => this.#modules === client && this.moduleOwnerKey() === key
    try {
      const rows = await client.cloudModuleHosts()
      if (!current()) return []
      this.#keepPlain(client)
      this.#show(rows)
      return this.moduleHosts
    } catch (error) {
      // In an outage nobody knows how they are, so they stay as they were.
      if (current() && !isOutage(error))
        this.#show(this.#moduleRows.map((row) => ({ ...row, online: false })))
      throw error
    }
  }

  /** Those without modules are registered by themselves: they can be talked to all the same. */
  #keepPlain(client: Controller) {
    const { discovery } = client.parts.cloud
    for (const host of [...this.#assistants.keys()])
      if (!discovery.plain.has(host)) this.removeCloudTarget(host)
    for (const [host, identity] of discovery.plain) {
      const [registered] = this.#assistants.get(host)?.cloudAssistTargets ?? []
      if (registered?.generation === identity.generation) continue
      const transport = discovery.transportTo(identity)
      if (transport) this.registerCloudTarget(identity, transport)
    }
  }

  /** All that the relay lists of the account's assistants, former ones too; nothing until it has told. */
  get workspaces(): readonly CloudWorkspace[] | undefined {
    return this.#isCurrent() ? this.#modules?.parts.cloud.discovery.workspaces : undefined
  }

  /** Those of them that nobody is deleting, by device. */
  get listed(): ReadonlyMap<string, ListedAssistant> | undefined {
    return this.#isCurrent() ? this.#modules?.parts.cloud.discovery.listed : undefined
  }

  /** Those that can be opened: with what they offer, where that is more than a conversation. */
  get hosts(): readonly CloudHostRow[] {
    const plain = this.cloudAssistTargets.map(({ hostDeviceId, generation }) => ({
      device: hostDeviceId,
      name: '云 Nimbra',
      platform: 'linux',
      online: true,
      cloudGeneration: generation,
    }))
    return [...this.moduleHosts, ...plain]
  }

  #show(rows: readonly CloudHostRow[]) {
    this.#moduleRows = rows
    this.owner.changed()
  }

  /** The assistants found last; one whose connection was lost or replaced since is offline. */
  get moduleHosts(): readonly CloudHostRow[] {
    if (!this.#isCurrent()) return []
    return this.#moduleRows.map((row) => {
      const lost = row.online && this.moduleIdentity(row.device)?.generation !== row.cloudGeneration
      return lost ? { ...row, online: false } : row
    })
  }

  moduleIdentity(host: string): CloudIdentity | undefined {
    if (!this.#isCurrent()) return undefined
    return this.#modules?.cloudAssistTargets.find((identity) => identity.hostDeviceId === host)
  }

  clearModuleClient() {
    const client = this.#modules
    this.#modules = undefined
    this.#moduleOwner = ''
    this.#moduleRows = []
    if (this.owner.state.selectedHost?.startsWith('cloud-')) this.owner.state.selectedHost = undefined
    if (!client) return
    this.owner.detach(client)
    client.close()
  }

  #isCurrent = () => this.#modules !== undefined && this.moduleOwnerKey() === this.#moduleOwner

  #createModuleClient(key: string) {
    const client = this.owner.spawn()
    this.#moduleOwner = key
    client.status = 'online'
    client.account = this.owner.account
    client.httpAuth = () => (this.moduleOwnerKey() === key ? this.owner.httpAuth() : null)
    wrap(
      client,
      'command',
      (command) => (method, params, timeoutMs, host) =>
        command(method, inWorld('code', params), timeoutMs, host),
    )
    wrap(
      client,
      'commandBinary',
      (command) => (method, params, bytes, timeoutMs, host) =>
        command(method, inWorld('code', params), bytes, timeoutMs, host),
    )
    wrap(
      client,
      'runOn',
      (run) =>
        (host, params, ...more) =>
          run(host, inWorld('code', params), ...more),
    )
    wrap(
      client,
      'subscribeOn',
      (subscribe) => (host, sessionId, onEvent, options) =>
        subscribe(host, sessionId, onEvent, inWorld('code', options)),
    )
    return client
  }

  // Assistants without modules

  registerCloudTarget(identity: CloudIdentity, transport: CloudRpcTransport) {
    const host = identity.hostDeviceId
    const registered = this.#assistants.get(host)?.cloudAssistTargets[0]
    const replaced =
      registered &&
      (registered.workspaceId !== identity.workspaceId || registered.generation !== identity.generation)
    if (replaced) this.removeCloudTarget(host)
    const client = this.#assistants.get(host) ?? this.#createAssistant(host)
    client.account = this.owner.account
    client.username = this.owner.username
    client.status = 'online'
    client.hostsSeen = true
    client.hosts = [{ device: host, name: '云 Nimbra', platform: 'linux', online: true }]
    this.#assistants.set(host, client)
    client.registerCloudTarget(identity, transport)
    client.host = host
  }

  removeCloudTarget(host: string) {
    const client = this.#assistants.get(host)
    if (!client) return
    this.#assistants.delete(host)
    client.removeCloudTarget(host)
    this.owner.detach(client)
    this.owner.changed()
  }

  get cloudAssistTargets(): CloudIdentity[] {
    return [...this.#assistants.values()].flatMap((client) => client.cloudAssistTargets)
  }

  close() {
    this.clearModuleClient()
    for (const host of [...this.#assistants.keys()]) this.removeCloudTarget(host)
  }

  #createAssistant(host: string) {
    const client = this.owner.spawn()
    wrap(
      client,
      'command',
      (command) => (method, params, timeoutMs, given) =>
        command(method, inWorld('workspace', params), timeoutMs, given ?? host),
    )
    wrap(
      client,
      'commandBinary',
      (command) => (method, params, bytes, timeoutMs, given) =>
        command(method, inWorld('workspace', params), bytes, timeoutMs, given ?? host),
    )
    return client
  }
}
