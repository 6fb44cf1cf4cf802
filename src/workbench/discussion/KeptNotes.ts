import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { ResultComment } from '../records/comment.ts'
import { participantKinds, readParticipantRef } from '../records/fields.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import type { MentionDraft, MentionRecord } from './MentionDraft.ts'
import type { ReplyTarget } from './replyTarget.ts'

/** What somebody is writing about a result or a task. */
interface KeptNote {
  draft: string
  mentions: readonly MentionRecord[]
  target?: ReplyTarget
  /** These words are on their way; when the newest task or comment was made that was there before. */
  sentAfter?: number
  /** Somebody is to get that task. */
  isGivenAway?: boolean
}

const prefix = 'tovra.workbenchNotes.'
/** Whatever stands there goes with the account. */
export const keptNotesKey = (...names: readonly [account: string, conv: string, what?: string]) =>
  prefix + JSON.stringify(names)

function readMention(value: unknown): MentionRecord | undefined {
  const person = isRecord(value) && readParticipantRef(value.person)
  if (!person) return undefined
  const [start, end] = [finiteNumber(value.start), finiteNumber(value.end)]
  return start === undefined || end === undefined
    ? undefined
    : { person, text: textOf(value.text), start, end }
}

function readTarget(value: unknown): ReplyTarget | undefined {
  if (!isRecord(value) || !isRecord(value.author)) return undefined
  const { author, quotedText } = value
  const kind = participantKinds.find((known) => known === author.kind)
  if (!kind || !textOf(value.id)) return undefined
  return {
    id: textOf(value.id),
    author: { kind, id: textOf(author.id), name: textOf(author.name) },
    text: textOf(value.text),
    ...(textOf(quotedText) && { quotedText: textOf(quotedText) }),
  }
}

function readNote(value: unknown): KeptNote | undefined {
  if (!isRecord(value)) return undefined
  const target = readTarget(value.target)
  const sentAfter = finiteNumber(value.sentAfter)
  return {
    draft: textOf(value.draft),
    mentions: readRows(value.mentions, readMention),
    ...(target && { target }),
    ...(sentAfter !== undefined && { sentAfter, isGivenAway: value.isGivenAway === true }),
  }
}

/** What is being written in a group's workbench, by the id of the result or task. It outlives the page. */
export const keptNotesOf = perWorkbench(
  ({ conv, signIn, surroundings }) =>
    new KeptDrafts<KeptNote>({
      storage: surroundings.keyValue,
      key: keptNotesKey(signIn.me, conv),
      read: readNote,
      clean: readNote,
    }),
)

interface OpenNote {
  draft: MentionDraft
  reply: () => ReplyTarget | undefined
  showReply: (reply: ReplyTarget | undefined) => void
  isSending: () => boolean
}

/** Shows in an open note what another window of the app writes or sends there, until the answer is called. */
export function followNote(workbench: Workbench, id: string, note: OpenNote) {
  const notes = keptNotesOf(workbench)
  const look = () => {
    const kept = notes.get(id)
    const { draft, mentions } = note.draft.snapshot()
    const shown = [draft, mentions, note.reply()]
    if (note.isSending() || sameJson(shown, [kept?.draft ?? '', kept?.mentions ?? [], kept?.target])) return
    // First, for a change of the words stores all of it.
    note.showReply(kept?.target)
    note.draft.show(kept)
  }
  const stop = notes.subscribe(look)
  look()
  return stop
}

/** What another window of the app has made of a note since it was sent; nothing where that has left it alone. */
export function writtenSince(workbench: Workbench, id: string, sent: string) {
  const kept = keptNotesOf(workbench).get(id)
  return kept?.draft === sent ? undefined : kept
}

/** The words of a note are on their way: the app may end before the answer comes. */
export function markSent(workbench: Workbench, id: string, [newest]: readonly ResultComment[]) {
  const notes = keptNotesOf(workbench)
  const kept = notes.get(id)
  if (kept && newest) notes.keep(id, { sentAfter: newest.createdAt, ...kept })
}

/** Whether the words that were on their way then stand among what the user has said. */
export function wasSent(workbench: Workbench, id: string, text: string, own: readonly ResultComment[]) {
  const { sentAfter = Number.POSITIVE_INFINITY } = keptNotesOf(workbench).get(id) ?? {}
  return own.some((comment) => comment.text === text && comment.createdAt > sentAfter)
}

/** By which the words are kept that go with a part that is done. */
export const completionOf = (task: string) => `${task} completion`

/** For words that mention nobody and answer nothing. */
export function keepWords(workbench: Workbench, id: string, draft: string) {
  const notes = keptNotesOf(workbench)
  if (draft) notes.keep(id, { draft, mentions: [] })
  else notes.drop(id)
}

/** Deletes what an account has written in workbenches and not sent. */
export function forgetNotes({ username }: { username: string }, store: KeyValueStore = keyValue) {
  const own = `${prefix}[${JSON.stringify(username)},`
  for (const key of store.keys()) if (key.startsWith(own)) store.remove(key)
}
