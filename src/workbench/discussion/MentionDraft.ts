import {
  activeMentionQuery,
  applyMentionCompletion,
  editedPart,
  type MentionQuery,
} from '#shared/im/atMenus.ts'
import { findMentions, personNames } from '#shared/im/mentions.ts'
import { Store } from '#shared/Store.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { mentionIdentity } from '../people/mentionIdentity.ts'
import type { ParticipantRef } from '../records/fields.ts'
import { isSame } from './replyTarget.ts'

/** Somebody who was picked, and where their name stands in the text. */
export interface MentionRecord {
  person: ParticipantRef
  text: string
  /** Place of the "@". */
  start: number
  /** Place after the name. */
  end: number
}

interface View {
  draft: string
  mentions: readonly MentionRecord[]
  /** The "@" that is being typed, as long as the picker is open. */
  mention: MentionQuery | undefined
  /** What the picker looks for. */
  mentionQuery: string
}

const nothing: View = { draft: '', mentions: [], mention: undefined, mentionQuery: '' }

type Written = Pick<View, 'draft' | 'mentions'>

const viewOf = (kept?: Written): View => ({
  ...nothing,
  ...(kept && { draft: kept.draft, mentions: kept.mentions }),
})

/** A text with people's names in it, which keep their places while it is edited. */
export class MentionDraft extends Store<View> {
  constructor(
    private readonly people: () => readonly GroupRosterEntry[],
    kept?: Written,
  ) {
    super(viewOf(kept))
  }

  /** Goes on with what was written elsewhere, or with nothing. */
  show = (kept?: Written) => this.change(viewOf(kept))

  editDraft = (draft: string, caret: number) => {
    const before = this.snapshot()
    const edit = editedPart(before.draft, draft, caret)
    const moved = draft.length - before.draft.length
    const mentions = before.mentions.flatMap((mention) => {
      if (mention.end <= edit.start) return mention
      if (mention.start < edit.end - moved) return []
      return { ...mention, start: mention.start + moved, end: mention.end + moved }
    })
    const mention = activeMentionQuery(before.draft, draft, caret, before.mention !== undefined)
    this.change({ draft, mentions, mention, mentionQuery: mention?.query ?? '' })
  }

  /** The caret has moved, or something is selected: away from the name that is being typed nobody is picked. */
  select = (start: number, end: number) => {
    const { mention } = this.snapshot()
    if (mention && (start !== mention.end || end !== mention.end)) this.closePicker()
  }

  setMentionQuery = (mentionQuery: string) => this.change({ mentionQuery })

  closePicker = () => this.change({ mention: undefined, mentionQuery: '' })

  /** Closes the picker, where one types on in its search: that belongs to the text, and the caret behind it. */
  typeSearched = (): number | undefined => {
    const { draft, mention, mentionQuery } = this.snapshot()
    if (!mention) return undefined
    const written = draft.slice(0, mention.start + 1) + mentionQuery
    this.editDraft(written + draft.slice(mention.end), written.length)
    this.closePicker()
    return written.length
  }

  /** Puts a name behind the "@"; the answer is where the caret belongs then. */
  pick = (name: string, person: ParticipantRef): number | undefined => {
    const { draft, mention } = this.snapshot()
    const done = mention && applyMentionCompletion(draft, mention, name)
    if (!done) return undefined
    this.editDraft(done.text, done.caret)
    const end = done.caret - 1
    const record = { person, text: name, start: end - 1 - name.length, end }
    this.change({ mentions: [...this.snapshot().mentions, record] })
    this.closePicker()
    return done.caret
  }

  /** Those whom the text names, each once. Of two who bear a name only the one who was picked is meant. */
  recipients = (): ParticipantRef[] => {
    const { draft, mentions } = this.snapshot()
    const named = this.people().map((entry) => ({ entry, names: personNames(mentionIdentity(entry)) }))
    const names = [...named.flatMap((member) => member.names), ...mentions.map(({ text }) => text)]
    // Without owners: two people of one name would cancel each other out.
    const found = findMentions(
      draft,
      names.map((username) => ({ username })),
    )
    const people = found.flatMap(({ end, name, start }): ParticipantRef[] => {
      const picked = mentions.find(
        (mention) => mention.start === start && mention.end === end && mention.text === name,
      )
      // Whoever has left the group since can't be told: the relay would refuse it all.
      const isHere = ({ person }: MentionRecord) =>
        named.length === 0 || named.some(({ entry }) => isSame(entry, person))
      if (picked) return isHere(picked) ? [picked.person] : []
      const bearers = named.filter((member) =>
        member.names.some((own) => own.toLowerCase() === name.toLowerCase()),
      )
      const [only] = bearers
      return only && bearers.length === 1 ? [{ kind: only.entry.kind, id: only.entry.id }] : []
    })
    return [...new Map(people.map((person) => [`${person.kind}:${person.id}`, person])).values()]
  }
}
