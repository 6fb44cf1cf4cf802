import { type Clock, monotonicClock, systemClock } from '#platform/clock.ts'
import { sameEntries } from '#shared/miniapps/checked.ts'
import { longestAuthorizationMs, type RuntimeAuthorization } from '../records/authorization.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { invalidResponse, MiniAppError } from '../records/MiniAppError.ts'
import type { MiniAppClient } from './MiniAppClient.ts'

interface KeeperOptions {
  session: MiniAppLaunch
  client: Pick<MiniAppClient, 'authorize'>
  /** Ends with the run. */
  signal: AbortSignal
  /** Called once, with what has ended the run. */
  onInvalid: (error: unknown) => void
}

const checkMs = 10_000
const longestPauseMs = 30_000

const expired = () => new MiniAppError('Runtime authorization expired', 'session_expired', 410)

/**
 * Keeps the relay's word that a run may go on, and ends the run as soon as the relay takes it back, changes it or falls
 * silent. Timers stand still in a suspended app and the time of day can be set back, so both clocks must agree that the
 * word still holds.
 */
export class AuthorizationKeeper {
  #isStopped = false
  /** The ends of the validity on both clocks, once there has been one. */
  #ends: { wall: number; steady: number } | undefined
  #pending: Promise<void> | undefined
  #cancelRefresh = () => {}
  #cancelExpiry = () => {}
  readonly #over = new AbortController()

  constructor(
    private readonly options: KeeperOptions,
    private readonly wall: Clock = systemClock,
    private readonly steady: Pick<Clock, 'now'> = monotonicClock,
  ) {
    const { signal } = options
    if (signal.aborted) this.stop()
    else signal.addEventListener('abort', this.stop, { signal: this.#over.signal })
  }

  /** Asks the relay anew; all who ask meanwhile share the answer. A failure ends the run. */
  check = (): Promise<void> => {
    if (this.#isStopped) return Promise.reject(expired())
    this.#pending ??= this.#check().finally(() => {
      this.#pending = undefined
    })
    return this.#pending
  }

  /** Settles when the run may go on; fails when it may not. */
  ensure = async (): Promise<void> => {
    if (this.#isStopped) throw expired()
    if (this.#ends && !this.#isValid()) throw this.#invalidate(expired())
    await (this.#pending ?? (this.#ends ? undefined : this.check()))
    if (this.#isStopped || !this.#isValid()) throw expired()
  }

  stop = () => {
    this.#isStopped = true
    this.#cancelRefresh()
    this.#cancelExpiry()
    this.#over.abort()
  }

  async #check() {
    const [wallStart, steadyStart] = [this.wall.now(), this.steady.now()]
    try {
      const authorization = await this.#ask()
      if (this.#isStopped) throw expired()
      const taken = Math.max(0, this.wall.now() - wallStart, this.steady.now() - steadyStart)
      this.#accept(authorization, taken)
    } catch (error) {
      throw this.#invalidate(error)
    }
  }

  async #ask() {
    const { client, session } = this.options
    const given = new AbortController()
    const giveUp = () => given.abort()
    this.#over.signal.addEventListener('abort', giveUp)
    let disarm = () => {}
    const tooLate = new Promise<never>((_, reject) => {
      disarm = this.wall.after(checkMs, () => {
        reject(new MiniAppError('Runtime check timed out', 'runtime_authorization_unavailable'))
        giveUp()
      })
    })
    try {
      return await Promise.race([client.authorize(session.app.id, session.launchId, given.signal), tooLate])
    } finally {
      disarm()
      this.#over.signal.removeEventListener('abort', giveUp)
    }
  }

  #accept(authorization: RuntimeAuthorization, requestMs: number) {
    if (!isSameScope(this.options.session, authorization))
      throw invalidResponse('Runtime authorization scope changed')
    const { issuedAt, expiresAt } = authorization
    const validMs = Math.min(longestAuthorizationMs, expiresAt - issuedAt) - requestMs
    if (!(validMs > 0)) throw expired()
    this.#ends = { wall: this.wall.now() + validMs, steady: this.steady.now() + validMs }
    this.#cancelExpiry()
    this.#cancelExpiry = this.wall.after(validMs, () => this.#invalidate(expired()))
    this.#cancelRefresh()
    this.#cancelRefresh = this.wall.after(Math.max(1, Math.min(longestPauseMs, validMs / 2)), () => {
      this.check().catch(() => {})
    })
  }

  #isValid() {
    return (
      this.#ends !== undefined && this.wall.now() < this.#ends.wall && this.steady.now() < this.#ends.steady
    )
  }

  #invalidate<Cause>(error: Cause): Cause {
    if (!this.#isStopped) {
      this.stop()
      this.options.onInvalid(error)
    }
    return error
  }
}

function isSameScope({ launchId, app, version, permissions }: MiniAppLaunch, given: RuntimeAuthorization) {
  const origins = permissions.includes('network') ? (version.manifest.networkOrigins ?? []) : []
  return (
    given.appId === app.id &&
    given.launchId === launchId &&
    given.versionId === version.id &&
    sameEntries(given.permissions, permissions) &&
    sameEntries(given.networkOrigins, origins)
  )
}
