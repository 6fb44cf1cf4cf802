import { miniAppWord } from '#i18n/locale.ts'
import { type Clock, monotonicClock, systemClock } from '#platform/clock.ts'
import { signingOut } from '#relay/http/signIn.ts'
import { quietly } from '#shared/Listeners.ts'
import { type LaunchParams, validateLaunchParams } from '#shared/miniapps/launchParams.ts'
import type { MiniAppRevokedEvent, MiniAppRoomEvent } from '#shared/miniapps/relayEvents.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Flood } from '#ui/Flood.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import type { MiniAppListing } from '../records/listing.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { AuthorizationKeeper } from '../server/AuthorizationKeeper.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import { appFacts } from './appFacts.ts'
import { Bridge } from './Bridge.ts'
import type { MiniAppContext, Viewport } from './BridgeCalls.ts'
import { miniAppCanvasSize } from './canvas.ts'
import {
  failureOf,
  invalidShare,
  loadFailed,
  loadingSlow,
  type RunFailure,
  sessionEnded,
} from './runFailure.ts'

/** No word from the app's page by then ends the run. */
const miniAppLoadTimeoutMs = 15_000
/** A loaded page that says nothing is shown after this, since it may have nothing to say. */
const miniAppRevealDelayMs = 2500

export interface RunParts {
  client: MiniAppClient
  app: MiniAppListing
  /** From the link that has opened the app. */
  launchParams?: LaunchParams | undefined
  /** What the relay pushes about small apps. */
  pushes: {
    onMiniApp: (listener: (event: MiniAppRevokedEvent) => void) => () => void
    onMiniAppRoom: (listener: (event: MiniAppRoomEvent) => void) => () => void
  }
  /** Makes the phone ready for an app that may run; the answer undoes that, once. */
  prepare: (launch: MiniAppLaunch) => Promise<() => void>
  onClose: () => void
}

export interface RunView {
  /** The app's page stands while it is `loading` and `shown`; `asking` waits for the user's permission. */
  phase: 'launching' | 'asking' | 'loading' | 'shown' | 'over'
  /** Once the app may run. */
  launch: MiniAppLaunch | undefined
  /** The phone is back and asks whether the app may go on. */
  isChecking: boolean
  /** The app wants to recognise its user. */
  isAskingLogin: boolean
  isLoginConsented: boolean
  failure: RunFailure | undefined
}

/** Posts something into the app's page. */
type Post = (message: object, ports: MessagePort[]) => void

/**
 * One run of one app: launched, allowed by the relay and by the user, connected with its page, and ended for good, be it
 * by the user, the relay, the app or time. Trying again is another run.
 */
export class MiniAppRun extends Store<RunView> {
  readonly launchParams: LaunchParams | undefined
  #launch: MiniAppLaunch | undefined
  #keeper: AuthorizationKeeper | undefined
  #bridge: Bridge | undefined
  #loads = 0
  #shownAs: { viewport: Viewport; locale: 'zh' | 'en' } | undefined
  #answerLogin = (_isAllowed: boolean) => {}
  #stopWaiting = () => {}
  #stopRevealing = () => {}
  #hasClosed = false
  readonly #over = new AbortController()
  readonly #flood: Flood
  /** What has to be undone at the end. */
  readonly #endings: (() => void)[] = []

  constructor(
    private readonly parts: RunParts,
    private readonly clock: Clock = systemClock,
    private readonly steady: Pick<Clock, 'now'> = monotonicClock,
  ) {
    super({
      phase: 'launching',
      launch: undefined,
      isChecking: false,
      isAskingLogin: false,
      isLoginConsented: false,
      failure: undefined,
    })
    this.#flood = new Flood(() => this.#fail({ text: loadFailed }), clock, steady)
    const params = validateLaunchParams(parts.launchParams ?? {})
    if (!params.ok) {
      this.#fail({ text: invalidShare })
      return
    }
    if (Object.keys(params.value).length > 0) this.launchParams = params.value
    this.#endings.push(
      signingOut.add(this.end),
      parts.pushes.onMiniApp(this.#revoked),
      parts.pushes.onMiniAppRoom((event) => {
        if (event.appId === parts.app.id) this.#bridge?.event({ event: 'room', data: event })
      }),
    )
    void this.#begin()
  }

  /** Ends with the run. */
  get signal() {
    return this.#over.signal
  }

  /** The user agrees to what the app may do. */
  accept = () => {
    if (this.snapshot().phase === 'asking') this.#load()
  }

  /** How large the app's page is drawn, and in which language; it is told of every change. */
  showAs = (viewport: Viewport, locale: 'zh' | 'en') => {
    const isFirst = !this.#shownAs
    this.#shownAs = { viewport, locale }
    if (!isFirst) this.#bridge?.event({ event: 'viewport', data: viewport })
  }

  /** Something that the app's own page has posted. The first proper word connects it, however late it comes. */
  heard = (message: unknown, post: Post) => {
    const { phase, launch } = this.snapshot()
    if (phase !== 'loading' && phase !== 'shown') return
    if (this.#bridge || !launch || !this.#shownAs || !isReady(message, launch.bridgeNonce)) return
    const { port1, port2 } = new MessageChannel()
    try {
      this.#bridge = this.#connect(launch, port1)
      const context = this.#context(launch)
      const connect = { type: 'tovra-miniapp:connect', sdkVersion: 1, nonce: launch.bridgeNonce, context }
      post(connect, [port2])
    } catch {
      port2.close()
      return this.#fail({ text: loadFailed })
    }
    this.#reveal()
  }

  /** A page that loads twice has reloaded itself or gone elsewhere. */
  pageLoaded = () => {
    if (this.#over.signal.aborted) return
    if (++this.#loads > 1) return this.pageLeft()
    this.#stopRevealing = this.clock.after(miniAppRevealDelayMs, this.#reveal)
    // Without a network the page that has loaded is the browser's own, and empty: the check ends the run then.
    if (!this.#bridge) this.#keeper!.check().catch(() => {})
  }

  pageLeft = () => this.#fail({ text: loadFailed })

  /** The phone's page came into sight or went out of it. */
  seen = (isVisible: boolean) => {
    this.#bridge?.event({ event: 'visibility', data: isVisible })
    if (isVisible) void this.#checkAccess()
  }

  answerLogin = (isAllowed: boolean) => {
    this.change({ isAskingLogin: false })
    this.#answerLogin(isAllowed)
  }

  /** Takes the user's consent back. When the relay refuses it stands again, and the user hears of it anywhere. */
  revokeLogin = async () => {
    const { app, client } = this.parts
    const tell = lateWord(app.name)
    this.change({ isLoginConsented: false })
    try {
      await client.revokeLogin(app.id)
    } catch {
      this.change({ isLoginConsented: true })
      tell(miniAppWord('操作失败，请重试。'))
    }
  }

  /** The user or the app is done. */
  close = () => {
    this.end()
    if (this.#hasClosed) return
    this.#hasClosed = true
    this.parts.onClose()
  }

  end = () => {
    if (this.#over.signal.aborted) return
    this.#over.abort()
    this.#stopWaiting()
    this.#stopRevealing()
    this.answerLogin(false)
    this.change({ phase: 'over', isChecking: false })
    for (const undo of this.#endings) quietly(undo)
    const saving = this.#bridge?.saving
    if (saving) void saving.then(this.#release)
    else this.#release()
  }

  #release = () => {
    const { client, app } = this.parts
    if (this.#launch) client.release(app.id, this.#launch.launchId).catch(() => {})
  }

  async #begin() {
    const { client, app, prepare } = this.parts
    const { signal } = this.#over
    try {
      const launch = await client.launch(app.id)
      if (signal.aborted) return void client.release(app.id, launch.launchId).catch(() => {})
      this.#launch = launch
      if (!miniAppCanvasSize(appFacts(app, launch).canvas, 'portrait'))
        throw new Error('Invalid miniapp canvas')
      this.#keeper = new AuthorizationKeeper(
        { session: launch, client, signal, onInvalid: this.#invalidated },
        this.clock,
        this.steady,
      )
      await this.#keeper.check()
      if (signal.aborted) return
      const undo = await prepare(launch)
      if (signal.aborted) return quietly(undo)
      this.#endings.push(undo)
      this.change({ launch, isLoginConsented: launch.loginConsented === true })
      if (launch.permissions.some((permission) => permission !== 'login')) this.change({ phase: 'asking' })
      else this.#load()
    } catch (error) {
      const isUnsafe = error instanceof MiniAppError && error.code === 'unsafe_runtime'
      this.#fail(failureOf(error, isUnsafe ? error.message : loadFailed))
    }
  }

  #load() {
    this.#stopWaiting = this.clock.after(miniAppLoadTimeoutMs, () => this.#fail({ text: loadingSlow }))
    this.change({ phase: 'loading' })
  }

  #reveal = () => {
    this.#stopWaiting()
    this.#stopRevealing()
    this.change({ phase: 'shown' })
  }

  #connect(session: MiniAppLaunch, port: MessagePort) {
    port.addEventListener('message', this.#flood.heard)
    return new Bridge(port, {
      session,
      name: appFacts(this.parts.app, session).name,
      client: this.parts.client,
      context: () => this.#context(session),
      beforeRequest: () => this.#keeper!.ensure(),
      confirmLogin: this.#confirmLogin,
      onLoginConsented: () => this.change({ isLoginConsented: true }),
      signal: this.#over.signal,
      close: this.close,
      onInvalidated: this.#invalidated,
    })
  }

  #context({ app, version, launchId }: MiniAppLaunch): MiniAppContext {
    const params = this.launchParams
    return {
      appId: app.id,
      versionId: version.id,
      runId: launchId,
      ...this.#shownAs!,
      ...(params && { launchParams: params }),
    }
  }

  #confirmLogin = () => {
    const answered = new Promise<boolean>((resolve) => {
      this.#answerLogin = resolve
    })
    this.change({ isAskingLogin: true })
    return answered
  }

  async #checkAccess() {
    if (!this.#keeper || this.#over.signal.aborted) return
    this.change({ isChecking: true })
    await this.#keeper.check().catch(() => {})
    this.change({ isChecking: false })
  }

  #revoked = ({ appId, revision, reason }: MiniAppRevokedEvent) => {
    const { app } = this.parts
    if (appId === app.id && revision >= (appFacts(app, this.#launch).revision ?? 0))
      this.#invalidated(new MiniAppError('Access revoked', `miniapp_${reason}`, 410))
  }

  #invalidated = (error: unknown) => this.#fail(failureOf(error, sessionEnded))

  #fail(failure: RunFailure) {
    if (this.#over.signal.aborted) return
    this.change({ failure })
    this.end()
  }
}

const isReady = (message: unknown, nonce: string) =>
  isRecord(message) &&
  message.type === 'tovra-miniapp:ready' &&
  message.sdkVersion === 1 &&
  message.nonce === nonce
