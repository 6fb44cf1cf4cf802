/*
 * Keeps a table of launches that may use the network and takes each request along one path: check
 * launch and request, ask the relay for a fresh authorization, compare it with the registration,
 * look for the user's tokens in the request, install the grant in the native plug-in, and only
 * then dispatch. `register` must come first, as a launch without an entry is refused. Release,
 * revocation and dispose remove entries and abort what is under way for them. Whether dispatch had
 * begun decides how a failure is reported.
 */
import { type Clock, monotonicClock } from '#platform/clock.ts'
import type { MiniAppNetworkPlugin } from '#platform/plugins/miniAppNetwork.ts'
import { randomId } from '#platform/randomId.ts'
import { followSignals } from '#relay/cloud/abortable.ts'
import { sameEntries } from '#shared/miniapps/checked.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { type RuntimeAuthorization, validateRuntimeAuthorization } from '../records/authorization.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import {
  type MiniAppNetworkResponse,
  validateNetworkRequest,
  validateNetworkResponse,
} from '../records/networkRequest.ts'
import { launchPath, type NetworkOrder } from './MiniAppClient.ts'
import type { MiniAppRequest } from './MiniAppRestProxy.ts'

interface GatewayParts {
  /** The account of this moment, for the phone's network. */
  account: () => string
  request: MiniAppRequest
  /** The relay's bearer token of this moment. */
  token: () => string | undefined
  /** None in a browser. */
  plugin: MiniAppNetworkPlugin | undefined
  clock?: Pick<Clock, 'now'>
}

interface Registration {
  app: string
  version: string
  origins: readonly string[]
  /**
   * The highest revision this launch has been granted so far; it only rises, so an older
   * authorization is refused later.
   */
  revision: number
  ended: AbortController
}

const mostTokens = 8

const miniappRevokedError = () => notDispatched('The original miniapp runtime is no longer authorized')

const notDispatched = (message: string, status = 403) =>
  new MiniAppError(message, 'network_not_dispatched', status)

const outcomeUnknown = (message: string) => new MiniAppError(message, 'network_outcome_unknown')

/**
 * Brings the requests of running apps to their authors' servers, over the phone's own network and never through the
 * relay. The relay allows each request anew, none carries what the user has signed in with, and every failure tells
 * whether the author's server may have heard of it.
 */
export class MiniAppNetworkGateway {
  /**
   * Names this gateway in its calls to the plug-in. `dispose` sends it without a launch id, to
   * give up the whole scope.
   */
  readonly #scopeId = randomId()
  readonly #launches = new Map<string, Registration>()
  /**
   * The highest revoked revision by app id. Entries outlive the launches, since one registered
   * later is still measured against them in `#allows`.
   */
  readonly #revoked = new Map<string, number>()
  /** The bearer tokens used lately, oldest first. */
  readonly #tokens = new Set<string>()
  #isDisposed = false

  constructor(private readonly parts: GatewayParts) {}

  /** Lets a launch use the network, if it holds that permission; the answer ends it. */
  register = ({ launchId, app, version, permissions }: MiniAppLaunch) => {
    if (this.#isDisposed) throw miniappRevokedError()
    // The earlier registration under this id ends first, so its requests are aborted and don't go
    // on beside the new one.
    if (this.#launches.has(launchId)) this.release(launchId)
    if (permissions.includes('network'))
      this.#launches.set(launchId, {
        app: app.id,
        version: version.id,
        origins: version.manifest.networkOrigins ?? [],
        revision: app.revision ?? 0,
        ended: new AbortController(),
      })
    return () => this.release(launchId)
  }

  release = (launchId: string) => {
    const launch = this.#launches.get(launchId)
    this.#launches.delete(launchId)
    launch?.ended.abort()
    this.#tell((plugin, scopeId) => plugin.release({ scopeId, launchId }))
  }

  /** The relay has taken an app back: nothing goes out for it any more, up to that revision. */
  revoke = (appId: string, revision: number) => {
    // Only the highest revision counts, in whatever order they come: after 5, a late 3 leaves 5 in
    // place.
    this.#revoked.set(appId, Math.max(revision, this.#revoked.get(appId) ?? 0))
    // Launches of a newer revision stay: revoking 3 releases those at 2 and 3 but not one at 4.
    for (const [launchId, launch] of [...this.#launches])
      if (launch.app === appId && launch.revision <= revision) this.release(launchId)
    this.#tell((plugin, scopeId) => plugin.revoke({ scopeId, appId, revision }))
  }

  dispose = () => {
    this.#isDisposed = true
    for (const launchId of [...this.#launches.keys()]) this.release(launchId)
    this.#tokens.clear()
    this.#tell((plugin, scopeId) => plugin.release({ scopeId }))
  }

  /** Sends one request, at most once. */
  network = async (
    appId: string,
    { launchId, request }: NetworkOrder,
    signal?: AbortSignal,
  ): Promise<MiniAppNetworkResponse> => {
    const { plugin } = this.parts
    if (!plugin)
      throw new MiniAppError(
        'This environment does not support secure direct networking. Update the native app; browser/PWA networking is unavailable.',
        'network_unsupported',
      )
    const launch = this.#launches.get(launchId)
    // A launch without the network permission was never entered, so it fails here just like an
    // unknown one or one of another app.
    if (this.#isDisposed || launch?.app !== appId || signal?.aborted) throw miniappRevokedError()
    const valid = validateNetworkRequest(request, launch.origins)
    if (!valid.ok) throw notDispatched(valid.error, 400)

    const scopeId = this.#scopeId
    const requestId = randomId()
    const { signal: cancelled, release: letGo } = followSignals(signal, launch.ended.signal)
    // Compares the entry itself, not just the id: if the launch is registered again meanwhile,
    // requests of the earlier registration count as over.
    const isLive = () => this.#launches.get(launchId) === launch && !cancelled.aborted
    const expectLive = () => {
      if (!isLive()) throw miniappRevokedError()
    }
    let isDispatched = false
    const cancel = () => {
      // Before dispatch the plug-in hasn't been given this request id, so there is nothing to
      // cancel there.
      if (isDispatched) plugin.cancel({ scopeId, requestId }).catch(() => {})
    }
    cancelled.addEventListener('abort', cancel)
    try {
      const { authorization, lifetimeMs } = await this.#authorize(appId, launchId, cancelled, expectLive)
      if (!this.#allows(authorization, launch, launchId) || lifetimeMs <= 0) throw miniappRevokedError()
      // Runs before `install`, so a request found to hold a token fails before the plug-in gets
      // anything for it.
      const blockedCredentials = this.#credentialsNotIn(JSON.stringify(valid.value))
      await plugin.install({
        scopeId,
        account: this.parts.account(),
        authorization,
        lifetimeMs,
        blockedCredentials,
      })
      launch.revision = Math.max(launch.revision, authorization.revision)
      // The launch may have ended during `install`, and its own release may have reached the
      // plug-in before the grant did. A second release therefore follows to take that grant back.
      if (!isLive()) {
        this.#tell(() => plugin.release({ scopeId, launchId }))
        throw miniappRevokedError()
      }
      // Set before the call and not after it: from here on a failure may follow a write that went
      // through, so it must not pass for a request that never left.
      isDispatched = true
      const receipt = await plugin.request({ scopeId, appId, launchId, requestId, request: valid.value })
      // Even a good receipt is withheld once the launch is over, and the error says that the write
      // may have happened.
      if (!isLive())
        throw outcomeUnknown('Runtime ended after dispatch; an external write may have completed')
      const answer = validateNetworkResponse(receipt)
      if (!answer.ok) throw outcomeUnknown('Invalid native receipt; an external write may have completed')
      return answer.value
    } catch (error) {
      throw networkFailure(error, isDispatched)
    } finally {
      cancelled.removeEventListener('abort', cancel)
      letGo()
    }
  }

  async #authorize(appId: string, launchId: string, signal: AbortSignal, expectLive: () => void) {
    const { request, clock = monotonicClock } = this.parts
    // Read before the request, so the whole round trip is taken off the lifetime: 60,000 ms
    // granted and 1200 spent waiting leave 58,800. The relay's two times are only compared with
    // each other, so the device's time of day plays no part.
    const start = clock.now()
    const path = launchPath(appId, launchId, '/authorize')
    const reply = await request(path, { method: 'POST', body: {}, signal })
    // The launch may have ended during the wait, and then its authorization must not go any
    // further.
    expectLive()
    const authorization = validateRuntimeAuthorization(reply.authorization)
    if (!authorization.ok) throw notDispatched('Invalid runtime authorization')
    const { expiresAt, issuedAt } = authorization.value
    return {
      authorization: authorization.value,
      lifetimeMs: Math.floor(expiresAt - issuedAt - (clock.now() - start)),
    }
  }

  /**
   * The two bounds differ: a revision already seen may come again, a revoked one may not. With 4
   * registered and 3 revoked, 4 passes; once 4 is revoked, it takes a higher one. Without a
   * revocation the bound is 0, so revision 0 is refused.
   */
  #allows(given: RuntimeAuthorization, { app, version, origins, revision }: Registration, launchId: string) {
    return (
      given.revision >= revision &&
      given.revision > (this.#revoked.get(app) ?? 0) &&
      given.appId === app &&
      given.launchId === launchId &&
      given.versionId === version &&
      given.permissions.includes('network') &&
      sameEntries(given.networkOrigins, origins)
    )
  }

  /** The tokens used lately, the present one among them; fails when the text has one of them. */
  #credentialsNotIn(text: string) {
    const token = this.parts.token()
    // Without a present token the request can't be checked for it, so nothing is sent.
    if (!token) throw miniappRevokedError()
    this.#tokens.add(token)
    const tokens = [...this.#tokens]
    // Forgets the oldest beyond eight: with nine tokens, `splice(0, 1)` takes the first from the
    // list and the loop takes it from the set. With fewer than eight the count is negative and
    // nothing is removed.
    for (const old of tokens.splice(0, tokens.length - mostTokens)) this.#tokens.delete(old)
    if (tokens.some((one) => text.includes(one)))
      throw notDispatched('Tovra credentials cannot be sent to author backends')
    return tokens
  }

  /** What the plug-in only needs to know; nobody waits for it. */
  #tell(call: (plugin: MiniAppNetworkPlugin, scopeId: string) => Promise<unknown>) {
    const { plugin } = this.parts
    if (plugin) call(plugin, this.#scopeId).catch(() => {})
  }
}

const networkCodes = ['network_not_dispatched', 'network_outcome_unknown', 'network_unsupported']

function networkFailure(error: unknown, isDispatched: boolean): MiniAppError {
  if (error instanceof MiniAppError) {
    // Before dispatch an error keeps its message and status but takes the code
    // `network_not_dispatched`, whatever the relay called it. `network_unsupported` stays, as it
    // too means that nothing was sent.
    const saysSo = isDispatched || error.code === 'network_unsupported'
    return saysSo ? error : new MiniAppError(error.message, 'network_not_dispatched', error.status)
  }
  // `Object` makes a thrown null or undefined safe to destructure.
  const { code, message, data } = Object(error) as Record<string, unknown>
  const status = isRecord(data) && typeof data.status === 'number' ? data.status : 0
  const words = isDispatched
    ? 'External request outcome is unknown; no automatic retry was made'
    : 'Network authorization failed; no request was dispatched'
  // A listed code on the error itself wins over the flag, so a failure after dispatch can still be
  // reported as not dispatched.
  const known = networkCodes.find((one) => one === code)
  const usual = isDispatched ? 'network_outcome_unknown' : 'network_not_dispatched'
  return new MiniAppError(filledText(message) ?? words, known ?? usual, status)
}
