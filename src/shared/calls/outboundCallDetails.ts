/*
 * Turns the computer's untyped report of an outbound call into OutboundCallDetails. The outer
 * report must have the right kind, a brief and a stage, or nothing is returned. Within it, broken
 * parts are dropped or left empty. The same stage reader serves the report itself and each listed
 * call.
 */
import { definedFields } from '../definedFields.ts'
import { isRecord, trimmedText } from '../records.ts'
import { normalizeDial } from './dial.ts'
import type { OutboundCallDetails, OutboundCallStage } from './outboundCallStages.ts'
import { type CallBrief, mostCalls, parseOutboundCallProposal } from './proposal.ts'

const briefFields = [
  'calleeName',
  'number',
  'onBehalfOf',
  'relationship',
  'opening',
  'task',
  'facts',
  'constraints',
  'report',
] as const

/**
 * It refuses nothing: a value that is no record gives an empty brief, and the number isn't checked
 * for digits as it is in a proposal.
 */
function readBrief(value: unknown): Partial<CallBrief> {
  const fields = isRecord(value) ? value : {}
  return definedFields(Object.fromEntries(briefFields.map((field) => [field, trimmedText(fields[field])])))
}

/** A call that can't be read keeps its place among the others. */
function readStage(value: unknown): OutboundCallStage {
  // Anything but a record leaves all five undefined, so a broken entry becomes an empty brief with
  // stage ''. Later calls therefore keep their index.
  const { brief, stage, dial, errorType, errorMessage } = isRecord(value) ? value : {}
  return definedFields({
    brief: readBrief(brief),
    stage: trimmedText(stage) ?? '',
    dial: normalizeDial(dial),
    errorType: trimmedText(errorType),
    errorMessage: trimmedText(errorMessage),
  })
}

/** Reads what the computer tells about a call that its assistant wanted to place; nothing for any other tool. */
export function asOutboundCallDetails(value: unknown): OutboundCallDetails | undefined {
  if (!isRecord(value) || value.kind !== 'outbound-call') return undefined
  // Both are required even when calls are listed.
  if (!isRecord(value.brief) || typeof value.stage !== 'string') return undefined
  const { calls, consent } = value
  // Consent without a readable kind is dropped together with its quote.
  const reason = isRecord(consent) && trimmedText(consent.kind)
  return definedFields({
    kind: value.kind,
    ...readStage(value),
    calls: Array.isArray(calls) ? calls.slice(0, mostCalls).map(readStage) : undefined,
    confirm: parseOutboundCallProposal(value.confirm),
    consent: reason ? definedFields({ kind: reason, quote: trimmedText(consent.quote) }) : undefined,
  })
}
