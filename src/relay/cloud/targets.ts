/*
 * Keeps one transport per cloud host and carries commands and notices between it and the
 * controller. Discovery registers and removes targets here; `cloudRequest` enters a call among the
 * owner's pending ones and sends it, and the replies settle it by way of `processResponse`.
 * Callbacks check that their transport is still the registered one, because a host id can pass to
 * a successor. Clearing the session moves the epoch, which makes requests begun earlier fail.
 */
import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import { quietly } from '#shared/Listeners.ts'
import { RelayLinkError } from '../errors.ts'
import type { HttpAuth } from '../link.ts'
import type { HostCommand, HostMessage } from '../socket/frames.ts'
import type { PendingCommands } from '../socket/PendingCommands.ts'
import { CloudDiscovery, type CloudHostRow } from './discovery.ts'
import type { CloudRpcTransport } from './transport.ts'

/** What cloud targets need of the controller that holds them. */
export interface CloudOwner {
  readonly pending: PendingCommands
  readonly account: string
  host: string | undefined
  /** The relay's address and token; null while signed out. */
  httpAuth(): HttpAuth | null
  /**
   * `cloudRequest` takes this off the owner and calls it bare, so an implementation can't rely on
   * `this`.
   */
  processResponse(host: string, message: HostMessage): void
  changed(): void
}

const closed = () => new RelayLinkError('云 Nimbra 连接已关闭')

/** The cloud-hosted assistants that a controller reaches over HTTP instead of the relay's socket. */
export class CloudTargets {
  readonly cloudTargets = new Map<string, CloudRpcTransport>()
  /** Moves with each sign-out and change of account: what was asked for before is dropped. */
  cloudEpoch = 0
  readonly discovery: CloudDiscovery
  #cloudRefresh: Promise<CloudHostRow[]> | undefined

  /**
   * The default wraps `fetch`, since discovery calls it as its own method and browsers refuse a
   * `fetch` with a foreign `this`.
   */
  constructor(
    private readonly owner: CloudOwner,
    send: typeof fetch = (...request) => fetch(...request),
  ) {
    this.discovery = new CloudDiscovery(owner, this, send)
  }

  /** The identities of all targets, oldest first. */
  get cloudAssistTargets(): CloudIdentity[] {
    return [...this.cloudTargets.values()].map((transport) => transport.identity)
  }

  /**
   * The identity has to match the transport's in all four fields. Registering the same transport
   * again does nothing; another one for the host closes its predecessor and fails the calls
   * pending there.
   */
  registerCloudTarget(identity: CloudIdentity, transport: CloudRpcTransport) {
    const { hostDeviceId } = identity
    const fields = ['kind', 'workspaceId', 'hostDeviceId', 'generation'] as const
    if (fields.some((field) => identity[field] !== transport.identity[field])) {
      throw new Error('云 Nimbra 运输身份不匹配')
    }
    if (this.cloudTargets.get(hostDeviceId) === transport) return
    this.removeCloudTarget(hostDeviceId)
    this.cloudTargets.set(hostDeviceId, transport)
    const registered = () => this.cloudTargets.get(hostDeviceId) === transport
    void transport
      .notices(
        (notice) => {
          if (registered()) quietly(() => this.owner.processResponse(hostDeviceId, notice))
        },
        () => this.owner.changed(),
      )
      .catch(() => {
        // Without notices the target is of no use and goes, unless a successor has already taken
        // its place.
        if (registered()) this.removeCloudTarget(hostDeviceId)
      })
    this.owner.changed()
  }

  removeCloudTarget(hostDeviceId: string) {
    const transport = this.cloudTargets.get(hostDeviceId)
    if (!transport) return
    // Leaves the map before it is closed, so notices that fail through the closing find it
    // unregistered and don't remove it twice. Followers hear of it last, when calls and selection
    // are settled.
    this.cloudTargets.delete(hostDeviceId)
    transport.close()
    this.owner.pending.fail((host) => host === hostDeviceId, closed)
    if (this.owner.host === hostDeviceId) this.owner.host = undefined
    this.owner.changed()
  }

  async cloudRequest(
    host: string,
    command: HostCommand,
    timeoutMs: number,
    onEvent?: (event: unknown) => void,
    bytes?: Uint8Array,
  ): Promise<unknown> {
    const transport = this.cloudTargets.get(host)
    if (!transport) throw new Error('云 Nimbra 尚未注册')
    // Comes before the call is entered, so a refused command leaves nothing pending.
    const normalized = transport.normalize(command)
    const { pending, processResponse } = this.owner
    const call = new AbortController()
    const result = new Promise((resolve, reject) => {
      const limit = {
        ms: timeoutMs,
        error: () => new RelayLinkError('云 Nimbra 长时间无响应'),
        renewed: true,
      }
      // Entered before sending, so that even the first reply finds its call.
      pending.add(command.id, { host, resolve, reject, ...(onEvent && { onEvent }) }, limit)
      transport
        .execute(
          normalized,
          (reply) => {
            if (this.cloudTargets.get(host) === transport) quietly(() => processResponse(host, reply))
          },
          bytes,
          call.signal,
        )
        .catch((error: unknown) => {
          // The call may have timed out or been failed with its target by now; then the error has
          // nobody left to go to.
          if (pending.has(command.id)) pending.settle(command.id, () => reject(error))
        })
    })
    // However the call ends, nobody waits for its answers any more.
    return result.finally(() => call.abort(new DOMException('Settled', 'AbortError')))
  }

  /** The cloud assistants that offer modules; everyone who asks meanwhile gets the same answer. */
  cloudModuleHosts(): Promise<CloudHostRow[]> {
    if (this.#cloudRefresh) return this.#cloudRefresh
    const refresh = this.discoverCloudModules().finally(() => {
      // After a cleared session a newer search may be under way, and an older one that ends must
      // not erase it.
      if (this.#cloudRefresh === refresh) this.#cloudRefresh = undefined
    })
    this.#cloudRefresh = refresh
    return refresh
  }

  discoverCloudModules = () => this.discovery.run()

  clearCloudSession() {
    // The epoch moves first: a guard that noted 0 finds 1 and throws, so late answers can't refill
    // what is emptied here. The removals come last, and by then followers see discovery already
    // empty.
    this.cloudEpoch++
    this.#cloudRefresh = undefined
    this.discovery.forget()
    for (const host of [...this.cloudTargets.keys()]) this.removeCloudTarget(host)
  }
}
