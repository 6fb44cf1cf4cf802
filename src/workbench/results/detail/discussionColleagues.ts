import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import type { ResultComment } from '../../records/comment.ts'
import { perWorkbench } from '../../Workbench.ts'

const mostMentioned = 6
const mentionedMs = 15_000

/** Which AI colleagues a discussion has brought to a result, by their ids. */
export interface DiscussionPresence {
  /** Nothing while no result is open. */
  resultId: string | undefined
  /** They work on it now. */
  activeIds: readonly string[]
  /** They have to do with it, the latest first. */
  mentionedIds: readonly string[]
}

class OpenDiscussion extends Store<DiscussionPresence> {
  constructor() {
    super(nobody)
  }

  tell(presence: DiscussionPresence) {
    if (JSON.stringify(presence) !== JSON.stringify(this.snapshot())) this.change(presence)
  }

  /** Another result may have been opened before this one is left. */
  leave(resultId: string) {
    if (this.snapshot().resultId === resultId) this.change(nobody)
  }
}

const nobody: DiscussionPresence = { resultId: undefined, activeIds: [], mentionedIds: [] }

/** Who is at work because of the discussion that is open. */
export const discussionPresenceOf = perWorkbench(() => new OpenDiscussion())

export function discussionColleagues(
  comments: readonly ResultComment[],
  recentlyMentioned: readonly string[],
) {
  const engaged = new Set<string>()
  const active = new Set<string>()
  let hasWork = false
  for (const { approvals, author, mentions } of [...comments].sort((a, b) => b.createdAt - a.createdAt)) {
    for (const { colleagueId, status, waitingForReply, workState } of approvals) {
      if (status !== 'denied') engaged.add(colleagueId)
      if (status === 'approved' && workState === 'running' && !waitingForReply) active.add(colleagueId)
      if (workState === 'pending' || workState === 'running') hasWork = true
    }
    for (const { id, kind } of [...mentions, author]) if (kind === 'ai') engaged.add(id)
  }
  for (const id of recentlyMentioned) engaged.add(id)
  return {
    activeIds: [...active].sort(),
    mentionedIds: [...engaged].slice(0, mostMentioned),
    /** Something will change soon. */
    poll: hasWork || recentlyMentioned.length > 0,
  }
}

/** Colleagues who were asked for something a moment ago: their work may not show yet. */
export class RecentlyMentioned extends Store<{ ids: readonly string[] }> {
  readonly #timers = new Map<string, () => void>()

  constructor(private readonly clock: Clock) {
    super({ ids: [] })
  }

  add(ids: readonly string[]) {
    for (const id of ids) {
      this.#timers.get(id)?.()
      this.#timers.set(
        id,
        this.clock.after(mentionedMs, () => {
          this.#timers.delete(id)
          this.#show()
        }),
      )
    }
    if (ids.length > 0) this.#show()
  }

  clear() {
    for (const cancel of this.#timers.values()) cancel()
    this.#timers.clear()
    this.#show()
  }

  #show = () => this.change({ ids: [...this.#timers.keys()] })
}
