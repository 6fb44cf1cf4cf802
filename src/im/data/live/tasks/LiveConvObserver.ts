import type { Clock } from '#platform/clock.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type HostServiceStatus, parseServiceStatus } from './serviceStatus.ts'

interface Finding {
  /** When it was asked for: what was asked for earlier doesn't count any more. */
  askedAt: number
  expiresAt: number
  observedAt: number
}

/** In which private AI chats a computer is at work just now. */
export class LiveConvObserver extends Store<{ working: ReadonlySet<string> }> {
  #findings = new Map<string, Finding>()
  #cancel = () => {}

  constructor(private readonly clock: Clock) {
    super({ working: new Set() })
  }

  /** Takes what a list of conversations says, asked for at that time. */
  noteList = (rows: readonly ImConversation[], askedAt: number) => {
    const isPrivate = ({ kind }: ImConversation) =>
      kind === 'colleague-private' || kind === 'assistant-private'
    const listed = rows.filter(isPrivate)
    const ids = new Set(listed.map(({ id }) => id))
    for (const [conv, finding] of this.#findings)
      if (!ids.has(conv) && finding.askedAt <= askedAt) this.#findings.delete(conv)
    for (const { id, privateActivity } of listed)
      this.#take(
        id,
        parseServiceStatus(isRecord(privateActivity) ? privateActivity.runtime : undefined),
        askedAt,
      )
    this.#publish()
  }

  /** Takes what the open chat has heard; nothing when its computer can't be asked. */
  note = (conv: string, service: HostServiceStatus | undefined, askedAt: number) => {
    this.#take(conv, service, askedAt)
    this.#publish()
  }

  #take(conv: string, service: HostServiceStatus | undefined, askedAt: number) {
    const known = this.#findings.get(conv)
    const observedAt = service?.observedAt ?? known?.observedAt ?? 0
    if (known && (known.askedAt > askedAt || known.observedAt > observedAt)) return
    const expiresAt = service?.inProgress ? askedAt + service.validForMs : 0
    this.#findings.set(conv, { askedAt, expiresAt, observedAt })
  }

  #publish = () => {
    this.#cancel()
    const now = this.clock.now()
    const live = [...this.#findings].filter(([, { expiresAt }]) => expiresAt > now)
    const working = new Set(live.map(([conv]) => conv))
    const before = this.snapshot().working
    if (working.size !== before.size || ![...working].every((conv) => before.has(conv)))
      this.change({ working })
    if (live.length === 0) return
    const next = Math.min(...live.map(([, { expiresAt }]) => expiresAt))
    this.#cancel = this.clock.after(next - now + 20, this.#publish)
  }
}
