/*
 * Reads untyped answers field by field and builds new objects from what passes.
 * `readPrivateActivity` is the outer reader: it checks the counts, then hands `runtime` to
 * `parseServiceStatus` and each listed task to `readUnknownTask`. Unsound counts refuse the whole
 * answer, while an unsound runtime or task is merely left out of it.
 */
import { definedFields } from '#shared/definedFields.ts'
import { isNumberBetween, isRecord } from '#shared/records.ts'

/**
 * The last millisecond a JavaScript `Date` can hold; anything later would give an invalid date.
 */
const latestTime = 8_640_000_000_000_000
const mostTasks = 10_000
const longestValidMs = 15_000
/**
 * One letter or digit and up to 255 further characters, so 256 at most and never empty.
 */
const runIdShape = /^[A-Za-z0-9][A-Za-z0-9:._-]{0,255}$/

/** What a computer says of its work for a private AI chat, and for how long that holds. */
export interface HostServiceStatus {
  validForMs: number
  /** The computer's own time. */
  observedAt: number
  inProgress: boolean
  backgroundCount: number
}

const isWhole = (value: unknown, min: number, max: number): value is number =>
  Number.isSafeInteger(value) && isNumberBetween(value, min, max)

/** Nothing for one that isn't at work, and for one that can't be trusted. */
export function parseServiceStatus(value: unknown): HostServiceStatus | undefined {
  if (!isRecord(value) || value.status !== 'live' || value.version !== 1) return undefined
  // The default covers only an absent `serviceCount`: null stays null and fails the check below.
  // The count is checked but not handed on.
  const { backgroundCount, inProgress, observedAt, runId, serviceCount = 0, validForMs } = value
  // Flag and id must agree. True needs a well-formed id and false needs an explicit null, so an
  // absent `runId` is refused either way.
  const hasRun = inProgress === true && typeof runId === 'string' && runIdShape.test(runId)
  const hasNone = inProgress === false && runId === null
  const isSound =
    (hasRun || hasNone) &&
    isWhole(validForMs, 1, longestValidMs) &&
    isWhole(observedAt, 1, latestTime) &&
    isWhole(backgroundCount, 0, mostTasks) &&
    isWhole(serviceCount, 0, mostTasks)
  return isSound ? { validForMs, observedAt, inProgress: hasRun, backgroundCount } : undefined
}

/** A message that was handed to the computer, of which nobody knows what became. */
export interface UnknownTask {
  id: string
  at: number
  seqs: readonly number[]
  canResolve?: true
  canWithdraw?: true
  withdrawal?: 'requested' | 'withdrawn'
}

export interface PrivateActivity {
  service?: HostServiceStatus
  pending: number
  unknownTasks: readonly UnknownTask[]
}

const mostUnknown = 20

function readUnknownTask(value: unknown): UnknownTask | undefined {
  if (!isRecord(value) || typeof value.id !== 'string' || !Array.isArray(value.seqs)) return undefined
  const { at, canRequestQueueWithdrawal, canResolve, id, queueWithdrawal, queueWithdrawalHostCapable } = value
  if (typeof at !== 'number' || !Number.isFinite(at)) return undefined
  // An unfamiliar word gives undefined here and doesn't cost the task.
  const withdrawal = (['requested', 'withdrawn'] as const).find((known) => known === queueWithdrawal)
  // Bad entries of `seqs` are dropped one by one: [3, 0, '4'] becomes [3], and a task may end up
  // with none.
  return definedFields({
    id,
    at,
    seqs: value.seqs.filter((seq): seq is number => isWhole(seq, 1, Number.MAX_SAFE_INTEGER)),
    canResolve: canResolve === true && value.resolution === 'dismiss_only' ? true : undefined,
    canWithdraw: canRequestQueueWithdrawal === true && queueWithdrawalHostCapable === true ? true : undefined,
    withdrawal,
  })
}

/** Nothing for an answer without its counts. */
export function readPrivateActivity(value: unknown): PrivateActivity | undefined {
  const counts = isRecord(value) && isRecord(value.counts) ? value.counts : undefined
  if (!isRecord(value) || !counts) return undefined
  const isCount = (count: unknown) => isWhole(count, 0, Number.MAX_SAFE_INTEGER)
  const { active, completed, pending, unknown, waiting = 0 } = counts
  if (![active, completed, pending, unknown, waiting].every(isCount)) return undefined
  // Cut before the tasks are read, so unsound ones use up places: with 2 among the first 20 of 25,
  // 18 remain.
  const unknownTasks = Array.isArray(value.unknownTasks) ? value.unknownTasks.slice(0, mostUnknown) : []
  return definedFields({
    service: parseServiceStatus(value.runtime),
    pending: Number(pending),
    unknownTasks: unknownTasks.flatMap((task) => readUnknownTask(task) ?? []),
  })
}
