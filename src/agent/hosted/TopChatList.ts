import type { Clock } from '#platform/clock.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { HostedChatApi } from './HostedChatApi.ts'
import type { TopChatSessionRow } from './records.ts'

interface Parts {
  api: Pick<HostedChatApi, 'sessions'>
  clock: Clock
  /** What is shown now; nothing before the first answer. */
  shown: () => readonly TopChatSessionRow[] | undefined
  show: (rows: readonly TopChatSessionRow[]) => void
  /** Somebody is looking. */
  isSeen: () => boolean
}

const againMs = 5000

/** The chats of an account, newest first. Whatever fails leaves them as they were. */
export class TopChatList {
  readonly #deleted = new Set<string>()
  #cancel = () => {}

  constructor(private readonly parts: Parts) {}

  load = () => this.#reload.refresh()

  readonly #reload = new Reload(async ({ isOutdated }) => {
    const { api, clock, isSeen, show, shown } = this.parts
    const rows = await api.sessions().catch(() => undefined)
    if (isOutdated()) return
    if (rows) {
      const others = rows.filter((row) => !this.isDeleted(row))
      show(others.sort((one, other) => (other.updatedAt ?? 0) - (one.updatedAt ?? 0)))
    }
    this.#cancel()
    // Nobody tells when a reply in another chat has come to its end.
    const isUnderWay = shown()?.some(({ running }) => running) ?? true
    if (isUnderWay) this.#cancel = clock.after(againMs, () => isSeen() && void this.load())
  })

  isDeleted = ({ id }: { id?: string }) => id !== undefined && this.#deleted.has(id)

  /** Also where an answer that is on its way still has it. */
  remove(id: string) {
    const { show, shown } = this.parts
    this.#deleted.add(id)
    const rows = shown()
    if (rows) show(rows.filter((row) => row.id !== id))
  }
}
