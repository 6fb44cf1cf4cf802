import type { AccountIdentity, AccountSecurity } from '#shared/account/identity.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { type ClientHints, requestHintsHeader } from '#shared/account/requestHints.ts'
import { tokenIdentity } from '#shared/account/tokenIdentity.ts'
import { quietly } from '#shared/Listeners.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { type ControllerAdapters, type FriendRemoteLink, withDefaults } from './adapters.ts'
import { CloudTargets } from './cloud/targets.ts'
import { RelayLinkError } from './errors.ts'
import { HostEdits } from './hosts/HostEdits.ts'
import { HostTargets } from './hosts/HostTargets.ts'
import { TaskLists } from './hosts/TaskLists.ts'
import { relaySocketBase, relaySocketUrl } from './http/addresses.ts'
import * as endpoints from './http/endpoints.ts'
import { type LoginOptions, login } from './http/login.ts'
import type { AccountAccess, AiUse, Connection, ControllerLink } from './link.ts'
import { type ControllerParts, DelegatingController } from './members.ts'
import { fetchAccountKey } from './socket/accountKey.ts'
import { importE2eKey } from './socket/cipher.ts'
import { EndedAssistance } from './socket/EndedAssistance.ts'
import { controllerListeners, type DispatchLink, FrameDispatch } from './socket/FrameDispatch.ts'
import { commandId, type HostMessage, type HostRow, type OutgoingFrame } from './socket/frames.ts'
import { HostCommands } from './socket/HostCommands.ts'
import { HostNoticeDispatch, type SelectedHostEvents } from './socket/HostNoticeDispatch.ts'
import { HostNotices, type RunNotice } from './socket/HostNotices.ts'
import { HostStreams } from './socket/HostStreams.ts'
import { ImSends } from './socket/ImSends.ts'
import { PendingCommands } from './socket/PendingCommands.ts'
import { RelayConnection, type RelayStatus } from './socket/RelayConnection.ts'
import { createStateParts } from './stateParts.ts'

/**
 * The client of one relay: it signs in, keeps the socket, knows the user's computers and reaches them encrypted
 * end to end. What it does with all of this is told by its parts.
 */
export class Controller extends DelegatingController implements ControllerLink {
  conn: Connection | undefined
  /** Encrypts everything between this phone and the user's computers. */
  key: CryptoKey | undefined
  username = ''
  /** The relay's id of the account, empty until the token or the relay has told it. */
  account = ''
  balance = 0
  isBalanceKnown = false
  identity: AccountIdentity | undefined
  authMethods: AccountSecurity | undefined
  /** The relay refused the sign-in because the password was changed elsewhere. */
  authProblem: 'password_changed' | undefined

  hosts: readonly HostRow[] = []
  /** The list of computers came over the present socket. */
  hostsSeen = false

  /** Callbacks of the owner. Those about a computer tell of the selected one. */
  onChange: (() => void) | undefined
  onRunNotify: ((notice: RunNotice) => void) | undefined
  onBgTasksChanged: (() => void) | undefined
  onQueueChanged: ((event: unknown) => void) | undefined
  onWsFrame: ((frame: unknown) => void) | undefined
  onTcpFrame: ((frame: unknown) => void) | undefined

  readonly #listeners = controllerListeners()
  readonly onAttention = this.#listeners.attention.add
  readonly onBgTasks = this.#listeners.bgTasks.add
  readonly onColleagues = this.#listeners.colleagues.add
  readonly onConfigChanged = this.#listeners.config.add
  readonly onDocs = this.#listeners.docs.add
  readonly onDrive = this.#listeners.drive.add
  readonly onIm = this.#listeners.im.add
  readonly onLinkRestored = this.#listeners.linkRestored.add
  readonly onMiniApp = this.#listeners.miniApp.add
  readonly onMiniAppRoom = this.#listeners.miniAppRoom.add
  readonly onNotebookChanged = this.#listeners.notebook.add
  readonly onOa = this.#listeners.oa.add
  readonly onRemoteAssistanceState = this.#listeners.remoteAssistance.add
  readonly onRun = this.#listeners.run.add
  readonly onSessionsChanged = this.#listeners.sessions.add
  readonly onStatus = this.#listeners.status.add
  readonly onTables = this.#listeners.tables.add

  readonly adapters: ControllerAdapters
  readonly parts: ControllerParts
  readonly pending: PendingCommands
  readonly #dispatch: FrameDispatch
  readonly #friendRemote: FriendRemoteLink | undefined
  readonly #endedAssistance: EndedAssistance
  readonly #hostEdits: HostEdits
  #connectEpoch = 0
  #selectedChatHost: string | undefined
  #clientHintsProvider: (() => ClientHints) | undefined
  #mailAccess: { identity: string; access: AccountAccess } | undefined

  constructor(adapters: Partial<ControllerAdapters> = {}) {
    super()
    this.adapters = withDefaults(adapters)
    const { clock } = this.adapters
    const state = {
      ...createStateParts(this, this.adapters),
      cloud: new CloudTargets(this, this.adapters.fetch),
    }
    const connection = new RelayConnection(this.adapters, {
      address: () => this.conn && relaySocketUrl(this.conn),
      frame: (frame) => this.#dispatch.onMessage(frame),
      opening: () => this.#socketOpening(),
      opened: () => this.pending.failOverdue(),
      lost: () => this.#failPending('连接已断开'),
      status: (status, previous) => this.#statusChanged(status, previous),
    })
    this.#hostEdits = new HostEdits(
      (frame) => connection.sendNow(frame),
      clock,
      () => [this.username, this.conn?.url ?? ''],
    )
    this.pending = new PendingCommands((frame) => connection.evictQueued(frame), clock)
    const targets = new HostTargets(this)
    const notices = new HostNotices(this, clock)
    const commands = new HostCommands(this, state, this.pending)
    const streams = new HostStreams(this, state, commands)
    const imSends = new ImSends(connection, clock)
    const tasks = new TaskLists(this)
    this.parts = { ...state, commands, connection, imSends, notices, streams, targets, tasks }
    const hostNotices = new HostNoticeDispatch(this.parts, () => this.host, this.#selectedHostEvents())
    this.#dispatch = new FrameDispatch(this.#dispatchLink(), {
      ...this.parts,
      hostNotices,
      listeners: this.#listeners,
      pending: this.pending,
    })
    this.#endedAssistance = new EndedAssistance(this.#tellFriendRemoteEnd)
    this.#friendRemote = this.adapters.friendRemote?.({
      send: (frame) => {
        if (!connection.sendNow(frame)) throw new Error('远程协助连接已断开')
      },
      onEnd: this.#tellFriendRemoteEnd,
    })
    this.onLinkRestored(() => void state.projects.refresh())
  }

  /** Signs in, or registers, without touching the connection; whatever goes wrong stands in the result. */
  login(url: string, username: string, password: string, register: boolean, options: LoginOptions = {}) {
    const request = { ...options, url, username, password, register }
    const { clock, fetch } = this.adapters
    return login(request, this.hintHeaders(options.hints), fetch, clock)
  }

  setClientHints(provider: (() => ClientHints) | undefined) {
    this.#clientHintsProvider = provider
  }

  hintHeaders(hints?: ClientHints): Record<string, string> {
    if (hints) return requestHintsHeader(hints)
    try {
      return requestHintsHeader(this.#clientHintsProvider?.())
    } catch {
      return {}
    }
  }

  /** Fetches the account's key and connects; the answer is the key as text, for the next start of the app. */
  async connect(url: string, token: string, username: string, _password: string, deviceId: string) {
    const epoch = ++this.#connectEpoch
    const raw = await fetchAccountKey(url, token, this.adapters.fetch, this.adapters.clock)
    const key = await importE2eKey(raw)
    if (epoch !== this.#connectEpoch) throw new Error('登录状态已变更')
    this.connectWithKey(url, token, username, key, deviceId)
    return bytesToBase64(raw)
  }

  connectWithKey(url: string, token: string, username: string, key: CryptoKey, deviceId: string) {
    const name = normalizeAccount(username)
    this.#connectEpoch++
    this.parts.settings.resetPermissionModeScope(true)
    const { conn } = this
    const isSamePerson = this.#isSignedIn(token, name)
    const isRenewed = conn?.url === url && isSamePerson
    if (isRenewed) this.parts.hosted.readAnew()
    else this.parts.hosted.clearHostedCatalog()
    if (conn && !isRenewed) this.parts.cloud.clearCloudSession()
    if (this.username && !isSamePerson) {
      this.#forgetAccount()
      this.parts.connection.forgetOutbox()
      this.#failPending('连接已断开')
    }
    this.key = key
    if (!isSamePerson) this.username = name
    this.conn = { url, token, deviceId }
    this.authProblem = undefined
    this.parts.connection.start()
  }

  /** The relay may write the name differently than it was typed: where the account's id is known, that counts. */
  #isSignedIn(token: string, name: string) {
    const id = tokenIdentity(token)?.sub
    return id && this.account ? id === this.account : this.username === name
  }

  /** The open socket stays; the next one and every request use the new token. */
  setToken(token: string) {
    if (!this.conn || this.conn.token === token) return
    this.conn = { ...this.conn, token }
    this.changed()
  }

  switchRelay(url: string) {
    if (!this.conn || relaySocketBase(url) === relaySocketBase(this.conn.url)) return
    this.parts.settings.resetPermissionModeScope(true)
    this.parts.cloud.clearCloudSession()
    this.conn = { ...this.conn, url }
    this.parts.hosted.clearHostedCatalog()
    this.hosts = []
    this.host = undefined
    this.parts.connection.restart()
  }

  /** Looks after the link when the app comes back to the foreground, or when the phone's network comes and goes. */
  reconnect(isNetworkGone = false) {
    this.parts.connection.resume(isNetworkGone)
  }

  /** Makes sure that the link is alive, for somebody waits in vain for an answer. */
  checkLink() {
    this.parts.connection.check()
  }

  /** Gives every run its full time again, after the app was suspended. */
  rearmRuns() {
    this.pending.rearm()
  }

  /** Signs out. Listeners and watchers stay for the next sign-in. */
  close() {
    this.#connectEpoch++
    this.#friendRemote?.close()
    this.parts.settings.resetPermissionModeScope(true)
    this.parts.cloud.clearCloudSession()
    this.parts.notices.stopNoticeRenewal()
    this.parts.notices.forgetSubscriptions()
    this.parts.hosted.cancelHostedFetch()
    this.conn = undefined
    this.key = undefined
    this.parts.hosted.clearHostedCatalog()
    this.#forgetAccount()
    this.parts.connection.close()
    this.#failPending('连接已关闭')
  }

  /** What was learnt of one user must not be shown to the next. */
  #forgetAccount() {
    this.hosts = []
    this.hostsSeen = false
    this.host = undefined
    this.account = ''
    this.balance = 0
    this.isBalanceKnown = false
    this.identity = undefined
    this.authMethods = undefined
    this.#mailAccess = undefined
    this.#hostEdits.clear()
    this.#endedAssistance.clear()
  }

  #dispatchLink = (): DispatchLink => ({
    key: () => this.key,
    accountKnown: (account) => {
      this.account = account
    },
    hostsChanged: (hosts) => {
      const others = this.hasSelfIds() ? hosts.filter(({ device }) => !this.isSelfDevice(device)) : hosts
      const { host } = this
      const wasThere = this.#isHostThere()
      this.hosts = this.#hostEdits.settle(others)
      this.hostsSeen = true
      this.parts.connection.greeted()
      this.parts.notices.reconcileNoticeSubscriptions()
      this.parts.hosted.scheduleHostedFetch()
      // Nobody tells what was set on it while it was out of reach.
      if (host === this.host && !wasThere && this.#isHostThere()) void this.parts.picks.fetchLocalModels()
    },
    modelsChanged: () => void this.parts.hosted.fetchHosted(),
    signInRefused: (passwordChanged) => {
      this.parts.cloud.clearCloudSession()
      if (passwordChanged) this.authProblem = 'password_changed'
      this.parts.connection.end()
    },
    friendRemote: (frame) => {
      this.#endedAssistance.heed(frame)
      void this.#friendRemote?.handle(frame)
    },
  })

  #selectedHostEvents = (): SelectedHostEvents => ({
    run: (notice) => {
      quietly(() => this.onRunNotify?.(notice))
      this.#listeners.run.tell(notice)
    },
    bgTasks: () => {
      quietly(() => this.onBgTasksChanged?.())
      this.#listeners.bgTasks.tell()
    },
    queue: (event) => this.onQueueChanged?.(event),
    sessions: (notice) => this.#listeners.sessions.tell(notice),
    config: () => this.#listeners.config.tell(),
    ws: (frame) => this.onWsFrame?.(frame),
    tcp: (frame) => this.onTcpFrame?.(frame),
  })

  #socketOpening() {
    this.#friendRemote?.close()
    this.hostsSeen = false
    this.#hostEdits.socketChanged()
    this.parts.notices.forgetSubscriptions()
    this.parts.notices.startNoticeRenewal()
  }

  #failPending(reason: string) {
    this.#friendRemote?.close()
    this.pending.fail(
      (host) => !this.isCloudTarget(host),
      () => new RelayLinkError(reason),
    )
    this.parts.imSends.failImPending()
  }

  #statusChanged(status: RelayStatus, previous: RelayStatus) {
    this.changed()
    this.#listeners.status.tell(status)
    if (status !== 'online' || previous === 'online') return
    this.#endedAssistance.tell()
    this.#listeners.linkRestored.tell()
  }

  /** The selected computer. */
  get host() {
    return this.#selectedChatHost
  }

  set host(device: string | undefined) {
    if (device === this.#selectedChatHost) return
    this.#selectedChatHost = device
    this.parts.picks.hostChanged()
  }

  #isHostThere = () =>
    this.hostsSeen && this.hosts.some(({ device, online }) => device === this.host && online)

  /** Those of an earlier start, until the relay tells them. */
  showKnownHosts(known: readonly HostRow[]) {
    const hosts = this.#hostEdits.apply(known)
    if (!hosts.length) return
    this.hosts = hosts
    this.changed()
  }

  renameHost(device: string, name: string) {
    this.#hostEdits.rename(device, name, this.hosts.find((row) => row.device === device)?.name)
    this.#showHostEdits()
  }

  forgetHost(device: string) {
    this.#hostEdits.forget(device)
    if (this.host === device) this.host = undefined
    this.#showHostEdits()
  }

  #showHostEdits() {
    if (this.status === 'online') this.#hostEdits.tell()
    const hosts = this.#hostEdits.apply(this.hosts)
    if (hosts === this.hosts) return
    this.hosts = hosts
    this.changed()
  }

  /** Hands the command to the friend's computer over its own encrypted link. */
  async friendRemoteCommand(sessionId: string, method: string, params: object = {}) {
    if (!this.#friendRemote) throw new Error('远程协助连接已断开')
    return this.#friendRemote.command(sessionId, method, params)
  }

  endFriendRemote(sessionId: string) {
    this.#endedAssistance.add(sessionId)
    this.#friendRemote?.close(sessionId)
  }

  #tellFriendRemoteEnd = (sessionId: string) =>
    quietly(() => this.parts.connection.sendNow({ t: 'friend-remote-end', sessionId }))

  httpAuth = () => (this.conn ? endpoints.httpAuth(this.conn) : null)
  relayHost = () => (this.conn ? endpoints.relayHost(this.conn) : null)
  voiceCallUrl = () => (this.conn ? endpoints.voiceCallUrl(this.conn) : null)
  backgroundSocketUrl = () => this.conn && endpoints.backgroundSocketUrl(this.conn)
  backgroundApiAuth = () => this.conn && endpoints.backgroundApiAuth(this.conn)

  get relayUrl() {
    return this.conn?.url
  }

  /** The way to the mail accounts: one object for each user and relay, which ends with their sign-in. */
  get mailAccess() {
    const { conn, key, username } = this
    if (!conn || !key) return undefined
    const identity = JSON.stringify([conn.url, username])
    if (this.#mailAccess?.identity !== identity) {
      const access: AccountAccess = {
        httpAuth: () => (this.mailAccess === access ? this.httpAuth() : null),
        key: () => (this.mailAccess === access ? this.key : undefined),
      }
      this.#mailAccess = { identity, access }
    }
    return this.#mailAccess.access
  }

  /** Takes a message of a cloud assistant, which comes by another way than the socket. */
  processResponse = (host: string, message: HostMessage) => this.#dispatch.processResponse(host, message)

  accountName = () => this.account || this.username
  aiGate = (use: AiUse) => this.adapters.aiGate(use)
  changed = () => this.onChange?.()
  isCloudTarget = (host: string) => this.cloudTargets.has(host)
  linkDown = () => !this.parts.connection.isOpen || this.status !== 'online'
  nextId = () => commandId(this.conn?.deviceId, this.adapters.clock.now(), this.adapters.random())
  send = (frame: OutgoingFrame) => this.parts.connection.send(frame)
  carryLarge = () => this.parts.connection.carryLarge()

  get hostedEpoch() {
    return this.parts.hosted.hostedEpoch
  }

  get socket() {
    return this.parts.connection.socket
  }
}
