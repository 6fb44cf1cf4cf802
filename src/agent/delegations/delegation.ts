import { definedFields } from '#shared/definedFields.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { filledText, finiteNumber, isRecord, scalarText } from '#shared/records.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'

const statuses = ['queued', 'running', 'done', 'failed'] as const
const outcomes = ['done', 'failed', 'interrupted'] as const

/** A task that one session handed to an AI colleague, as the relay keeps it. */
export interface Delegation {
  id: string
  from: { hostId: string; sessionId: string; world: World }
  fromLabel: string
  colleagueId: string
  colleagueName: string
  colleagueTitle: string
  toHostId: string
  toSessionId: string
  /** May end with a list of files. */
  task: string
  fromChannel?: string
  status: (typeof statuses)[number]
  outcome?: (typeof outcomes)[number]
  /** What the colleague last had to say of it. */
  note?: string
  receipts: number
  createdAt: number
  updatedAt: number
}

const nameOf = (value: unknown) => withoutDirectionMarks(scalarText(value))
const numberOf = (value: unknown) => finiteNumber(value) ?? 0

/** A row of the relay; one without an id can't be used. */
export function normalizeDelegation(value: unknown): Delegation {
  const row = isRecord(value) ? value : {}
  return definedFields({
    id: scalarText(row.id),
    from: {
      hostId: scalarText(row.fromHostId),
      sessionId: scalarText(row.fromSessionId),
      world: row.fromWorld === 'code' ? ('code' as const) : ('workspace' as const),
    },
    fromLabel: nameOf(row.fromLabel),
    colleagueId: scalarText(row.colleagueId),
    colleagueName: nameOf(row.colleagueName),
    colleagueTitle: nameOf(row.colleagueTitle),
    toHostId: scalarText(row.toHostId),
    toSessionId: scalarText(row.toSessionId),
    task: scalarText(row.task),
    fromChannel: filledText(row.fromChannel),
    status: statuses.find((status) => status === row.status) ?? 'queued',
    outcome: outcomes.find((outcome) => outcome === row.outcome),
    note: filledText(row.note),
    receipts: numberOf(row.receipts),
    createdAt: numberOf(row.createdAt),
    updatedAt: numberOf(row.updatedAt),
  })
}

export const isDelegationActive = ({ status }: Delegation) => status === 'queued' || status === 'running'

const changedAt = ({ createdAt, updatedAt }: Delegation) => updatedAt || createdAt

/** Whether it ended so short a time ago that the user may not have heard of it. */
export const endedWithin = (delegation: Delegation, ms: number, now: number) =>
  !isDelegationActive(delegation) && now - changedAt(delegation) <= ms

/** Those at work come first, and the newest of each kind. */
export function splitDelegations(rows: readonly Delegation[]) {
  const active = rows.filter(isDelegationActive)
  const finished = rows.filter((row) => !isDelegationActive(row))
  const isQueued = ({ status }: Delegation) => Number(status === 'queued')
  return {
    active: active.sort((a, b) => isQueued(a) - isQueued(b) || b.createdAt - a.createdAt),
    finished: finished.sort((a, b) => changedAt(b) - changedAt(a)),
  }
}
