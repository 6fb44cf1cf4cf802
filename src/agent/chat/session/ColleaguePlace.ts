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

  /** The conversation is with a colleague, or nobody can tell yet. */
  get isOne() {
    if (this.binding.world === 'workspace') return false
    return this.#roster.snapshot().loading || this.#rowOfSession() !== undefined
  }

  /** Whether the colleague works on another computer by now. */
  async hasMoved() {
    await this.#roster.refreshColleagueList()
    const row = this.#rowOfSession()
    return row !== undefined && this.#isElsewhere(row)
  }

  #rowOfSession = () => this.#roster.snapshot().rows.find(({ sessionId }) => sessionId === this.binding.id)

  #follow = () => {
    const row = this.#row()
    this.change({ person: row, moved: row && this.#isElsewhere(row) ? row : undefined })
  }

  /** Its row may name the other computer before it has arrived there. */
  #isElsewhere({ hostId, kind, migration }: AiColleague) {
    // The office lends its assistant a computer, whatever the row says.
    if (kind === 'oa') return false
    const isOnItsWay = migration?.state === 'prepared' && migration.targetHostId === hostId
    return hostId !== '' && hostId !== this.binding.host && !isOnItsWay
  }
}
