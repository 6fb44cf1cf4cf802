/*
 * Turns the relay's answer about the user's bots into typed rows and keeps the latest in a store.
 * News about bots leads to a refresh; each row of the reply passes through `readBotRuntime`, which
 * hands its nested parts to the smaller readers. Nothing in the reply is taken for granted: a row
 * without its id is dropped, while other broken fields become empty, zero or absent. Subscribers
 * hear of a refresh only when the rows differ.
 */
import type { Asker } from '#relay/http/SignedIn.ts'
import { definedFields } from '#shared/definedFields.ts'
import { countOf, filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { calmly } from '#shared/sync/calmly.ts'
import { lookNowAndLater } from '#shared/sync/late.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { News } from '../news/News.ts'
import type { Surroundings } from '../surroundings.ts'

export interface BotModelOption {
  /** Empty for the default of the computer. */
  id: string
  label: string
  description?: string
  /**
   * Either true or absent, so it can be tested directly.
   */
  isDefault?: true
  /**
   * Absent when the relay sent no list for this model, which differs from an empty list.
   */
  efforts?: readonly string[]
}

export interface BotJob {
  id: string
  name: string
  command?: string
  /** "running", "exited", "stopped"; any other is a failure. */
  status: string
  /**
   * An exit code of 0 is kept as 0; absent means that no usable number came.
   */
  exitCode?: number
  startedAt: number
  endedAt?: number
  conv: string
}

/** What is left of a plan until a certain time. */
interface QuotaWindow {
  label: string
  remainingPercent: number
  resetsAt?: number
}

export interface BotSubscription {
  status: string
  planLabel?: string
  note?: string
  windows: readonly QuotaWindow[]
}

/** The coding agent behind a bot of the user's own. */
export interface BotRuntime {
  botId: string
  botName: string
  /** "claude", "agy" or "codex". */
  engine: string
  enabled: boolean
  /** "offline", "connecting", "online" or "working"; any other is a fault, which `lastError` describes. */
  state: string
  lastError: string
  hostName: string
  /** Empty for the default. */
  model: string
  effort: string
  models: readonly BotModelOption[]
  efforts: readonly string[]
  activity?: { label: string; subagents: number; startedAt: number }
  /** Where it is at work. */
  activeConv: string
  /** What waits for it. */
  queuedItems: readonly { conv: string }[]
  /**
   * The relay's own figure, which needn't equal the length of `queuedItems`. Only without one are
   * the items counted.
   */
  queuedCount: number
  backgroundCount: number
  backgroundLabel: string
  jobs: readonly BotJob[]
  subscription?: BotSubscription
}

const textsOf = (value: unknown) => readRows(value, filledText)

function readModel(value: unknown): BotModelOption | undefined {
  // An empty id has to pass here, since it stands for the default. That is why this checks the
  // type, where jobs and bots demand a filled text.
  if (!isRecord(value) || typeof value.id !== 'string') return undefined
  return definedFields({
    id: value.id,
    label: filledText(value.label) ?? value.id,
    description: filledText(value.description),
    isDefault: value.isDefault === true || undefined,
    efforts: Array.isArray(value.efforts) ? textsOf(value.efforts) : undefined,
  })
}

function readJob(value: unknown): BotJob | undefined {
  // False, undefined or a filled text, so one check below covers both a value that is no record
  // and a missing id.
  const id = isRecord(value) && filledText(value.id)
  if (!id) return undefined
  return definedFields({
    id,
    name: textOf(value.name),
    command: filledText(value.command),
    status: textOf(value.status),
    exitCode: finiteNumber(value.exitCode),
    startedAt: countOf(value.startedAt),
    endedAt: finiteNumber(value.endedAt),
    conv: textOf(value.conv),
  })
}

export function readBotSubscription(value: unknown): BotSubscription | undefined {
  if (!isRecord(value)) return undefined
  // Percentages are held between 0 and 100: 130 becomes 100 and -5 becomes 0. A missing one also
  // reads as 0, as if nothing were left.
  const windows = readRows(value.windows, (row) =>
    isRecord(row)
      ? definedFields({
          label: textOf(row.label),
          remainingPercent: Math.min(100, Math.max(0, finiteNumber(row.remainingPercent) ?? 0)),
          resetsAt: finiteNumber(row.resetsAt),
        })
      : undefined,
  )
  const { note, planLabel, status } = value
  return definedFields({
    status: textOf(status),
    planLabel: filledText(planLabel),
    note: filledText(note),
    windows,
  })
}

/**
 * Without a record there is no activity at all, rather than one with an empty label.
 */
function readActivity(value: unknown) {
  if (!isRecord(value)) return undefined
  const { label, startedAt, subagents } = value
  return { label: textOf(label), subagents: countOf(subagents), startedAt: countOf(startedAt) }
}

/**
 * The id is the one field a bot can't do without. Rows refused here never reach the store.
 */
export function readBotRuntime(value: unknown): BotRuntime | undefined {
  const botId = isRecord(value) && filledText(value.botId)
  if (!botId) return undefined
  const queuedItems = readRows(value.queuedItems, (row) =>
    isRecord(row) ? { conv: textOf(row.conv) } : undefined,
  )
  return definedFields({
    botId,
    botName: givenName(value.botName) ?? '',
    engine: textOf(value.engine),
    enabled: value.enabled === true,
    state: textOf(value.state),
    lastError: textOf(value.lastError),
    hostName: givenName(value.hostName) ?? '',
    model: textOf(value.model),
    effort: textOf(value.effort),
    models: readRows(value.models, readModel),
    efforts: textsOf(value.efforts),
    activity: readActivity(value.activity),
    activeConv: textOf(value.activeConv),
    queuedItems,
    queuedCount: finiteNumber(value.queuedCount) ?? queuedItems.length,
    backgroundCount: countOf(value.backgroundCount),
    backgroundLabel: textOf(value.backgroundLabel),
    jobs: readRows(value.jobs, readJob),
    subscription: readBotSubscription(value.subscription),
  })
}

/** What the user's bots are doing. */
export class BotRuntimes extends Store<{ runtimes: readonly BotRuntime[] }> {
  /**
   * Number of the latest refresh, by which an answer can tell whether it has been overtaken.
   */
  #newest = 0

  constructor(
    private readonly parts: {
      news: Pick<News, 'on'>
      signIn: Asker
      surroundings: Pick<Surroundings, 'clock'>
    },
  ) {
    super({ runtimes: [] })
    const { clock } = parts.surroundings
    // `refreshBotRuntimes` is an arrow function in a field, so it already exists here, after
    // `super`, and can be handed on without binding.
    parts.news.on('bots', lookNowAndLater(clock, calmly(clock, this.refreshBotRuntimes)))
  }

  refreshBotRuntimes = async () => {
    // If refreshes 1 and 2 are both under way, only the answer to 2 counts, whichever arrives
    // first. Otherwise a slow, older answer could overwrite a newer state.
    const turn = ++this.#newest
    const reply = await this.parts.signIn.ask('GET', '/app/im/bot/runtime')
    // A failed or malformed reply leaves the last known bots in place instead of emptying the
    // list.
    if (turn !== this.#newest || !Array.isArray(reply?.ok?.runtimes)) return
    const runtimes = readRows(reply.ok.runtimes, readBotRuntime)
    // Each reply builds new objects, so only comparing their content can tell that nothing has
    // changed.
    if (!sameJson(runtimes, this.snapshot().runtimes)) this.change({ runtimes })
  }
}
