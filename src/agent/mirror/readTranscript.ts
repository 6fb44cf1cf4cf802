/*
 * Turns an unknown value, from a computer or from storage, into a typed transcript window. Each
 * field known here passes through a reader of its own, messages and the colleague included, while
 * other fields are carried along unread.
 */
import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, givenCount, isRecord } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { readFusionRuns, readMessage, readTodos } from '#shared/transcript/readMessage.ts'
import type { SessionColleague, StoredFusionRun, TranscriptWindow } from './transcriptWindow.ts'

/** A session's transcript as its computer tells it or the phone has kept it; nothing when there is no such session. */
export function readTranscript(value: unknown): TranscriptWindow | undefined {
  // Only a value that isn't a record gives undefined. A record without a usable id still gives a
  // window, with an empty id that callers have to check, as readTail does.
  if (!isRecord(value)) return undefined
  const { messages, fusionRuns, todos } = value
  return definedFields<TranscriptWindow>({
    ...value,
    id: filledText(value.id) ?? '',
    title: givenName(value.title),
    cwd: filledText(value.cwd),
    model: filledText(value.model),
    providerId: filledText(value.providerId),
    modelRevision: finiteNumber(value.modelRevision),
    colleague: readColleague(value.colleague),
    colleagueId: filledText(value.colleagueId),
    revision: givenCount(value.revision),
    storageGeneration: filledText(value.storageGeneration),
    messages: Array.isArray(messages) ? messages.map(readMessage) : [],
    msgOffset: givenCount(value.msgOffset),
    msgTotal: givenCount(value.msgTotal),
    carriedTotal: givenCount(value.carriedTotal),
    archiveTotal: givenCount(value.archiveTotal),
    userTurnsBefore: givenCount(value.userTurnsBefore),
    boundaryMessageId: filledText(value.boundaryMessageId),
    fusionRuns: fusionRuns === undefined ? undefined : (readFusionRuns(fusionRuns) as StoredFusionRun[]),
    todos: Array.isArray(todos) ? readTodos(todos) : undefined,
  })
}

/**
 * Unlike the window, a colleague keeps just these five fields; others are dropped.
 */
function readColleague(value: unknown): SessionColleague | undefined {
  if (!isRecord(value)) return undefined
  const { id, name, title, persona, kind } = value
  return definedFields({
    id: filledText(id),
    name: givenName(name),
    title: givenName(title),
    persona: filledText(persona),
    kind: filledText(kind),
  })
}
