import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { ParticipantRef } from '../records/fields.ts'
import type { ReplyActivityDigest } from './taskSavers.ts'

interface Pending {
  ids: readonly string[]
  /** When the note went out. */
  at: number
}

interface View {
  replyDigests: ReadonlyMap<string, ReplyActivityDigest>
  /** Colleagues whom notes just sent have mentioned. */
  pendingMentions: ReadonlyMap<string, Pending>
}

const longestWaitMs = 12_000
/** The relay's clock may go before the phone's. */
const clockSlackMs = 2000

/** What is known of the colleagues in the discussions of a space's tasks. */
export class TaskTalk extends Store<View> {
  constructor(private readonly now: () => number) {
    super({ replyDigests: new Map(), pendingMentions: new Map() })
  }

  clear = () => this.change({ replyDigests: new Map(), pendingMentions: new Map() })

  mergeReplyDigest = (task: string, digest: ReplyActivityDigest) => {
    const { pendingMentions, replyDigests } = this.snapshot()
    if (!sameJson(replyDigests.get(task), digest))
      this.change({ replyDigests: new Map(replyDigests).set(task, digest) })
    const pending = pendingMentions.get(task)
    if (!pending) return
    const isOver = this.now() - pending.at > longestWaitMs || digest.latestAt >= pending.at - clockSlackMs
    this.#expect(task, isOver ? [] : pending.ids.filter((id) => !digest.activeIds.includes(id)), pending.at)
  }

  /** Nobody reads the discussion any more: what was at work there may have ended. */
  endFollowups = (task: string) => {
    const { replyDigests } = this.snapshot()
    const digest = replyDigests.get(task)
    if (digest && digest.activeIds.length > 0)
      this.change({ replyDigests: new Map(replyDigests).set(task, { ...digest, activeIds: [] }) })
  }

  /** A note goes out; the answer takes its mentions back, for it may be refused. */
  mention = (task: string, mentions: readonly ParticipantRef[]) => {
    const named = mentions.filter(({ kind }) => kind === 'ai').map(({ id }) => id)
    if (named.length === 0) return () => {}
    const at = this.now()
    const known = this.snapshot().pendingMentions.get(task)?.ids ?? []
    this.#expect(task, [...new Set([...known, ...named])], at)
    return () => {
      const pending = this.snapshot().pendingMentions.get(task)
      if (pending?.at === at)
        this.#expect(
          task,
          pending.ids.filter((id) => !named.includes(id)),
          at,
        )
    }
  }

  forgetMentions = (task: string) => this.#expect(task, [], 0)

  #expect(task: string, ids: readonly string[], at: number) {
    const pendingMentions = new Map(this.snapshot().pendingMentions)
    if (sameJson(pendingMentions.get(task)?.ids ?? [], ids)) return
    if (ids.length > 0) pendingMentions.set(task, { ids, at })
    else pendingMentions.delete(task)
    this.change({ pendingMentions })
  }
}
