/*
 * Carries a workbench result through a chat message as a link whose data is JSON in Base64.
 * `toResultShare` builds a share and shortens its text for the link, `resultShareMarkdown` writes
 * it and `parseResultShareLink` reads it back. Writing and reading both pass through
 * `validateResultShare`, so the same patterns and limits hold on either side. A broken link gives
 * undefined, while writing an invalid or overlong share throws.
 */
import { definedFields } from '../definedFields.ts'
import { isRecord } from '../records.ts'
import { base64ToBytes, bytesToBase64 } from '../text/base64.ts'
import { cleanBlock, cleanLine } from '../text/clean.ts'
import { clipCodePoints, countCodePoints, firstCodePoints } from '../text/codePoints.ts'
import { hasControlCharacter } from '../text/controlCharacters.ts'
import { singleUrlOf } from '../text/links.ts'
import { withoutEnding } from '../text/withoutEnding.ts'

const kinds = ['text', 'link', 'image', 'video', 'file'] as const
const creatorKinds = ['ai', 'human', 'bot'] as const

/** A result of a group's workbench as it travels inside a chat message. */
export interface ResultShare {
  resultId: string
  /** The group that it comes from. */
  conv: string
  kind: (typeof kinds)[number]
  title: string
  text?: string
  url?: string
  revision?: number
  createdName?: string
  creatorKind?: (typeof creatorKinds)[number]
  createdAt?: number
  groupName?: string
  attachment?: ResultShareAttachment
}

interface ResultShareAttachment {
  fileId?: string
  /**
   * An attachment without a usable name is dropped as a whole.
   */
  name: string
  size?: number
  thumb?: string
  durationMs?: number
}

/** Code points of the texts, characters of the link. */
export const resultShareLimits = Object.freeze({
  title: 120,
  text: 6000,
  groupName: 80,
  createdName: 60,
  fileName: 180,
  uriChars: 16_000,
})

export const resultShareLinkStart = 'pemberlo://result/'

/**
 * The `value?: undefined` of a refusal lets `parseResultShareLink` take `.value` without asking
 * for `ok`.
 */
type ResultShareValidation =
  { ok: true; value: ResultShare } | { ok: false; error: string; value?: undefined }

const refuse = (error: string): ResultShareValidation => ({ ok: false, error })

/**
 * A wrong ID, group, kind or title refuses the share; any other wrong field just falls away. The
 * value is built field by field, which drops unknown fields and gives the JSON one order whatever
 * the input's.
 */
export function validateResultShare(value: unknown): ResultShareValidation {
  if (!isRecord(value)) return refuse('Invalid result share payload.')
  const { resultId, conv } = value
  if (typeof resultId !== 'string' || !/^[A-Za-z0-9._:-]{1,120}$/.test(resultId)) {
    return refuse('Invalid result ID.')
  }
  // `\S` alone would let control characters such as NUL through.
  if (typeof conv !== 'string' || !/^g:\S{1,200}$/.test(conv) || hasControlCharacter(conv)) {
    return refuse('Invalid source group.')
  }
  const kind = kinds.find((known) => known === value.kind)
  if (!kind) return refuse('Invalid result kind.')
  const title = cleanLine(value.title, resultShareLimits.title)
  if (!title) return refuse('Missing result title.')
  const { revision, createdAt } = value
  return {
    ok: true,
    value: definedFields({
      resultId,
      conv,
      kind,
      title,
      text: cleanBlock(value.text, resultShareLimits.text),
      url: typeof value.url === 'string' ? singleUrlOf(value.url) : undefined,
      revision: Number.isSafeInteger(revision) && Number(revision) >= 1 ? Number(revision) : undefined,
      createdName: cleanLine(value.createdName, resultShareLimits.createdName),
      creatorKind: creatorKinds.find((known) => known === value.creatorKind),
      createdAt: isFiniteNumber(createdAt) && createdAt > 0 ? Math.floor(createdAt) : undefined,
      groupName: cleanLine(value.groupName, resultShareLimits.groupName),
      attachment: validateShareAttachment(value.attachment),
    }),
  }
}

function validateShareAttachment(value: unknown): ResultShareAttachment | undefined {
  if (!isRecord(value)) return
  const { fileId, size, thumb, durationMs } = value
  const name = cleanLine(value.name, resultShareLimits.fileName)
  if (!name) return
  return definedFields({
    fileId: isFileId(fileId) ? fileId : undefined,
    name,
    size: isFiniteNumber(size) && size >= 0 ? Math.floor(size) : undefined,
    thumb: isFileId(thumb) ? thumb : undefined,
    durationMs: isFiniteNumber(durationMs) && durationMs > 0 ? Math.floor(durationMs) : undefined,
  })
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)

const isFileId = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9._:-]{1,160}$/.test(value)

/** The link with the title as its text. */
export function resultShareMarkdown(share: ResultShare): string {
  const validation = validateResultShare(share)
  if (!validation.ok) throw new Error(validation.error)
  const link = linkOfAnyLength(validation.value)
  if (link.length > resultShareLimits.uriChars) throw new Error('Result share URI exceeds size limit.')
  // Without the backslashes a title such as `a](b` would end the label early.
  return `[${validation.value.title.replace(/[\\[\]()]/g, '\\$&')}](${link})`
}

/**
 * The length is left to the callers: one throws, the other cuts and measures again. The ID goes
 * into the path only, not into the data.
 */
function linkOfAnyLength({ resultId, ...data }: ResultShare): string {
  const base64 = bytesToBase64(new TextEncoder().encode(JSON.stringify(data)))
  const encoded = withoutEnding(base64.replaceAll('+', '-').replaceAll('/', '_'), '=')
  return `${resultShareLinkStart}${encodeURIComponent(resultId)}?v=1&data=${encoded}`
}

/**
 * Takes version 1 and no further parameters. `%` is allowed in the ID because `r:1` travels as
 * `r%3A1`; the data has the URL form of Base64, without `=`.
 */
const linkPattern = /^pemberlo:\/\/result\/([A-Za-z0-9._:%-]{1,240})\?v=1&data=([A-Za-z0-9_-]+)$/

export function parseResultShareLink(text: unknown): ResultShare | undefined {
  if (typeof text !== 'string' || text.length > resultShareLimits.uriChars) return
  const [, id, data] = linkPattern.exec(text) ?? []
  if (!id || !data) return
  // Broken escapes, UTF-8 and JSON throw in here, and the empty `catch` turns that into undefined.
  try {
    const bytes = base64ToBytes(data.replaceAll('-', '+').replaceAll('_', '/'))
    const record: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
    if (!isRecord(record)) return
    // Set last, the ID of the path overrides one in the data, and it is checked in its decoded
    // form.
    return validateResultShare({ ...record, resultId: decodeURIComponent(id) }).value
  } catch {}
}

/** What a share is made of. */
interface SharedResult {
  id: string
  conv: string
  kind: ResultShare['kind']
  title?: string
  text?: string
  url?: string
  revision?: number
  /**
   * The prefix `agent:` marks a result as made by AI, unless the options name another kind.
   */
  createdBy?: string
  createdName?: string
  createdAt?: number
  attachment?: { fileId?: string; name?: string; size?: number; thumb?: string; durationMs?: number }
}

interface ShareOptions {
  groupName?: string
  createdName?: string
  creatorKind?: ResultShare['creatorKind']
}

/**
 * Where cutting for the link ends, in code points; the ellipsis comes on top.
 */
const leastText = 80

/** A sum that is cut must not read as a smaller one. */
const clipped = (text: string | undefined, max: number) =>
  text && firstCodePoints(text, max) !== text ? clipCodePoints(text, max - 1) : text

/** The share of a result, its text cut as far as the link needs it. */
export function toResultShare(result: SharedResult, options: ShareOptions = {}): ResultShare {
  const { id, conv, kind, url, createdBy, createdName, attachment } = result
  // `||` passes over empty strings too, where `??` would keep an empty title.
  const source = result.title || attachment?.name || url || result.text
  // A name that only repeats `createdBy` is left out.
  const itsName = createdName !== createdBy ? createdName : undefined
  // Title and text are cleaned without a limit, so that `clipped` can see that something is lost
  // and mark it with an ellipsis. A limit given to the cleaning would cut without a sign.
  const share: ResultShare = definedFields({
    resultId: id,
    conv,
    kind,
    title: clipped(cleanLine(source, Infinity), resultShareLimits.title) ?? '工作台成果',
    text: clipped(cleanBlock(result.text, Infinity), resultShareLimits.text),
    url: url ? singleUrlOf(url) : undefined,
    revision: result.revision || undefined,
    createdName: cleanLine(options.createdName ?? itsName, resultShareLimits.createdName),
    creatorKind: options.creatorKind ?? (createdBy?.startsWith('agent:') ? 'ai' : undefined),
    createdAt: result.createdAt || undefined,
    groupName: cleanLine(options.groupName, resultShareLimits.groupName),
    attachment: validateShareAttachment(attachment),
  })
  while (
    share.text &&
    share.text.length > leastText &&
    linkOfAnyLength(share).length > resultShareLimits.uriChars
  ) {
    // Each round keeps 65 percent: of 6000 code points 3900 stay, and with the ellipsis 3901; the
    // next round keeps 2535 of those.
    const length = Math.max(leastText, Math.floor(0.65 * countCodePoints(share.text)))
    share.text = `${firstCodePoints(share.text, length).trimEnd()}…`
    // With its ellipsis the text can still be longer than `leastText`, so without this the loop
    // would never end when the other fields alone overfill the link.
    if (length === leastText) break
  }
  // After a stop at the floor the link may still be too long; `resultShareMarkdown` then throws.
  return share
}
