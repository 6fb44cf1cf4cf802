import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { tokenIdentity } from '#shared/account/tokenIdentity.ts'
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { quietly } from '#shared/Listeners.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import type { ControllerAdapters } from './adapters.ts'
import { Changes } from './changes.ts'
import type { CloudRpcTransport } from './cloud/transport.ts'
import { Controller } from './controller.ts'
import { RelayLinkError } from './errors.ts'
import { httpToWsUrl } from './http/addresses.ts'
import type { LoginOptions } from './http/login.ts'
import { pickFastestRelay } from './http/probe.ts'
import { ReadingChoice } from './http/ReadingChoice.ts'
import { type RelayNodeId, relayNodes } from './http/relayNodes.ts'
import type { HttpAuth } from './link.ts'
import { CloudClients } from './nodes/cloudClients.ts'
import { combineStatus, mergeHosts, rebuildHostIndex } from './nodes/combine.ts'
import { type Attach, ForwardingController, type Unsubscribe } from './nodes/forwarding.ts'
import { SharedListeners } from './nodes/SharedListeners.ts'
import { callScope, cloudScope, moduleScope } from './nodes/scopes.ts'
import { isUnplaced, whenPlaced } from './nodes/whenPlaced.ts'
import { fetchAccountKey } from './socket/accountKey.ts'
import { importE2eKey } from './socket/cipher.ts'
import type { RelayStatus } from './socket/RelayConnection.ts'

const preferenceKey = 'tovra.node'
const isCloudHost = (device: string | undefined) => device?.startsWith('cloud-') === true
const nodeIdOf = (value: string | undefined) => relayNodes.find((node) => node.id === value)?.id

/** "away": the relay lists the host as offline. "no link": the phone itself has no connection to that relay. */
export type HostReach = 'there' | 'away' | 'no link'

/** What changes in the life of the app-wide controller; its scoped views share it. */
interface NodeState {
  primaryId: RelayNodeId
  preference: RelayNodeId | undefined
  hostNode: ReadonlyMap<string, RelayNodeId>
  selectedHost: string | undefined
  connectEpoch: number
  e2eKeyB64Value: string | undefined
  userOnChange: (() => void) | undefined
}

/**
 * The one controller that every screen gets as `ctl`: all relay regions and cloud assistants behind one face.
 * It lives as long as the app and serves one sign-in after the other.
 *
 * A member that isn't written here is handed on: `nodes/routes.ts` says to which region's `Controller`. One that isn't
 * written there either is in the part that `members.ts` names, or a command to a computer of `hosts/hostMethods.ts`.
 */
export class MultiNodeController extends ForwardingController {
  readonly children: ReadonlyMap<RelayNodeId, Controller>
  readonly cloud: CloudClients
  readonly state: NodeState
  readonly listeners = new SharedListeners()
  readonly primaryListeners = new Set<(node: RelayNodeId) => void>()
  readonly assistanceRoutes = new Map<string, Controller>()
  readonly reading: ReadingChoice

  /** The identity that a scoped view is bound to; none here. */
  readonly boundCloud: CloudIdentity | undefined = undefined
  readonly boundCloudCurrent: boolean = true

  constructor(
    private readonly adapters: Partial<ControllerAdapters> = {},
    private readonly store: KeyValueStore = keyValue,
  ) {
    super()
    this.reading = new ReadingChoice(store)
    const preference = nodeIdOf(store.get(preferenceKey))
    this.state = {
      primaryId: preference ?? 'cn',
      preference,
      hostNode: new Map(),
      selectedHost: undefined,
      connectEpoch: 0,
      e2eKeyB64Value: undefined,
      userOnChange: undefined,
    }
    this.cloud = new CloudClients(this)
    this.children = new Map(relayNodes.map((node) => [node.id, this.spawn()]))
  }

  // Roads

  regions = () => [...this.children.values()]

  all = () => [...this.regions(), ...this.cloud.controllers()]

  get primary(): Controller {
    return this.children.get(this.state.primaryId) ?? this.regions()[0]!
  }

  get selectedHost() {
    return this.state.selectedHost
  }

  /** The controller that reaches the device; without one, that of the primary region. */
  owner(device?: string): Controller {
    if (!device) return this.primary
    const cloud = this.cloud.ownerOf(device)
    if (cloud) return cloud
    return this.children.get(this.state.hostNode.get(device) ?? this.state.primaryId) ?? this.primary
  }

  /** The controller that reaches the device, or the selected host when none is given. */
  target(device?: string): Controller {
    return this.owner(device ?? this.selectedHost)
  }

  /** A new controller that tells its changes here and is heard by everyone who listens to all. */
  spawn(): Controller {
    const controller = new Controller({ reading: this.reading, ...this.adapters })
    controller.onChange = () => {
      this.state.hostNode = rebuildHostIndex(this.children ?? [])
      this.changed()
    }
    this.listeners.attachTo(controller)
    return controller
  }

  detach(controller: Controller) {
    this.listeners.detachFrom(controller)
  }

  fanIn(attach: Attach): Unsubscribe {
    return this.listeners.add(attach, this.all())
  }

  primaryOnly(attach: Attach): Unsubscribe {
    let off = attach(this.primary)
    const unfollow = this.onPrimaryChanged(() => {
      off()
      off = attach(this.primary)
    })
    return () => {
      unfollow()
      off()
    }
  }

  /** Followed by components through `useController`. */
  readonly changes = new Changes()

  changed = () => {
    this.state.userOnChange?.()
    this.changes.tell()
  }

  get onChange() {
    return this.state.userOnChange
  }

  set onChange(callback: (() => void) | undefined) {
    this.state.userOnChange = callback
  }

  // Signing in and out

  login(url: string, username: string, password: string, register: boolean, options?: LoginOptions) {
    const controller = this.children.get(this.nodeIdForUrl(url)) ?? this.primary
    return controller.login(url, username, password, register, options)
  }

  /** Fetches the account's key and connects every region; the answer is the key as text. */
  async connect(url: string, token: string, username: string, _password: string, deviceId: string) {
    const epoch = ++this.state.connectEpoch
    const raw = await fetchAccountKey(url, token, this.adapters.fetch)
    const key = await importE2eKey(raw)
    if (epoch !== this.state.connectEpoch) throw new Error('登录状态已变更')
    const keyText = bytesToBase64(raw)
    this.connectWithKey(url, token, username, key, deviceId, keyText)
    return keyText
  }

  connectWithKey(
    url: string,
    token: string,
    username: string,
    key: CryptoKey,
    deviceId: string,
    keyText?: string,
  ) {
    this.state.connectEpoch++
    this.authProblem = undefined
    this.state.e2eKeyB64Value = keyText
    this.setPrimary(this.state.preference ?? this.nodeIdForUrl(url))
    for (const node of relayNodes) {
      this.children.get(node.id)?.connectWithKey(node.ws, token, username, key, deviceId)
    }
    // What people open before the relay has greeted them is kept for their account already.
    this.account = tokenIdentity(token)?.sub ?? this.account
    this.reading.follow(this.account || username)
    this.adapters.setTtsPlaybackRate?.(this.reading.rate)
    this.changed()
  }

  close() {
    this.cloud.close()
    for (const controller of this.regions()) controller.close()
    this.assistanceRoutes.clear()
    this.state.selectedHost = undefined
    this.state.e2eKeyB64Value = undefined
    this.state.hostNode = new Map()
    this.state.connectEpoch++
  }

  get e2eKeyB64() {
    return this.state.e2eKeyB64Value
  }

  // Regions

  get primaryNode() {
    return this.state.primaryId
  }

  get preferredNode() {
    return this.state.preference
  }

  nodeOf = (device: string) => this.state.hostNode.get(device)

  nodeIdForUrl(url: string): RelayNodeId {
    const address = httpToWsUrl(url)
    return relayNodes.find((node) => httpToWsUrl(node.ws) === address)?.id ?? this.state.primaryId
  }

  onPrimaryChanged(listener: (node: RelayNodeId) => void): Unsubscribe {
    this.primaryListeners.add(listener)
    return () => this.primaryListeners.delete(listener)
  }

  setPrimary(node: RelayNodeId) {
    if (!this.children.has(node) || node === this.state.primaryId) return
    this.state.primaryId = node
    for (const listener of [...this.primaryListeners]) quietly(() => listener(node))
    this.changed()
  }

  switchRelay(url: string) {
    this.state.preference = this.nodeIdForUrl(url)
    this.setPrimary(this.state.preference)
  }

  /** Remembers the user's region; without one the fastest serves. */
  async setPreferredNode(node?: RelayNodeId) {
    this.state.preference = node
    this.changes.tell()
    if (node) {
      this.store.set(preferenceKey, node)
      return this.setPrimary(node)
    }
    this.store.remove(preferenceKey)
    const present = relayNodes.find(({ id }) => id === this.state.primaryId) ?? relayNodes[0]!
    const fastest = await pickFastestRelay(present.ws).catch(() => undefined)
    if (fastest && !this.state.preference) this.setPrimary(this.nodeIdForUrl(fastest))
  }

  // Computers

  get hosts() {
    return mergeHosts(this.all().map((controller) => controller.hosts))
  }

  get hostsSeen() {
    const online = this.regions().filter((controller) => controller.status === 'online')
    return online.length ? online.every((controller) => controller.hostsSeen) : this.primary.hostsSeen
  }

  /** The selected host; none once it went, was replaced or moved to another region, until it is selected anew. */
  get host(): string | undefined {
    const { selectedHost } = this.state
    if (!selectedHost) return undefined
    const inCloud = this.cloud.assistant(selectedHost) ?? this.cloud.moduleClient
    const owner = isCloudHost(selectedHost) ? inCloud : this.owner(selectedHost)
    return owner?.host === selectedHost ? selectedHost : undefined
  }

  set host(device: string | undefined) {
    const owner = device ? this.owner(device) : undefined
    this.state.selectedHost = device
    const { moduleClient } = this.cloud
    for (const controller of [...this.regions(), ...(moduleClient ? [moduleClient] : [])]) {
      controller.host = controller === owner ? device : undefined
    }
  }

  /** Whether a command to the host would arrive now, as far as this phone can tell. */
  reachOf(device: string): HostReach {
    if (isCloudHost(device)) {
      const client = this.cloud.assistant(device) ?? this.cloud.moduleClient
      const target = this.boundCloudCurrent ? client?.cloudTargets.get(device) : undefined
      return target ? (target.isReachable ? 'there' : 'no link') : 'away'
    }
    const { status, hosts } = this.owner(device)
    if (status !== 'online') return 'no link'
    return hosts.some((row) => row.device === device && !row.online) ? 'away' : 'there'
  }

  /** Every region that lists the computer is told, or one would go on showing it. */
  forgetHost(device: string) {
    for (const region of regionsListing(this, device)) region.forgetHost(device)
  }

  /** Every region that lists the computer is told, or the old name would be back as soon as it is off. */
  renameHost(device: string, name: string) {
    for (const region of regionsListing(this, device)) region.renameHost(device, name)
  }

  /** Makes sure that the link to a computer is alive, for it doesn't answer. */
  checkLinkTo(device: string) {
    if (!isCloudHost(device)) this.owner(device).checkLink()
  }

  selectHost(device: string) {
    if (isCloudHost(device) && !this.cloud.hosts.some((row) => row.device === device && row.online)) {
      throw new Error('云 Nimbra 不能作为电脑选择')
    }
    this.host = device
    return this.owner(device).selectHost(device)
  }

  /** Asks a computer; one that no region has listed yet may turn up within some seconds. */
  async command(method: string, params?: object, timeoutMs?: number, host?: string): Promise<unknown> {
    if (host && isUnplaced(this, host)) {
      const { username } = this
      await whenPlaced(this, host, this.adapters.clock)
      if (this.username !== username) throw new RelayLinkError('连接已关闭')
    }
    // The list of skills to install comes from the relay that has this very computer online.
    if (method !== 'skills.storeCatalog' || !host || isCloudHost(host)) {
      return this.target(host).command(method, params, timeoutMs, host)
    }
    const controller = this.children.get(this.state.hostNode.get(host) as RelayNodeId)
    const online = controller?.hosts.some((row) => row.device === host && row.online)
    if (!controller || !online) throw new Error('所选电脑已离线，请连接后重试。')
    return controller.command(method, params, timeoutMs, host)
  }

  async setChatModel(model: string, host = this.host): Promise<boolean> {
    if (!host || host !== this.host) return false
    try {
      return await this.target(host).setChatModel(model, host)
    } catch {
      return false
    }
  }

  async waitForModelSaves(scope?: Parameters<Controller['waitForModelSaves']>[0]) {
    if (scope) return this.target(scope.host).waitForModelSaves(scope)
    await Promise.all(this.all().map((controller) => controller.waitForModelSaves()))
  }

  // A friend's computer

  friendRemoteCommand(sessionId: string, method: string, params?: object) {
    return assistanceRoute(this, sessionId).friendRemoteCommand(sessionId, method, params)
  }

  endFriendRemote(sessionId: string) {
    assistanceRoute(this, sessionId).endFriendRemote(sessionId)
  }

  // The account

  get status(): RelayStatus {
    return combineStatus(this.regions(), this.primary)
  }

  get imStatus(): RelayStatus {
    return this.primary.status
  }

  /** Calls back with the status of all regions together, whenever it differs from what it last told. */
  onStatus(listener: (status: RelayStatus) => void): Unsubscribe {
    let told: RelayStatus | undefined
    return this.fanIn((controller) =>
      controller.onStatus(() => {
        const { status } = this
        if (status === told) return
        told = status
        listener(status)
      }),
    )
  }

  /** Calls back with every report of the primary region, and once when another becomes the primary. */
  onImStatus(listener: (status: RelayStatus) => void): Unsubscribe {
    const off = this.primaryOnly((controller) => controller.onStatus(listener))
    const unfollow = this.onPrimaryChanged(() => listener(this.primary.status))
    return () => {
      unfollow()
      off()
    }
  }

  onAttentionConnection(listener: () => void) {
    return this.onLinkRestored(listener)
  }

  /** Where open requests of agents are asked for: each relay once. */
  attentionSources(): HttpAuth[] {
    const sources = new Map<string, HttpAuth>()
    for (const controller of this.all()) {
      const auth = controller.httpAuth()
      if (auth && !sources.has(auth.base)) sources.set(auth.base, auth)
    }
    return [...sources.values()]
  }

  get account(): string {
    return firstOf(this, 'account') ?? ''
  }
  set account(account: string) {
    this.primary.account = account
  }

  get username(): string {
    const known = this.primary.username || this.all().find((controller) => controller.username)?.username
    return normalizeAccount(known)
  }
  set username(username: string) {
    for (const controller of this.all()) controller.username = username
  }

  get identity() {
    return firstOf(this, 'identity')
  }
  set identity(identity: Controller['identity']) {
    this.primary.identity = identity
  }

  get authMethods() {
    return firstOf(this, 'authMethods')
  }
  set authMethods(methods: Controller['authMethods']) {
    this.primary.authMethods = methods
  }

  get authProblem() {
    return this.regions().find((controller) => controller.authProblem)?.authProblem
  }
  set authProblem(problem: Controller['authProblem']) {
    for (const controller of this.all()) controller.authProblem = problem
  }

  // Cloud assistants

  cloudModuleHosts = () => this.cloud.cloudModuleHosts()

  get moduleHosts() {
    return this.cloud.moduleHosts
  }

  moduleIdentity = (hostDeviceId: string) => this.cloud.moduleIdentity(hostDeviceId)

  clearModuleClient() {
    this.cloud.clearModuleClient()
  }

  registerCloudTarget(identity: CloudIdentity, transport: CloudRpcTransport) {
    this.cloud.registerCloudTarget(identity, transport)
  }

  removeCloudTarget(hostDeviceId: string) {
    this.cloud.removeCloudTarget(hostDeviceId)
  }

  get cloudAssistTargets() {
    return this.cloud.cloudAssistTargets
  }

  /** The controller itself; a scoped view answers with the one it was made from. */
  get skillDirectory(): MultiNodeController {
    return this
  }

  cloudScope = (identity: CloudIdentity) => cloudScope(this.skillDirectory, identity)

  moduleScope = (identity: CloudIdentity, world: World) => moduleScope(this.skillDirectory, identity, world)

  callScope = (identity: CloudIdentity, world: World) => callScope(this.skillDirectory, identity, world)
}

/** The primary region's value, else that of the first region that has one. */
const firstOf = <Name extends 'account' | 'identity' | 'authMethods'>(ctl: MultiNodeController, name: Name) =>
  ctl.primary[name] || ctl.regions().find((controller) => controller[name])?.[name]

const regionsListing = (ctl: MultiNodeController, device: string) =>
  ctl.regions().filter(({ hosts }) => hosts.some((row) => row.device === device))

/** Help for a friend stays with the region that it began on. */
function assistanceRoute({ assistanceRoutes, primary }: MultiNodeController, sessionId: string) {
  const route = assistanceRoutes.get(sessionId) ?? primary
  assistanceRoutes.set(sessionId, route)
  return route
}
