import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { participantKinds, readParticipantRef } from '../records/fields.ts'
import { perWorkbench } from '../Workbench.ts'
import type { MentionRecord } from './MentionDraft.ts'
import type { ReplyTarget } from './replyTarget.ts'

/** What somebody is writing about a result or a task. */
interface KeptNote {
  draft: string
  mentions: readonly MentionRecord[]
  target?: ReplyTarget
}

const prefix = 'tovra.workbenchNotes.'
const keyOf = (account: string, conv: string) => prefix + JSON.stringify([account, conv])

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
  return {
    draft: textOf(value.draft),
    mentions: readRows(value.mentions, readMention),
    ...(target && { target }),
  }
}

/** What is being written in a group's workbench, by the id of the result or task. It outlives the page. */
export const keptNotesOf = perWorkbench(
  ({ conv, signIn, surroundings }) =>
    new KeptDrafts<KeptNote>({
      storage: surroundings.keyValue,
      key: keyOf(signIn.me, conv),
      read: readNote,
      clean: readNote,
    }),
)

/** Deletes what an account has written in workbenches and not sent. */
export function forgetNotes({ username }: { username: string }, store: KeyValueStore = keyValue) {
  const own = `${prefix}[${JSON.stringify(username)},`
  for (const key of store.keys()) if (key.startsWith(own)) store.remove(key)
}
