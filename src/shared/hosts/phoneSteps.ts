/*
 * Turns the untrusted report of what an assistant did on a phone into typed steps. A list enters
 * through `parsePhoneSteps`, which hands each entry to `validatePhoneStep`; that in turn gives
 * nested parts to their own readers. An entry without a usable action and status is dropped, while
 * a faulty optional field merely goes missing from its step. Texts are put on one line and
 * clipped, and numbers become whole and non-negative, so a malformed detail never costs the rest
 * of the report.
 */
import { definedFields } from '../definedFields.ts'
import { isRecord } from '../records.ts'
import { clipCodePoints } from '../text/codePoints.ts'
import { oneLine } from '../text/whitespace.ts'

const stepLimit = 64

const statuses = ['ok', 'failed', 'handoff', 'not_sent'] as const
const changes = ['changed', 'effective', 'unchanged', 'unknown'] as const
const refusals = [
  'bad_input',
  'needs_look',
  'not_located',
  'unsupported',
  'budget',
  'cancelled',
  'stale_view',
  'region_unsupported',
] as const

/** Why a computer didn't send or didn't finish a step. */
export type PhoneStepRefusal = (typeof refusals)[number]

/** One thing that an assistant did on a phone. */
export interface PhoneStep {
  action: string
  status: (typeof statuses)[number]
  code?: string
  /** Whether the screen changed after the step. */
  change?: (typeof changes)[number]
  index?: number
  total?: number
  /** A simpler method had to do. */
  fallback?: true
  app?: { packageName: string; appLabel?: string }
  switched?: true
  requested?: string
  scroll?: { values: string[]; picker?: true; requested?: number; performed?: number; edge?: true }
  submitted?: boolean
  /** A search for `text` by swiping. */
  hunt?: { found: boolean; swipes?: number }
  text?: string
  count?: number
  waitedMs?: number
  dedup?: true
  secure?: true
  screenOff?: true
  host?: PhoneStepRefusal
}

/**
 * Gives undefined for a value that isn't a string and also for a text with nothing left on its
 * line, so callers need no separate check for empty.
 */
export function clipStepText(value: unknown, max: number): string | undefined {
  return (typeof value === 'string' && clipCodePoints(oneLine(value), max)) || undefined
}

/**
 * Rounds down after the range check: 2.9 gives 2, while -0.5, NaN and Infinity give undefined.
 * Zero is a valid result, so callers must not treat it as missing by accident.
 */
const wholeNumber = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? Math.floor(value) : undefined

/**
 * Keeps a literal true alone; false, 1 and 'true' all become undefined, which fits the optional
 * `true` fields of the step.
 */
const flag = (value: unknown) => (value === true ? value : undefined)

/**
 * Returns the matching entry of the list instead of the input, which gives the result the narrow
 * literal type without a cast.
 */
const oneOf = <const Value>(values: readonly Value[], value: unknown) =>
  values.find((known) => known === value)

/** Reads the steps that a computer reports in the result of a phone tool. */
export function parsePhoneSteps(value: unknown): { steps: PhoneStep[]; skipped: number } | undefined {
  if (!isRecord(value) || !Array.isArray(value.steps)) return undefined
  if (value.kind !== 'phone-steps' && value.kind !== 'phone-observation') return undefined
  // The limit comes after validation, so broken entries don't use up places: 10 broken steps
  // followed by 64 good ones still yield all 64.
  const steps = value.steps.flatMap((step) => validatePhoneStep(step) ?? []).slice(0, stepLimit)
  // A report without one valid step counts as no report. `skipped` is the sender's own number;
  // steps dropped here aren't added to it.
  return steps.length ? { steps, skipped: wholeNumber(value.skipped) ?? 0 } : undefined
}

export function validatePhoneStep(value: unknown): PhoneStep | undefined {
  if (!isRecord(value)) return undefined
  const action = clipStepText(value.action, 40)
  const status = oneOf(statuses, value.status)
  if (!action || !status) return undefined
  const code = clipStepText(value.code, 60)
  // Read ahead of the result because `switched` depends on it: a switch without a readable app is
  // left out.
  const app = readApp(value.app)
  return definedFields({
    action,
    status,
    code: code && /^[A-Z][A-Z0-9_]*$/.test(code) ? code : undefined,
    change: oneOf(changes, value.change),
    ...readPosition(value),
    fallback: flag(value.fallback),
    app,
    switched: app && flag(value.switched),
    requested: clipStepText(value.requested, 40),
    scroll: readScroll(value.scroll),
    submitted: typeof value.submitted === 'boolean' ? value.submitted : undefined,
    hunt: readHunt(value.hunt),
    text: clipStepText(value.text, 40),
    count: wholeNumber(value.count),
    waitedMs: wholeNumber(value.waitedMs),
    dedup: flag(value.dedup),
    secure: flag(value.secure),
    screenOff: flag(value.screenOff),
    host: oneOf(refusals, value.host),
  })
}

/** The step's place among several; one number without the other says nothing. */
function readPosition(value: Record<string, unknown>) {
  const [index, total] = [wholeNumber(value.index), wholeNumber(value.total)]
  // The truth test also refuses 0, so positions count from 1: 2 of 3 is kept, but 0 of 3 and 4 of
  // 3 give no position at all.
  return index && total && index <= total ? { index, total } : {}
}

function readApp(value: unknown): PhoneStep['app'] {
  const packageName = isRecord(value) ? clipStepText(value.packageName, 160) : undefined
  // The package name is what identifies an app, so a label alone isn't enough. Repeating
  // `isRecord` narrows the type for the label below.
  if (!isRecord(value) || !packageName) return undefined
  return definedFields({ packageName, appLabel: clipStepText(value.appLabel, 40) })
}

/**
 * Any record gives a scroll, even one without a list of values: `values` is then empty. Unreadable
 * texts are dropped before the list is cut to 24.
 */
function readScroll(value: unknown): PhoneStep['scroll'] {
  if (!isRecord(value)) return undefined
  const values = Array.isArray(value.values)
    ? value.values.flatMap((text) => clipStepText(text, 40) ?? [])
    : []
  return definedFields({
    values: values.slice(0, 24),
    picker: flag(value.picker),
    requested: wholeNumber(value.requested),
    performed: wholeNumber(value.performed),
    edge: flag(value.edge),
  })
}

const readHunt = (value: unknown): PhoneStep['hunt'] =>
  isRecord(value) && typeof value.found === 'boolean'
    ? definedFields({ found: value.found, swipes: wholeNumber(value.swipes) })
    : undefined

/** The names of the apps that the steps touched, by package; a later step knows better. */
export const appLabelsOf = (steps: readonly PhoneStep[]) =>
  new Map(steps.flatMap(({ app }) => (app?.appLabel ? [[app.packageName, app.appLabel] as const] : [])))
