import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { tr } from '#i18n/locale.ts'
import { areHostsKnown } from '#people/roster/hostPresence.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { listen } from '#shared/events.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { Listeners } from '#shared/Listeners.ts'
import { isRecord } from '#shared/records.ts'
import type { AttentionAdapter, AttentionAnswer, AttentionHost, AttentionRecord } from './AttentionAdapter.ts'
import { clearAttentionNotices } from './clearAttentionNotices.ts'
import { MissedRecords, readAttentionRecord } from './MissedRecords.ts'

/** How long an assistant in the cloud may take until it counts as out of reach. */
const cloudConnectGraceMs = 15_000
/** How long the regions may take to send their lists of computers. */
const listPatienceMs = 10_000

const isHost =
  (id: string) =>
  ({ device }: { device: string }) =>
    device === id

/** The hosts of the signed-in account, as the inbox sees them. */
export class AppAttentionAdapter implements AttentionAdapter {
  #rows: readonly AttentionHost[] = []
  #areKnown = false
  #isLate = false
  /** Assistants in the cloud that requests name, and when each was first named. */
  readonly #named = new Map<string, number>()
  readonly #told = new Listeners<[records: readonly AttentionRecord[]]>()
  readonly #changed = new Listeners()
  readonly onHosts = this.#changed.add
  readonly onMetadata = this.#told.add

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly clouds: Pick<CloudHosts, 'snapshot' | 'subscribe'>,
    readonly onOpenRequest: AttentionAdapter['onOpenRequest'],
    private readonly clock: Clock = systemClock,
  ) {
    this.#rows = this.#read()
  }

  /** Follows the account's hosts and relays; the answer ends it. */
  start() {
    const ended = new AbortController()
    const missed = new MissedRecords(this.ctl, this.#tell)
    const catchUp = () => void missed.read(ended.signal)
    const stops = [
      this.ctl.changes.subscribe(this.#follow),
      this.clouds.subscribe(this.#follow),
      this.ctl.onAttention((item) => this.#tell([readAttentionRecord(item) ?? []].flat())),
      this.ctl.onAttentionConnection(catchUp),
      listen('tovra:attention-refresh', catchUp),
      onPageSeen(catchUp),
      this.clock.after(listPatienceMs, () => {
        this.#isLate = true
        this.#changed.tell()
      }),
    ]
    this.#follow()
    catchUp()
    return () => {
      ended.abort()
      for (const stop of stops) stop()
    }
  }

  hosts = () => this.#rows

  areAwaited = () => !this.#isLate && !areHostsKnown(this.ctl)

  isGone(host: string) {
    if (!isCloudHostId(host)) return areHostsKnown(this.ctl) && !this.ctl.hosts.some(isHost(host))
    const { listed } = this.clouds.snapshot()
    return listed !== undefined && !listed.includes(host)
  }

  #follow = () => {
    const before = JSON.stringify([this.#rows, this.#areKnown])
    this.#rows = this.#read()
    this.#areKnown = areHostsKnown(this.ctl)
    if (JSON.stringify([this.#rows, this.#areKnown]) !== before) this.#changed.tell()
  }

  #read(): readonly AttentionHost[] {
    const { hosts, status } = this.ctl
    const computers = hosts.map(({ device, name, online, version }) => ({
      id: device,
      name,
      online: online && status === 'online',
      ...(version && { version }),
    }))
    const cloud = new Set([
      ...this.clouds.snapshot().hosts.map(({ device }) => device),
      ...this.#named.keys(),
    ])
    return [...computers, ...[...cloud].sort().map(this.#readCloud)]
  }

  #readCloud = (id: string): AttentionHost => {
    const { hosts, listed, error } = this.clouds.snapshot()
    const row = hosts.find(({ device }) => device === id)
    const cloud = { id, name: tr('云 Nimbra'), online: row?.online === true, isCloud: true }
    if (cloud.online) return cloud
    const since = this.#named.get(id)
    const isConnecting =
      since !== undefined &&
      !error &&
      (row !== undefined || !listed || listed.includes(id)) &&
      this.clock.now() - since < cloudConnectGraceMs
    const problem =
      error ?? (listed && !listed.includes(id) ? '这个账号下没有这台云 Nimbra' : '云 Nimbra 正在恢复连接')
    return { ...cloud, problem: tr(problem), ...(isConnecting && { isConnecting }) }
  }

  claimHost = (host: string) => {
    if (!isCloudHostId(host)) return false
    if (!this.#named.has(host)) {
      this.#named.set(host, this.clock.now())
      this.clock.after(cloudConnectGraceMs, this.#follow)
      this.#follow()
    }
    return true
  }

  #tell = (records: readonly AttentionRecord[]) => {
    if (records.length === 0) return
    void clearAttentionNotices(records)
    for (const { host, item } of records) if (item.state === 'pending') this.claimHost(host)
    this.#told.tell(records)
  }

  watch = (host: string, listener: () => void) => this.ctl.watchHost(host, { attention: listener })

  onResume = (listener: () => void) => {
    const stops = [this.ctl.onAttentionConnection(listener), onPageSeen(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  list = async (host: string) => {
    await this.#reach(host)
    return this.ctl.listAttentionOn(host)
  }

  get = async (host: string, id: string) => {
    await this.#reach(host)
    const reply: unknown = await this.ctl.getAttentionOn(host, id)
    const said = isRecord(reply) && isRecord(reply.item) ? reply.item : {}
    const item = readAttentionRecord({ ...said, host })
    if (item) void clearAttentionNotices([item])
    return reply
  }

  answer = async (host: string, params: { id: string; revision: number } & AttentionAnswer) => {
    const askedAt = this.clock.now()
    await this.#reach(host)
    // The phone has slept since the tap: nothing is allowed hours later.
    if (this.clock.now() - askedAt > 2 * cloudConnectGraceMs) throw new Error(tr('云 Nimbra 暂时连不上'))
    return this.ctl.answerAttentionOn(host, params)
  }

  takeover = (host: string, method: string, params: object) =>
    this.ctl.browserTakeoverOn(host, method, params)

  /** An assistant in the cloud may be found in a moment. */
  async #reach(host: string) {
    if (!isCloudHostId(host)) return
    const isThere = () => this.#readCloud(host).online
    if (isThere()) return
    await new Promise<void>((resolve) => {
      const stop = this.clouds.subscribe(() => isThere() && done())
      const cancel = this.clock.after(cloudConnectGraceMs, () => done())
      const done = () => {
        stop()
        cancel()
        resolve()
      }
    })
    if (isThere()) return
    const { error } = this.clouds.snapshot()
    throw new Error(tr('云 Nimbra 暂时连不上') + (error ? `：${error}` : ''))
  }
}
