/*
 * Turns what a conversation holds of a tool call that places phone calls into the flat view one
 * card draws. The card's index picks the stage, the stage yields the noted dial, and a live record
 * takes that note's place when both have the same id. Wording for the brief falls back from the
 * noted dial to the stage's brief and then to the raw tool input. Tone, state and controls come
 * last, from `stageLook` and `dialCardState` or, without details, from the plain run flags.
 * Nothing is kept between calls.
 */
import { dialHasPrincipal, liveCallPhase, type OutboundDial } from '#shared/calls/dial.ts'
import {
  type OutboundCallDetails,
  type OutboundCallStage,
  outboundCallStages,
} from '#shared/calls/outboundCallStages.ts'
import { formatPhoneNumber } from '#shared/calls/phoneNumber.ts'
import { definedFields } from '#shared/definedFields.ts'
import { isRecord, readRows, trimmedText } from '#shared/records.ts'
import type { ReadIssue } from '#shared/sync/FollowedRecords.ts'
import { liveCallLines } from '../callLines.ts'
import { type OutboundCallSummaryView, outboundCallSummaryOf } from '../callSummary.ts'
import { briefLabels, type CallLine, callCardTexts, dialIssueText } from '../dialTexts.ts'
import { type CallLook, type DialCardState, dialCardState } from './dialCardState.ts'
import { isFollowedStage, stageLook } from './stageLook.ts'

/** What a conversation holds of the tool call. */
export interface CallCardArgs {
  input?: Record<string, unknown>
  details?: OutboundCallDetails
  output?: string
  isError?: boolean
  running: boolean
  hasResult: boolean
}

interface CallBriefRow {
  label: string
  text: string
}

/** Why nobody was asked before the call, and what would have been shown. */
export interface DirectDialNote {
  label: string
  /** The words by which the user had allowed it. */
  quote?: string
  summary: OutboundCallSummaryView
  /** The place of this call in it. */
  call: number
}

/**
 * All optional, because `lookOf` adds these only for a followed stage that has a dial; in other
 * cases the card has no controls.
 */
type Dial = Partial<
  Pick<DialCardState, 'final' | 'canHangup' | 'canCancel' | 'canSay'> &
    Pick<OutboundDial, 'scheduledAt' | 'pendingQuestion' | 'retryPlan' | 'attempt' | 'nextRetry'>
>

export interface OutboundCallCardView extends CallLook, Dial {
  callee: string
  number: string
  onBehalfOf?: string
  brief: readonly CallBriefRow[]
  transcript: readonly CallLine[]
  /** What the tool has said while it worked. */
  progress: readonly string[]
  direct?: DirectDialNote
  /** The call that the card follows; none and all below is absent. */
  dialId?: string
  /** What goes on, and since when. */
  clock?: ReturnType<typeof liveCallPhase>
}

interface Options extends CallCardArgs {
  /** Which of several calls. */
  index?: number
  live?: OutboundDial
  liveIssue?: ReadIssue
}

/**
 * Blank lines don't count towards this, as `progressOf` drops them before it cuts.
 */
const progressLines = 8

/** One call as its card shows it: by what the conversation holds and, where it is given, by the relay's own record. */
export function outboundCallCardModel({
  index = 0,
  live,
  liveIssue,
  ...args
}: Options): OutboundCallCardView {
  const { input = {}, details } = args
  const stage = details && outboundCallStages(details)[index]
  // With several calls only the stage at this index counts. If there is none, this stays undefined
  // and the card falls back to `lookWithoutDetails` instead of showing another call's state.
  // Without a list of calls the details themselves serve as the stage.
  const told = details?.calls?.length ? stage : details
  const brief = stage?.brief
  const noted = told?.dial
  // A live record with another id is ignored, so a card can't show the state of a different call.
  const isLive = live !== undefined && live.id === noted?.id
  const dial = isLive ? live : noted
  // Taken from the note even when a live record is there: name and opening words come from
  // `noted`, while status and transcript come from `dial`.
  const introduced = noted && dialHasPrincipal(noted) ? noted : undefined
  const onBehalfOf = introduced?.principal ?? brief?.onBehalfOf ?? trimmedText(input.on_behalf_of)
  // Progress is passed on only until details or a result arrive; from then on the list is empty.
  return definedFields({
    callee: brief?.calleeName ?? trimmedText(input.callee_name) ?? namesIn(input.calls),
    number: brief?.number ? formatPhoneNumber(brief.number) : (trimmedText(input.phone_number) ?? ''),
    onBehalfOf,
    brief: briefRows({
      ...(brief ?? input),
      onBehalfOf,
      opening: trimmedText(introduced?.opening) ?? brief?.opening ?? input.opening,
    }),
    transcript: dial ? liveCallLines(dial) : [],
    progress: details || args.hasResult ? [] : progressOf(args),
    direct: details && directNote(details, index, introduced),
    ...(told ? lookOf(told, dial, isLive, liveIssue) : lookWithoutDetails(args)),
  })
}

const namesIn = (calls: unknown) =>
  readRows(calls, (call) => (isRecord(call) ? trimmedText(call.callee_name) : undefined)).join('、')

/**
 * Rows follow the order of `briefLabels`, not that of the given texts, and fields without a label
 * are dropped. Raw input spells the name `on_behalf_of`, which has no label, so the caller passes
 * `onBehalfOf` separately.
 */
const briefRows = (texts: Record<string, unknown>): CallBriefRow[] =>
  Object.entries(briefLabels).flatMap(([field, label]) => {
    const text = trimmedText(texts[field])
    return text ? { label, text } : []
  })

/**
 * Keeps the newest lines: of 11 that aren't blank, the 4th to the 11th remain. Once the tool has
 * stopped there are none.
 */
const progressOf = ({ running, output = '' }: CallCardArgs) =>
  running
    ? output
        .split('\n')
        .flatMap((line) => line.trim() || [])
        .slice(-progressLines)
    : []

/**
 * Before any details exist, the first line of output is the sign that the tool has got past the
 * confirmation: until then the card says that it waits for the user.
 */
function lookWithoutDetails(args: CallCardArgs): CallLook {
  const { awaitingConfirm, running, notDialled, noResult } = callCardTexts
  if (!args.hasResult && args.running) {
    return { tone: 'running', state: progressOf(args).length > 0 ? running : awaitingConfirm }
  }
  return args.isError ? { tone: 'error', state: notDialled } : { tone: 'neutral', state: noResult }
}

function lookOf(
  { stage, errorMessage: message }: OutboundCallStage,
  dial: OutboundDial | undefined,
  isLive: boolean,
  liveIssue: ReadIssue | undefined,
): CallLook & Dial {
  const now = dial && dialCardState(dial)
  // The read issue goes in as text, since the looks for "unknown" and "dialing" put it before
  // their other notes.
  const look = stageLook(
    stage,
    definedFields({ message, dial, now, isLive, issue: dialIssueText(liveIssue) }),
  )
  // Only a followed stage gets the dial's id, clock and controls. A finished call shows its look
  // alone, even if a dial was noted.
  return now && isFollowedStage(stage) ? { ...fieldsOf(dial, now), ...look } : look
}

function fieldsOf(dial: OutboundDial, { final, canHangup, canCancel, canSay }: DialCardState) {
  const { id, status, scheduledAt, pendingQuestion, retryPlan, attempt, nextRetry } = dial
  // Fields that could mislead in another state are blanked: a planned time once the status isn't
  // "scheduled", a question when nothing can be said, and the clock after the end.
  return definedFields({
    dialId: id,
    final,
    canHangup,
    canCancel,
    canSay,
    scheduledAt: status === 'scheduled' ? scheduledAt : undefined,
    pendingQuestion: canSay ? pendingQuestion : undefined,
    clock: final ? undefined : liveCallPhase(dial),
    retryPlan,
    attempt,
    nextRetry,
  })
}

/**
 * A kind of consent without an entry here has no label, and `directNote` then gives no note at
 * all.
 */
const consentTexts = new Map([
  ['own_number', callCardTexts.consentOwnNumber],
  ['owner_instruction', callCardTexts.consentInstruction],
  ['preference', callCardTexts.consentPreference],
  ['full_auto', callCardTexts.consentFullAuto],
])
/**
 * For the other kinds a quote is left out even if the consent holds one.
 */
const isInOwnWords = (kind: string) => kind === 'owner_instruction' || kind === 'preference'

function directNote(
  { consent, confirm, calls }: OutboundCallDetails,
  index: number,
  dial: OutboundDial | undefined,
): DirectDialNote | undefined {
  const label = consent && consentTexts.get(consent.kind)
  if (!label || !confirm) return undefined
  // The place is kept within the confirmed calls: with two of them, index 3 becomes 1. A single
  // call is at 0 whatever the card's index.
  const call = calls?.length ? Math.min(index, confirm.calls.length - 1) : 0
  const summary = withDialPrincipal(outboundCallSummaryOf(confirm), call, dial)
  const { kind, quote } = consent
  return { label, ...(quote && isInOwnWords(kind) && { quote }), summary, call }
}

/** The relay knows best in whose name it called, and with which words. */
function withDialPrincipal(
  summary: OutboundCallSummaryView,
  index: number,
  dial: Pick<OutboundDial, 'principal' | 'opening'> | undefined,
): OutboundCallSummaryView {
  if (!dial) return summary
  const { principal } = dial
  const opening = dial.opening.trim()
  // A blank opening leaves the confirmed one standing, and only the call at this index is changed;
  // the others keep their own words. An empty principal likewise leaves the summary's own.
  const calls = opening
    ? summary.calls.map((call, at) => (at === index ? { ...call, opening } : call))
    : summary.calls
  return { ...summary, calls, ...(principal && { principal }) }
}
