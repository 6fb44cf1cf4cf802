/*
 * Grants one screen lease at a time, through the plug-in or, without it, by reporting the
 * browser's own state. A new request becomes the current one at once, while the calls that acquire
 * and release wait their turn in a queue. A request therefore checks that it is still current both
 * when its turn comes and when the answer arrives. A granted lease is pinged until it is dropped
 * or a ping fails.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import type {
  MiniAppScreenPlugin,
  ScreenLeaseRequest,
  ScreenLeaseState,
} from '#platform/plugins/miniAppScreen.ts'
import { webMiniAppScreen } from './screenState.ts'

const pingMs = 5000

/** Holds the screen in one orientation for one view at a time. */
class MiniAppScreenAdapter {
  /**
   * Set when a lease is asked for, before it is granted. Requests are compared by identity, as two
   * may share a run id.
   */
  #current: ScreenLeaseRequest | undefined
  #disposed = false
  #queue: Promise<unknown> = Promise.resolve()
  #stopPinging = () => {}
  readonly #stopListening: () => void

  constructor(
    private readonly plugin: MiniAppScreenPlugin | undefined,
    private readonly onChange: (state: ScreenLeaseState) => void,
    private readonly clock: Clock,
  ) {
    this.#stopListening = plugin ? this.#followPlugin(plugin) : this.#followRotation()
  }

  /** Fails with an `AbortError` when a newer request overtakes this one. */
  acquire = async (
    orientation: ScreenLeaseRequest['orientation'],
    runId: string,
    { hideSystemStatus }: { hideSystemStatus?: boolean } = {},
  ): Promise<ScreenLeaseState> => {
    if (this.#disposed) throw new Error('miniapp-screen-closed')
    const request: ScreenLeaseRequest = { orientation, runId }
    if (hideSystemStatus !== undefined) request.hideSystemStatus = hideSystemStatus
    this.#drop()
    this.#current = request
    try {
      const granted = await this.#enqueue(() => {
        this.#expectCurrent(request)
        return this.plugin ? this.plugin.acquire(request) : this.#browserState(request)
      })
      this.#expectCurrent(request)
      this.#tell(granted)
      this.#startPinging(request, granted)
      return granted
    } catch (error) {
      // An overtaken request must not drop the newer one. Its release is still queued, because the
      // plug-in may have granted the lease before the request turned out to be stale.
      if (this.#current === request) this.#drop()
      void this.#release(runId)
      throw error
    }
  }

  release = async (runId: string) => {
    if (this.#current?.runId !== runId) return
    this.#drop()
    await this.#release(runId)
  }

  dispose = async () => {
    // Kept here because `#drop` clears the field and the release needs the run id.
    const held = this.#current
    this.#disposed = true
    this.#drop()
    this.#stopListening()
    if (held) await this.#release(held.runId)
  }

  #drop() {
    this.#current = undefined
    this.#stopPinging()
  }

  #expectCurrent(request: ScreenLeaseRequest) {
    if (this.#disposed || this.#current !== request) throw new DOMException('Mini app changed', 'AbortError')
  }

  #enqueue<T>(step: () => T | Promise<T>): Promise<T> {
    const result = this.#queue.then(step)
    // The next step waits for a promise that can't reject; otherwise one failure would keep all
    // later steps from running. The caller still sees the failure through `result`.
    this.#queue = result.catch(() => {})
    return result
  }

  /** A newer request may go on under the same run id: then its lease is the one that would be lost. */
  #release(runId: string) {
    return this.#enqueue(async () => {
      // Compared when the step runs, not when it is queued, so a request made in between counts.
      if (this.#current?.runId !== runId) await this.plugin?.release({ runId })
    }).catch(() => {})
  }

  #tell(state: ScreenLeaseState) {
    if (this.#current && state.runId === this.#current.runId) this.onChange(state)
  }

  #startPinging(request: ScreenLeaseRequest, granted: ScreenLeaseState) {
    const { plugin } = this
    // `onChange` has just run and may have released the lease or asked for another.
    if (!plugin || this.#current !== request) return
    this.#stopPinging = this.clock.every(pingMs, () => {
      plugin.ping({ runId: request.runId }).catch(() => {
        // A late failure for an older lease must not stop the pings of the current one.
        if (this.#current !== request) return
        this.#stopPinging()
        // The request stays current, so a later `release` still reaches the plug-in.
        this.#tell({ ...granted, reason: 'screen-lease-lost' })
      })
    })
  }

  #followPlugin(plugin: MiniAppScreenPlugin) {
    const registration = plugin.addListener('screenChanged', (state) => this.#tell(state))
    // The handle comes asynchronously, so removal waits for it even if disposal is quicker.
    return () => void registration.then((handle) => handle.remove()).catch(() => {})
  }

  #browserState = ({ runId }: ScreenLeaseRequest) => ({ ...webMiniAppScreen(), runId })

  #followRotation() {
    const rotated = () => this.#current && this.#tell(this.#browserState(this.#current))
    const ended = new AbortController()
    window.addEventListener('orientationchange', rotated, { signal: ended.signal })
    screen.orientation?.addEventListener('change', rotated, { signal: ended.signal })
    return () => ended.abort()
  }
}

/** Without the plug-in the lease holds nothing, but tells how the screen stands. */
export const createMiniAppScreenAdapter = (
  plugin: MiniAppScreenPlugin | undefined,
  onChange: (state: ScreenLeaseState) => void = () => {},
  clock: Clock = systemClock,
) => new MiniAppScreenAdapter(plugin, onChange, clock)
