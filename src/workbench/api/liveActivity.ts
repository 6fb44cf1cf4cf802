/*
 * Adds details from colleagues' own computers to the activity that the relay reports. A question
 * about one colleague gets that computer's whole reply as its body; a question about the group
 * gets background items for a few summaries that lack them. Replies are filtered, shortened and
 * capped on the way. Where a computer gives no usable answer, the relay's version is passed on, so
 * details are an extra and not a condition.
 */
import { definedFields } from '#shared/definedFields.ts'
import { filledText, isRecord, readRows, textOf } from '#shared/records.ts'
import type { BackgroundItem } from '../records/activity.ts'
import type { AskActivity } from './workbenchApi.ts'
import type { Fields } from './workbenchRequest.ts'

export interface ActivityQuestion {
  sessionId: string
  /** The colleague. */
  id: string
  accountId: string
  hostId: string
}

interface Sources {
  /** The relay's id of the user's account. */
  account(): string
  activity: AskActivity
  /** Where a colleague works. */
  colleagueOf(id: string): { hostId: string; sessionId: string } | undefined
  /** Asks the colleague's computer what it is doing; nothing when that fails. */
  ask(question: ActivityQuestion, timeoutMs: number): Promise<unknown>
}

const mostItems = 12
/**
 * Limits how many computers one look at the group may trouble.
 */
const mostAsked = 3
const longestLabel = 120
const labelInId = 60
const oneColleagueMs = 5000
const eachColleagueMs = 3000

/**
 * Jobs in another state, such as a finished one, are not shown.
 */
const waits = new Set(['queued', 'running', 'cancelling'])

/**
 * Gives undefined for a job that is not to be shown. With a list of members it also counts
 * progress: three members, two of them done, give a doneCount of 2 and a totalCount of 3; without
 * a list both stay undefined.
 */
function jobItem(job: unknown): BackgroundItem | undefined {
  if (!isRecord(job) || typeof job.status !== 'string' || !waits.has(job.status)) return
  const { members } = job
  const label = textOf(job.label)
  return definedFields({
    id: `job:${label.slice(0, labelInId)}`,
    kind: job.kind === 'command' ? 'command' : 'team',
    label: label.slice(0, longestLabel),
    status: job.status,
    groupTaskId: filledText(job.groupTaskId),
    doneCount: Array.isArray(members)
      ? members.filter((member) => isRecord(member) && member.done).length
      : undefined,
    totalCount: Array.isArray(members) ? members.length : undefined,
  })
}

/** What of a colleague's activity goes on in the background. */
export function backgroundItemsOf({ children, jobs, processes }: Fields): BackgroundItem[] {
  // Expects a row whose status has already been checked. The id is made from the label, not from
  // an id of the row, so a changed label gives another id.
  const plain = (kind: 'subagent' | 'process', prefix: string, row: Fields): BackgroundItem => {
    const label = textOf(row.label)
    return {
      id: `${prefix}:${label.slice(0, labelInId)}`,
      kind,
      label: label.slice(0, longestLabel),
      status: String(row.status),
    }
  }
  const rowsOf = (rows: unknown) => (Array.isArray(rows) ? rows : [])
  // The order decides what the cap drops: ten jobs, four running children and a process leave the
  // ten jobs and two children. A child's number is its place in the unfiltered list, which keeps
  // children with equal labels apart.
  return [
    ...readRows(jobs, jobItem),
    ...rowsOf(children).flatMap((child, at) =>
      isRecord(child) && child.status === 'running' ? [plain('subagent', `subagent:${at}`, child)] : [],
    ),
    ...rowsOf(processes).flatMap((process) =>
      isRecord(process) && (process.status === 'running' || process.status === 'cancelling')
        ? [plain('process', 'process', process)]
        : [],
    ),
  ].slice(0, mostItems)
}

/**
 * A reply of another version is treated like no reply, as its fields might mean something else.
 */
const isCurrentVersion = (reply: unknown): reply is Fields => isRecord(reply) && reply.version === 1

/** The activity that the relay tells of, with details from the colleagues' own computers. */
export function liveActivity({ account, activity, colleagueOf, ask }: Sources): AskActivity {
  // Hands back the summary itself whenever there is nothing to add, and otherwise a copy, so the
  // relay's record is not altered.
  async function withItems(summary: unknown) {
    if (!isRecord(summary)) return summary
    const id = String(summary.id)
    const { hostId, sessionId } = colleagueOf(id) ?? {}
    if (!hostId || !sessionId) return summary
    const reply = await ask({ sessionId, id, accountId: account(), hostId }, eachColleagueMs)
    const items = isCurrentVersion(reply) ? backgroundItemsOf(reply) : []
    return items.length > 0 ? { ...summary, bgItems: items } : summary
  }
  const lacksItems = (summary: unknown) =>
    isRecord(summary) &&
    summary.background === true &&
    !(Array.isArray(summary.bgItems) && summary.bgItems.length > 0)

  return async (colleagueId, workbenchId) => {
    // The binding only says whom to ask; it is split off here and so reaches the caller on no
    // path.
    const { binding, ...told } = await activity(colleagueId, workbenchId)
    if (colleagueId) {
      if (!isRecord(binding)) return told
      const { accountId, hostId, sessionId } = binding
      const question = { sessionId, id: colleagueId, accountId, hostId } as ActivityQuestion
      const reply = await ask(question, oneColleagueMs)
      return isCurrentVersion(reply) ? { ...told, body: reply } : told
    }
    if (!Array.isArray(told.summaries)) return told
    // Holds the records themselves, so the map below recognises them by identity and keeps the
    // order. If five summaries lack items, the first three are asked about and the other two pass
    // through unchanged.
    const asked = new Set(told.summaries.filter(lacksItems).slice(0, mostAsked))
    const summaries = told.summaries.map((summary) => (asked.has(summary) ? withItems(summary) : summary))
    // The computers are asked side by side, so waits don't add up. One rejection would lose the
    // whole answer, which is why ask has to resolve even when it fails.
    return { ...told, summaries: await Promise.all(summaries) }
  }
}
