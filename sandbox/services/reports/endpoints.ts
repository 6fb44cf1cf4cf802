/*
 * Takes a report from a signed-in account and appends it to that account's own list. The kind in
 * the body picks one of several object readers, and that reader then checks the whole body, so the
 * handler stores only what has passed.
 */
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import {
  anything,
  count,
  listOf,
  number,
  object,
  oneOf,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { reportsOf } from './state.ts'

const reason = oneOf('porn', 'abuse', 'fraud', 'illegal', 'spam', 'other')

/**
 * Surrounding spaces are refused, not cut off. The length counts UTF-16 units: 200 pass, 201 fail.
 */
const note: Reader<string> = (value, name) => {
  const words = text(value, name)
  if (words !== words.trim() || words.length > 200)
    throw new ShapeError(`${name} must be trimmed and 200 long at most`)
  return words
}

const common = { reason, note: optional(note) }

const writtenByAi = object({
  surface: oneOf('code', 'assistant', 'colleague', 'phone', 'cloud', 'chat'),
  session: text,
  message: optional(text),
  model: optional(text),
  modelId: optional(text),
  agent: optional(text),
  text: optional(text),
  textLength: optional(count),
  media: optional(listOf(anything)),
  mediaTotal: optional(count),
  at: optional(number),
})

/** What can be reported, each with its own fields. */
const kinds = {
  message: object({ kind: text, conv: text, seq: count, ...common }),
  user: object({ kind: text, username: text, conv: optional(text), ...common }),
  group: object({ kind: text, conv: text, ...common }),
  moment: object({ kind: text, id: text, ...common }),
  ai: object({ kind: text, ai: writtenByAi, ...common }),
}

/**
 * The kind is read first because it decides which other fields are required: a 'message' needs
 * conv and seq, a 'moment' an id. The accepted names are the keys of kinds, so a kind added there
 * is accepted here too.
 */
const report: Reader<Record<string, unknown>> = (value, name) => {
  const kind = oneOf(...(Object.keys(kinds) as (keyof typeof kinds)[]))(
    record(value, name).kind,
    `${name}.kind`,
  )
  return kinds[kind](value, name)
}

export const reportEndpoints: Endpoints = {
  'POST /app/im/reports': signedIn({ body: report }, ({ account, body }) => {
    reportsOf(account).push(body)
  }),
}
