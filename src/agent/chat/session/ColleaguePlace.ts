import type { AiColleague } from '#people/roster/colleague.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationSurroundings } from '../surroundings.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'

interface ColleaguePlaceView {
  /** The AI colleague whose conversation this is. */
  id?: string
  /** Who that is; nothing until the roster tells. */
  person?: AiColleague
  /** It goes on working in this conversation, but on another computer. */
  moved?: AiColleague
}

/** Follows the AI colleague of a conversation, who can move to another computer. */
export class ColleaguePlace extends Store<ColleaguePlaceView> {
  constructor(
    private readonly binding: ConversationBinding,
    private readonly transcript: TranscriptStore,
    private readonly rosterFor: ConversationSurroundings['rosterFor'],
  ) {
    super({})
  }

  start(): () => void {
    let unfollow = () => {}
    const look = () => {
      const { colleague, colleagueId = colleague?.id } = this.transcript.currentWindowRecord ?? {}
      if (!colleagueId || this.snapshot().id || this.binding.world === 'workspace') return
      this.change({ id: colleagueId })
      unfollow = this.#roster.subscribe(this.#follow)
      this.#follow()
    }
    const stop = this.transcript.subscribe(look)
    look()
    return () => {
      stop()
      unfollow()
      this.change({ id: undefined, person: undefined })
    }
  }

  /** Whether the account has nobody any more who works in this conversation. */
  async isGone() {
    const roster = this.#roster
    await roster.refreshColleagueList()
    const { errored, loading, signedOut } = roster.snapshot()
    return !errored && !loading && !signedOut && !this.#row()
  }

  get #roster() {
    return this.rosterFor(this.binding.ctl)
  }

  #row() {
    const { id } = this.snapshot()
    return this.#roster.snapshot().rows.find((row) => row.id === id && row.sessionId === this.binding.id)
  }

  #follow = () => {
    const row = this.#row()
    this.change({ person: row })
    const isElsewhere = row !== undefined && row.hostId !== '' && row.hostId !== this.binding.host
    if (!isElsewhere) return this.change({ moved: undefined })
    const { state, sessionId, targetHostId } = row.migration ?? {}
    const hasArrived = state === 'committed' && sessionId === this.binding.id && targetHostId === row.hostId
    // The relay forgets the move after a while; the colleague stays where it is.
    if (hasArrived || this.snapshot().moved) this.change({ moved: row })
  }
}
