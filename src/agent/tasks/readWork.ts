/*
 * Turns the untyped rows that a computer sends into the tasks, services and monitors that the rest
 * of the code works with. Each reader checks its fields one by one and gives undefined for a row
 * without a usable id, which listOf then drops, so one bad row doesn't cost the others. The owner
 * read here is what splitByOwner later compares with the conversation on screen.
 */
import { definedFields } from '#shared/definedFields.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { filledText, finiteNumber, isRecord, textOf } from '#shared/records.ts'
import type { BackgroundTask, TeamMember } from '#shared/tasks/backgroundTask.ts'
import { isBlank } from '#shared/text/whitespace.ts'

/** The conversation that something was started from. */
export interface Owner {
  sessionId: string
  world: World
}

export interface ListedMember extends TeamMember {
  log: string
  /** Earlier lines were dropped. */
  logTruncated?: boolean
}

export interface ListedTask extends BackgroundTask {
  id: string
  label: string
  /** When it got a place to run in. */
  startedAt?: number
  /** What a team is at. */
  phase?: string
  log: string
  members?: readonly ListedMember[]
  owner?: Owner
}

/** A program that the assistant left running. */
export interface Service {
  id: string
  label: string
  alive: boolean
  stopping: boolean
  goneReason?: string
  exitCode?: number
  startedAt: number
  purpose?: string
  lifetime?: string
  retainReason?: string
  pid?: number
  cwd?: string
  owner?: Owner
}

/** Watches something and wakes the assistant when it happens. */
export interface Monitor {
  id: string
  source: string
  why?: string
  remainingMs?: number
  wakesUsed?: number
  maxWakes?: number
  hits?: number
  owner?: Owner
}

type Fields = Record<string, unknown>

const worldOf = (value: unknown): World | undefined =>
  value === 'code' || value === 'workspace' ? value : undefined

/**
 * Entries that aren't records and rows that read refuses both become an empty array, which flatMap
 * removes; the order of the rest stays.
 */
const listOf = <Row>(rows: readonly unknown[], read: (fields: Fields) => Row | undefined): Row[] =>
  rows.flatMap((row) => (isRecord(row) && read(row)) || [])

/**
 * A world that is missing or unknown falls back to usualWorld. Without that fallback, or with a
 * blank session id, there is no owner at all rather than half of one.
 */
function ownerOf({ sessionId, world }: Fields, usualWorld?: World): Owner | undefined {
  const place = worldOf(world) ?? usualWorld
  return place && typeof sessionId === 'string' && !isBlank(sessionId)
    ? { sessionId, world: place }
    : undefined
}

const statuses = ['queued', 'running', 'cancelling', 'done', 'error', 'cancelled'] as const

/**
 * The raw fields are spread first so that the checked ones override them, even with undefined.
 * Fields not named below, such as kind, pass through unchecked. An unknown status counts as done,
 * which keeps the task out of the active list.
 */
export function readTask(fields: Fields): ListedTask | undefined {
  const id = filledText(fields.id)
  if (!id) return undefined
  const createdAt = finiteNumber(fields.createdAt) ?? 0
  return {
    ...(fields as Partial<BackgroundTask>),
    id,
    label: textOf(fields.label),
    status: statuses.find((status) => status === fields.status) ?? 'done',
    createdAt,
    startedAt: finiteNumber(fields.startedAt),
    updatedAt: finiteNumber(fields.updatedAt) ?? createdAt,
    finishedAt: finiteNumber(fields.finishedAt),
    tokens: finiteNumber(fields.tokens),
    toolCalls: finiteNumber(fields.toolCalls),
    agentCount: finiteNumber(fields.agentCount),
    phase: filledText(fields.phase),
    log: textOf(fields.log),
    members: Array.isArray(fields.members) ? listOf(fields.members, readMember) : undefined,
    owner: ownerOf(fields, 'code'),
  }
}

/**
 * A const below its user readTask, which works as long as readTask isn't called while this module
 * is still loading. It refuses no record, so a member without a label is still listed.
 */
const readMember = (fields: Fields): ListedMember => ({
  label: textOf(fields.label),
  memberIndex: finiteNumber(fields.memberIndex),
  agentType: filledText(fields.agentType),
  tokens: finiteNumber(fields.tokens) ?? 0,
  toolCalls: finiteNumber(fields.toolCalls) ?? 0,
  updatedAt: finiteNumber(fields.updatedAt) ?? 0,
  startedAt: finiteNumber(fields.startedAt),
  done: fields.done === true,
  log: textOf(fields.log),
  logTruncated: fields.logTruncated === true,
})

export const readTasks = (rows: readonly unknown[]) => listOf(rows, readTask)

/** The programs and monitors of a computer; nothing when it couldn't say. */
export function readServiceList(reply: unknown): { services: Service[]; monitors: Monitor[] } | undefined {
  // A bare array is taken as the services alone, and monitors then come out empty. Any reply that
  // is neither array nor record ends up without services and so gives undefined.
  const { services, monitors, unreadable } = Array.isArray(reply)
    ? { services: reply }
    : isRecord(reply)
      ? reply
      : {}
  // Undefined must stay distinct from empty lists: on the first the caller can keep what it knew,
  // while the second says that nothing is there.
  if (unreadable === true || !Array.isArray(services)) return undefined
  return { services: listOf(services, readService), monitors: parseMonitorRows(monitors) }
}

/**
 * No usual world is passed for the owner, so a service that names a session but no world belongs
 * to nobody known. A service without a label goes by its id, and anything but a literal true for
 * alive counts as gone.
 */
function readService(fields: Fields): Service | undefined {
  const id = filledText(fields.id)
  if (!id) return undefined
  return {
    ...definedFields({
      goneReason: filledText(fields.goneReason),
      exitCode: finiteNumber(fields.exitCode),
      purpose: filledText(fields.purpose),
      lifetime: filledText(fields.lifetime),
      retainReason: filledText(fields.retainReason),
      pid: finiteNumber(fields.pid),
      cwd: filledText(fields.cwd),
      owner: ownerOf(fields),
    }),
    id,
    label: textOf(fields.label) || id,
    alive: fields.alive === true,
    stopping: fields.stopping === true,
    startedAt: finiteNumber(fields.startedAt) ?? 0,
  }
}

export const parseMonitorRows = (rows: unknown): Monitor[] =>
  Array.isArray(rows) ? listOf(rows, readMonitor) : []

function readMonitor(fields: Fields): Monitor | undefined {
  // The default covers only a row that leaves kind out; such a row is a monitor, while one of kind
  // 'service' is refused.
  const { id, kind = 'monitor' } = fields
  if (typeof id !== 'string' || isBlank(id) || kind !== 'monitor') return undefined
  // Negative time becomes 0 below, so -4 reads as 0, while undefined stays undefined and means
  // that no limit was told.
  const remainingMs = finiteNumber(fields.remainingMs)
  return {
    ...definedFields({
      why: textOf(fields.why).trim() || undefined,
      remainingMs: remainingMs && Math.max(0, remainingMs),
      wakesUsed: finiteNumber(fields.wakesUsed),
      maxWakes: finiteNumber(fields.maxWakes),
      hits: finiteNumber(fields.hits),
      owner: ownerOf(fields, 'code'),
    }),
    id,
    source: textOf(fields.source),
  }
}

/**
 * Adding the prefix twice is harmless, so callers may pass an id in either form.
 */
export const monitorServiceId = (id: string) => (id.startsWith('monitor:') ? id : `monitor:${id}`)

/**
 * Both parts must match, since the same session id may occur in both worlds. An absent owner fails
 * the first comparison, so its world is never read.
 */
export const isOwnedBy = (owner: Owner | undefined, place: Owner) =>
  owner?.sessionId === place.sessionId && owner.world === place.world

/** What belongs to the conversation, to others, and to none that is known. */
export function splitByOwner<Row extends { owner?: Owner }>(rows: readonly Row[], place: Owner) {
  const mine = rows.filter(({ owner }) => isOwnedBy(owner, place))
  const unowned = rows.filter(({ owner }) => !owner)
  return { mine, unowned, others: rows.filter((row) => row.owner && !mine.includes(row)) }
}
