/*
 * Turns the relay's untyped answer about who is at work into a `WorkbenchActivity`. `readActivity`
 * is the way in: it hands the lists to readers for single rows, and these treat nested lists in
 * the same manner. A reader gives undefined for a row that lacks what it can't do without, and
 * such a row is left out of its list, while lesser fields fall back to an empty text, 0, false or
 * absence. So one bad row doesn't cost the others.
 */
import { definedFields } from '#shared/definedFields.ts'
import { countOf, filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { timeOf } from './fields.ts'

/** One thing that a colleague has under way in the background. */
export interface BackgroundItem {
  /**
   * Never empty when read from the relay, but not unique: two items of one colleague may share it.
   */
  id: string
  /** "command", "team", "subagent", "process" or something newer. */
  kind: string
  label: string
  status: string
  groupTaskId?: string
  /**
   * Absent when the relay gives no finite number, so 0 does mean none done.
   */
  doneCount?: number
  totalCount?: number
}

export interface LabelledStatus {
  label: string
  status: string
}

export interface ActivityJob extends LabelledStatus {
  /** "command", or anything else for a team. */
  kind: string
  groupTaskId?: string
  members: readonly { label: string; done: boolean }[]
}

/** What a colleague's session brings, oldest first. */
export type ActivityStreamEntry =
  | { kind: 'context'; text: string; at: number }
  | { kind: 'tool'; id: string; name: string; status: string }
  | { kind: 'thinking'; text: string; live: boolean }
  | { kind: 'text'; text: string; live: boolean; at: number }

export interface ColleagueSessionActivity {
  inProgress: boolean
  stream: readonly ActivityStreamEntry[]
  /** Names of the last tools, the newest at the end. */
  tools: readonly string[]
  jobs: readonly ActivityJob[]
  processes: readonly LabelledStatus[]
  children: readonly LabelledStatus[]
  servicesUnreadable: boolean
}

export interface ActivityGroupTask extends LabelledStatus {
  id: string
  /** "workbench" for a task of the workbench. */
  kind: string
  steps: readonly string[]
  /** The states of its parts. */
  children: readonly string[]
}

/** What a bot of the group is doing, in few words. */
export interface BotActivity {
  botId: string
  colleagueId?: string
  label: string
  phase: string
  /**
   * 0 when the relay gives no readable moment.
   */
  startedAt: number
  engine?: string
  effort?: string
  subagents: number
  queuedCount: number
}

interface ColleagueSummary {
  id: string
  /** There is work in the background. */
  background: boolean
  bgItems: readonly BackgroundItem[]
}

/** Who of a group is at work, and on what. */
export interface WorkbenchActivity {
  /** The colleague's own session may be shown. */
  owner: boolean
  body?: ColleagueSessionActivity
  tasks: readonly ActivityGroupTask[]
  /** Colleagues by their ids, bots also as "bot:" and theirs. */
  workingIds: readonly string[]
  summaries: readonly ColleagueSummary[]
  /** Nothing from an older relay, which tells only `activeResults`. */
  runningResults?: readonly { colleagueId: string; resultId: string }[]
  activeResults: readonly { colleagueId: string; resultId: string }[]
  /** One for each request that waits, be it for a result or a task. */
  queuedResults: readonly string[]
  botActivities: readonly BotActivity[]
}

/**
 * A record without a label or status still counts, with empty texts; only something that is no
 * record is dropped.
 */
function readLabelled(value: unknown): LabelledStatus | undefined {
  return isRecord(value) ? { label: textOf(value.label), status: textOf(value.status) } : undefined
}

function readBackgroundItem(value: unknown): BackgroundItem | undefined {
  // `id` is false, undefined or a filled text, so the check below rules out both non-records and
  // missing ids. It also tells the compiler that `value` is a record, which works only as long as
  // `value` isn't reassigned.
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  return definedFields({
    id,
    kind: textOf(value.kind),
    label: textOf(value.label),
    status: textOf(value.status),
    groupTaskId: filledText(value.groupTaskId),
    doneCount: finiteNumber(value.doneCount),
    totalCount: finiteNumber(value.totalCount),
  })
}

function readJob(value: unknown): ActivityJob | undefined {
  const labelled = readLabelled(value)
  // `readLabelled` has already refused what is no record; the second check is there for the
  // compiler, which can't see that.
  if (!labelled || !isRecord(value)) return undefined
  const members = readRows(value.members, (member) =>
    isRecord(member) ? { label: textOf(member.label), done: member.done === true } : undefined,
  )
  const groupTaskId = filledText(value.groupTaskId)
  // Spreading undefined adds nothing, so the key is missing altogether when there is no id.
  return { ...labelled, kind: textOf(value.kind), members, ...(groupTaskId && { groupTaskId }) }
}

function readEntry(value: unknown): ActivityStreamEntry | undefined {
  if (!isRecord(value)) return undefined
  const [text, at, live] = [textOf(value.text), timeOf(value.at), value.live === true]
  switch (value.kind) {
    case 'context':
      return { kind: 'context', text, at }
    case 'tool':
      return { kind: 'tool', id: textOf(value.id), name: textOf(value.name), status: textOf(value.status) }
    case 'thinking':
      return { kind: 'thinking', text, live }
    case 'text':
      return { kind: 'text', text, live, at }
    // A kind that isn't known here is dropped, since `ActivityStreamEntry` has no place for it.
    // Kinds of jobs and background items are open texts and are kept as they come.
    default:
      return undefined
  }
}

/**
 * No session and an idle one differ: without a record there is no body at all, while `{}` gives a
 * session with empty lists and both flags false.
 */
function readSession(value: unknown): ColleagueSessionActivity | undefined {
  if (!isRecord(value)) return undefined
  return {
    inProgress: value.inProgress === true,
    stream: readRows(value.stream, readEntry),
    tools: readRows(value.tools, filledText),
    jobs: readRows(value.jobs, readJob),
    processes: readRows(value.processes, readLabelled),
    children: readRows(value.children, readLabelled),
    servicesUnreadable: value.servicesUnreadable === true,
  }
}

function readGroupTask(value: unknown): ActivityGroupTask | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  return {
    id,
    kind: textOf(value.kind),
    label: textOf(value.label),
    status: textOf(value.status),
    steps: readRows(value.steps, filledText),
    children: readRows(value.children, filledText),
  }
}

function readBot(value: unknown): BotActivity | undefined {
  const botId = isRecord(value) && filledText(value.botId)
  if (!botId) return undefined
  return definedFields({
    botId,
    colleagueId: filledText(value.colleagueId),
    label: textOf(value.label),
    phase: textOf(value.phase),
    startedAt: timeOf(value.startedAt),
    engine: filledText(value.engine),
    effort: filledText(value.effort),
    subagents: countOf(value.subagents),
    queuedCount: countOf(value.queuedCount),
  })
}

/**
 * Both ids are needed: `{ resultId: 'r1' }` alone names no colleague and is dropped.
 */
function readWorkOnResult(value: unknown) {
  if (!isRecord(value)) return undefined
  const [colleagueId, resultId] = [filledText(value.colleagueId), filledText(value.resultId)]
  return colleagueId && resultId ? { colleagueId, resultId } : undefined
}

function readSummary(value: unknown): ColleagueSummary | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  return {
    id,
    background: value.background === true,
    bgItems: readRows(value.bgItems, readBackgroundItem),
  }
}

/**
 * `runningResults` has to stay undefined when the relay sends no list, because an empty list says
 * that nothing runs, while undefined says that the relay doesn't tell. `readRows` alone would blur
 * the two, as it gives an empty list for what is no list. `owner` goes by truthiness, so 1 counts,
 * where the flags in the rows need true itself.
 */
export function readActivity(value: Record<string, unknown>): WorkbenchActivity {
  const { owner, runningResults } = value
  return definedFields({
    owner: Boolean(owner),
    body: readSession(value.body),
    tasks: readRows(value.tasks, readGroupTask),
    workingIds: readRows(value.workingIds, filledText),
    summaries: readRows(value.summaries, readSummary),
    runningResults: Array.isArray(runningResults) ? readRows(runningResults, readWorkOnResult) : undefined,
    activeResults: readRows(value.activeResults, readWorkOnResult),
    queuedResults: readRows(value.queuedResults, (row) =>
      isRecord(row) ? filledText(row.resultId) : undefined,
    ),
    botActivities: readRows(value.botActivities, readBot),
  })
}
