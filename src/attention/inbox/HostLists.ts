import { isUnknownMethodError } from '#relay/errors.ts'
import { type AttentionItem, readAttentionItem } from '#shared/hosts/attentionItems.ts'
import { isRecord } from '#shared/records.ts'
import type { AttentionAdapter, AttentionHost, AttentionRecord } from './AttentionAdapter.ts'
import { HeldItems } from './HeldItems.ts'

/** Why something couldn't be read; translated by the caller. */
export const readErrorText = (error: unknown) =>
  error instanceof Error ? error.message : '暂时无法读取，请稍后刷新'

export interface HostState extends AttentionHost {
  /** Why its list couldn't be read. */
  error?: string
  /** It has answered once. */
  isRead: boolean
}

interface Audience {
  /** Something about the lists differs. */
  changed(): void
  /** A host's list was read. */
  read(host: string): void
}

/** Keeps what every host says of its requests. */
export class HostLists {
  readonly items = new HeldItems()
  readonly #tooOld = new Set<string>()
  readonly #errors = new Map<string, string>()
  readonly #answered = new Set<string>()
  /** Reads under way, and whether another has to follow. */
  readonly #reading = new Map<string, { again: boolean; done: Promise<void> }>()
  readonly #watched = new Map<string, { row: string; stop: () => void }>()

  constructor(
    private readonly hosts: AttentionAdapter,
    private readonly audience: Audience,
  ) {}

  row = (host: string) => this.hosts.hosts().find(({ id }) => id === host)

  /** It has no inbox, as far as is known. */
  isTooOld = (host: string) => this.#tooOld.has(host)

  states = (): HostState[] =>
    this.hosts
      .hosts()
      .filter(({ id }) => !this.#tooOld.has(id))
      .map((host) => {
        const error = host.online ? this.#errors.get(host.id) : undefined
        return { ...host, isRead: this.#answered.has(host.id), ...(error && { error }) }
      })

  /** Reads every list anew, also of hosts that knew none. */
  readEvery() {
    this.#tooOld.clear()
    return this.refreshAll()
  }

  async refreshAll({ isNews = true } = {}) {
    const online = this.hosts.hosts().filter((host) => host.online)
    await Promise.all(online.map(({ id }) => this.refresh(id, isNews)))
  }

  /** One read at a time; whoever has news during one gets another after it. */
  refresh = (host: string, isNews = true): Promise<void> => {
    const running = this.#reading.get(host)
    if (running) {
      running.again ||= isNews
      return running.done
    }
    const reading = { again: false, done: Promise.resolve() }
    this.#reading.set(host, reading)
    reading.done = (async () => {
      do {
        reading.again = false
        await this.#read(host)
      } while (reading.again)
      this.#reading.delete(host)
    })()
    return reading.done
  }

  async #read(host: string) {
    if (this.#tooOld.has(host) || !this.row(host)?.online) return
    const read = this.items.beginList(host)
    try {
      const listed = listedItems(await this.hosts.list(host))
      if (!this.items.isCurrent(host, read)) return
      this.items.takeList(host, read, listed)
      this.#errors.delete(host)
    } catch (error) {
      if (!this.items.isCurrent(host, read)) return
      if (isUnknownMethodError(error)) {
        this.#tooOld.add(host)
        this.items.drop(host)
        this.#errors.delete(host)
      } else this.#errors.set(host, readErrorText(error))
    }
    this.#answered.add(host)
    this.audience.changed()
    if (!this.#errors.has(host)) this.audience.read(host)
  }

  /** Takes what the relay tells; false when nothing of it is news. */
  hear(records: readonly AttentionRecord[]) {
    const news = records.filter(({ host, item }) => !this.#tooOld.has(host) && this.items.hear(host, item))
    if (news.length === 0) return false
    this.audience.changed()
    for (const host of new Set(news.map(({ host }) => host))) void this.refresh(host)
    return true
  }

  /** Watches the hosts that there are now, and reads those that are new, back or renewed. */
  follow = () => {
    const rows = this.hosts.hosts()
    for (const [id, { stop }] of this.#watched) {
      if (rows.some((row) => row.id === id)) continue
      stop()
      this.#watched.delete(id)
      this.#errors.delete(id)
    }
    for (const { id, online, version } of rows) {
      const row = JSON.stringify([online, version])
      const watched = this.#watched.get(id)
      if (watched?.row === row) continue
      this.#tooOld.delete(id)
      if (watched) watched.row = row
      else this.#watched.set(id, { row, stop: this.hosts.watch(id, () => void this.refresh(id)) })
      if (online) void this.refresh(id)
    }
    this.audience.changed()
  }

  stop() {
    for (const { stop } of this.#watched.values()) stop()
    this.#watched.clear()
    for (const host of this.items.hosts()) this.items.outdate(host)
  }
}

function listedItems(reply: unknown): AttentionItem[] {
  if (!isRecord(reply) || !Array.isArray(reply.items))
    throw new Error('这台电脑暂不支持待处理列表，请更新电脑端。')
  return reply.items.flatMap((item) => readAttentionItem(item) ?? [])
}
