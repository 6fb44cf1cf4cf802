/*
 * Reads the JSON bodies of code, record and location messages, and the cards that system messages
 * carry in their quote. Each reader checks the shape of what it gets and gives undefined when a
 * needed part is missing, so callers have to handle that case.
 */
import { parseJson } from '../json.ts'
import { filledText, isRecord } from '../records.ts'
import { type MapLocation, validateLocation } from '../text/locationBlocks.ts'
import type { Translate } from '../text/translate.ts'

interface CodeMessageBody {
  code: string
  lang?: string
}

export function parseCodeBody(body: string): CodeMessageBody | undefined {
  const record = parseJson(body)
  const code = isRecord(record) ? filledText(record.code) : undefined
  const lang = isRecord(record) ? filledText(record.lang) : undefined
  // Without a language the field is left out altogether, not set to undefined.
  return code === undefined ? undefined : { code, ...(lang && { lang }) }
}

/** Several messages that were forwarded as one; they are read as messages are. */
export interface ChatRecordBody {
  title: string
  items: readonly unknown[]
}

export function parseRecord(body: string, tr: Translate = (text) => text): ChatRecordBody | undefined {
  const json = parseJson(body)
  const record = isRecord(json) ? json.record : undefined
  if (!isRecord(record) || !Array.isArray(record.items)) return undefined
  // A title that is a string is kept even when empty; only another type gets the default. The
  // items stay unchecked.
  return { title: typeof record.title === 'string' ? record.title : tr('聊天记录'), items: record.items }
}

/** Some apps write the degrees as texts. */
const degrees = (value: unknown) => (typeof value === 'string' && value.trim() ? Number(value) : value)

export function parseLocationBody(body: string): MapLocation | undefined {
  const place = parseJson(body)
  if (!isRecord(place)) return undefined
  // The converted degrees come after the spread so that they replace the written ones: "30.25"
  // becomes 30.25. A blank string stays a string, as Number would turn it into 0, a real
  // coordinate.
  return validateLocation({ ...place, lat: degrees(place.lat), lng: degrees(place.lng) })
}

/** What a message of the relay is about that has more to it than its text. */
export type SystemCardPayload =
  | { kind: 'remoteAssistance'; id: string; details: Record<string, unknown> }
  | { kind: 'handover'; id: string; name: string; details: Record<string, unknown> }
  | {
      kind: 'approval' | 'payslip'
      id: string
      org: string
      tag: string
      isProcessed: boolean
      state: string
      isRevoked: boolean
    }

/** The card that a system message carries where others have a quote. */
export function systemCardOf(quote: Record<string, unknown> | undefined): SystemCardPayload | undefined {
  // The checks below run in a fixed order: remote assistance, then handover, then oa. A quote with
  // a malformed record of one kind can still give a card of a later one.
  const { handover, kind, oa, oaProcessed, oaState, org, payslipRevoked, remoteAssistance, tag } = quote ?? {}
  if (isRecord(remoteAssistance) && typeof remoteAssistance.id === 'string')
    return { kind: 'remoteAssistance', id: remoteAssistance.id, details: remoteAssistance }
  if (isRecord(handover) && typeof handover.id === 'string' && typeof handover.name === 'string')
    return { kind: 'handover', id: handover.id, name: handover.name, details: handover }
  if (typeof oa !== 'string' || !oa) return undefined
  // The prefix "payslip:" decides the kind and stays part of the id. Missing texts become '', and
  // the flags are set by a literal true only, not by 1 or "true".
  return {
    kind: oa.startsWith('payslip:') ? 'payslip' : 'approval',
    id: oa,
    org: filledText(org) ?? '',
    tag: filledText(kind) ?? filledText(tag) ?? '',
    isProcessed: oaProcessed === true,
    state: filledText(oaState) ?? '',
    isRevoked: payslipRevoked === true,
  }
}
