import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'

const viewsKey = 'pemberlo.sessionViews.v1'
const mostIds = 500
/** So many of them stay when there are more. */
const keptIds = 250

interface Views {
  /** When all sessions were looked at that aren't listed. */
  epoch: number
  /** When each of the others was looked at, by its id. */
  byId: ReadonlyMap<string, number>
}

/** When the user last looked at each session: what ended later there is news. */
export class SessionViews extends Store<Views> {
  /** Sessions that were just closed: what ended in them while they were open has been seen. */
  readonly #left = new Set<string>()

  constructor(
    private readonly storage: KeyValueStore,
    private readonly clock: Pick<Clock, 'now'> = systemClock,
  ) {
    const stored = readViews(storage.get(viewsKey))
    super(stored ?? { epoch: clock.now(), byId: new Map() })
    if (!stored) this.#keep()
  }

  lastViewedAt = (sessionId: string) => {
    const { byId, epoch } = this.snapshot()
    return byId.get(sessionId) ?? epoch
  }

  /** Answers whether that was news. */
  markSessionViewed = (sessionId: string, time = this.clock.now()) => {
    const { byId, epoch } = this.snapshot()
    if (!sessionId || (byId.get(sessionId) ?? Number.NEGATIVE_INFINITY) >= time) return false
    this.change(withinLimits({ epoch, byId: new Map([...byId, [sessionId, time]]) }))
    this.#keep()
    return true
  }

  markSessionLeft = (sessionId: string) => {
    if (!sessionId) return
    this.#left.add(sessionId)
    this.markSessionViewed(sessionId)
  }

  /**
   * Once after a session was closed: what ended there until now was seen, even if the computer's clock is ahead of the
   * phone's.
   */
  settleLeftSession = (sessionId: string, latestTaskTime: number) =>
    this.#left.delete(sessionId) &&
    latestTaskTime > 0 &&
    this.markSessionViewed(sessionId, Math.max(this.clock.now(), latestTaskTime))

  #keep() {
    const { epoch, byId } = this.snapshot()
    this.storage.set(viewsKey, JSON.stringify({ epoch, byId: Object.fromEntries(byId) }))
  }
}

export const sessionViews = new SessionViews(keyValue)

function readViews(stored: string | undefined): Views | undefined {
  const views = stored && parseJson(stored)
  if (!isRecord(views) || typeof views.epoch !== 'number' || !isRecord(views.byId)) return undefined
  const times = Object.entries(views.byId).filter((entry): entry is [string, number] =>
    Number.isFinite(entry[1]),
  )
  return { epoch: views.epoch, byId: new Map(times) }
}

/** Drops the sessions that nobody has looked at for long; none of them counts as looked at earlier than before. */
function withinLimits({ epoch, byId }: Views): Views {
  if (byId.size <= mostIds) return { epoch, byId }
  const newestFirst = [...byId].sort(([, a], [, b]) => b - a)
  const [, latestDropped] = newestFirst[keptIds]!
  return { epoch: Math.max(epoch, latestDropped), byId: new Map(newestFirst.slice(0, keptIds)) }
}
