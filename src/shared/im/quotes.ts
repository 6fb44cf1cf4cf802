/*
 * Describes what a message keeps of the earlier one that it answers, and rebuilds such a quote
 * from stored data of unknown shape. readQuote checks the place, the sender and the excerpt itself
 * and hands the file to readMedia. Both copy field by field, so keys they don't know are lost on
 * the way.
 */
import { definedFields } from '../definedFields.ts'
import { filledText, isNumberBetween, isRecord } from '../records.ts'
import { countCodePoints } from '../text/codePoints.ts'
import { withoutDirectionMarks } from '../text/directionMarks.ts'
import { isBlank } from '../text/whitespace.ts'

const mediaKinds = ['image', 'video', 'voice', 'audio', 'file'] as const
const longestName = 1024
const longestText = 4096
const longestSelection = 120

export interface ImQuoteMedia {
  kind: (typeof mediaKinds)[number]
  fileId: string
  name: string
  size: number
  thumb?: string
  durationMs?: number
  mediaExpiresAt?: number
  mediaExpired?: boolean
}

/** The earlier message that a message answers. */
export interface ImQuote {
  seq: number
  sender: string
  excerpt: string
  /** The excerpt once more, where only a part of the message was quoted. */
  selectedText?: string
  media?: ImQuoteMedia
}

/**
 * Places start at 1. Zero, fractions and numbers beyond the safe integers are refused, so two
 * places can be compared exactly.
 */
export const isSeq = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) > 0

/**
 * A text that is too long is refused, not shortened. The length counts UTF-16 units here, while a
 * selection is measured in code points.
 */
const textUpTo = (value: unknown, max: number) =>
  typeof value === 'string' && value.length <= max ? value : undefined

const amount = (value: unknown) => (isNumberBetween(value, 0, Number.MAX_VALUE) ? value : undefined)

function readMedia(value: unknown): ImQuoteMedia | undefined {
  if (!isRecord(value)) return undefined
  const kind = mediaKinds.find((name) => name === value.kind)
  const fileId = filledText(textUpTo(value.fileId, longestName))
  const name = textUpTo(value.name, longestText)
  const size = amount(value.size)
  // An empty name passes, an empty id doesn't: without the id the file couldn't be found.
  if (!kind || !fileId || name === undefined || size === undefined) return undefined
  return definedFields({
    kind,
    fileId,
    name: withoutDirectionMarks(name),
    size,
    thumb: filledText(textUpTo(value.thumb, longestName)),
    durationMs: amount(value.durationMs),
    mediaExpiresAt: amount(value.mediaExpiresAt),
    mediaExpired: typeof value.mediaExpired === 'boolean' ? value.mediaExpired : undefined,
  })
}

const isSelection = (text: string) => !isBlank(text) && countCodePoints(text) <= longestSelection

/** A quote as drafts and the queue have kept it. What is wrong with its selection or its file costs only these. */
export function readQuote(value: unknown): ImQuote | undefined {
  if (!isRecord(value) || !isSeq(value.seq)) return undefined
  const sender = textUpTo(value.sender, longestName)
  const excerpt = textUpTo(value.excerpt, longestText)
  if (sender === undefined || excerpt === undefined) return undefined
  // A selection has to repeat the excerpt exactly. With the excerpt "tea" and the selection "te"
  // the quote is read as one without a selection.
  const isPart = value.selectedText === excerpt && isSelection(excerpt)
  return definedFields({
    seq: value.seq,
    sender,
    excerpt,
    selectedText: isPart ? excerpt : undefined,
    media: readMedia(value.media),
  })
}
