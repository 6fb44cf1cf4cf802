import { hostTakesBytes } from '#shared/hosts/versions.ts'
import { SelfAddressError } from '../errors.ts'
import type { CloudTarget } from '../link.ts'
import type { HostRow } from '../socket/frames.ts'

interface TargetState {
  readonly key: CryptoKey | undefined
  readonly hosts: readonly HostRow[]
  readonly host: string | undefined
  readonly cloudTargets: ReadonlyMap<string, CloudTarget>
}

/** Decides which host a command may go to. */
export class HostTargets {
  /** This very device, when it is a host itself. */
  selfHostId: string | undefined
  /** Other hosts on the same machine. */
  sameMachineHostIds: readonly string[] = []

  constructor(private readonly state: TargetState) {}

  hasSelfIds = () => Boolean(this.selfHostId || this.sameMachineHostIds.length)

  isSelfDevice = (id: string) => id === this.selfHostId || this.sameMachineHostIds.includes(id)

  guardSelf(host: string) {
    if (this.state.cloudTargets.has(host)) return host
    if (host.startsWith('cloud-')) throw new Error('云 Nimbra 尚未注册')
    if (host === this.selfHostId) throw new SelfAddressError(host, 'self')
    if (this.sameMachineHostIds.includes(host)) throw new SelfAddressError(host, 'same-machine')
    return host
  }

  /** The selected host, when a command can reach it. */
  targetHost() {
    const { host, cloudTargets, key } = this.state
    if (host && cloudTargets.has(host)) return host
    if (!key) throw new Error('尚未连接')
    if (!host) throw new Error('未选择电脑')
    this.guardSelf(host)
    if (!this.#row(host)?.online) throw new Error('该电脑已离线')
    return host
  }

  /** A named host may be missing from the list; only one that is listed offline is refused. */
  resolveTarget(host?: string) {
    if (!host) return this.guardSelf(this.targetHost())
    this.guardSelf(host)
    if (this.#row(host)?.online === false) throw new Error('该电脑已离线')
    return host
  }

  supportsBinaryTransfer(host = this.state.host) {
    if (!host) return false
    if (this.state.cloudTargets.has(host)) return true
    return hostTakesBytes(this.#row(host)?.version)
  }

  #row = (host: string) => this.state.hosts.find((row) => row.device === host)
}
