import {
  anyText,
  count,
  flag,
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

const longestText = 20_000
const mostMentions = 20

export const messageId: Reader<string> = (value, name) => {
  if (/^[A-Za-z\d-]{8,64}$/.test(text(value, name))) return String(value)
  throw new ShapeError(`${name} must have 8 to 64 letters, digits and "-"`)
}

export const place: Reader<number> = (value, name) => {
  if (count(value, name) > 0) return Number(value)
  throw new ShapeError(`${name} must be above 0`)
}

/** A message that another one answers. */
const quote = object({
  seq: place,
  sender: text,
  excerpt: anyText,
  selectedText: optional(text),
  media: optional(
    object({
      kind: oneOf('image', 'video', 'voice', 'audio', 'file'),
      fileId: text,
      name: anyText,
      size: number,
      thumb: optional(text),
      durationMs: optional(number),
      mediaExpiresAt: optional(number),
      mediaExpired: optional(flag),
    }),
  ),
})

/** What a message may say of its file. */
const fileFields = {
  voice: optional(object({ durationMs: number })),
  video: optional(object({ thumb: optional(text), durationMs: number, width: number, height: number })),
  image: optional(object({ width: number, height: number })),
  sticker: optional(object({ id: text })),
  batch: optional(object({ id: text, i: count, n: count })),
}

/** A file among those of a message to an assistant: its id alone where there is no more to say. */
export const fileRef: Reader<{ fileId: string }> = (value, name) =>
  typeof value === 'string'
    ? { fileId: text(value, name) }
    : object({ fileId: text, ...fileFields })(value, name)

const fields = object({
  id: messageId,
  conv: optional(text),
  to: optional(anyText),
  body: optional(anyText),
  type: optional(oneOf('code', 'file', 'location')),
  fileId: optional(text),
  ...fileFields,
  mentions: optional(listOf(text)),
  quote: optional(quote),
})

export type SendArgs = ReturnType<typeof fields>

/** What one sent message carries, over the socket or over HTTP. */
export const sendArgs: Reader<SendArgs> = (value, name) => {
  const args = fields(value, name)
  const { conv, to, type, body = '', fileId, mentions = [] } = args
  const refuse = (what: string) => {
    throw new ShapeError(`${name} ${what}`)
  }
  if ((conv === undefined) === (to === undefined)) refuse('must name either a conversation or a peer')
  if (conv && !/^[gs]:/.test(conv)) refuse('must name the peer of a direct chat, not its conversation')
  if ((type === 'file') !== (fileId !== undefined)) refuse('needs a fileId for a file, and for nothing else')
  if (type === undefined && !body.trim()) refuse('has no text')
  if ([...body].length > longestText) refuse(`has a text of more than ${longestText} characters`)
  if (mentions.length > mostMentions) refuse(`mentions more than ${mostMentions} people`)
  if (type === 'code') text(parsed(body, name).code, `${name}.body.code`)
  if (type === 'location')
    for (const key of ['lat', 'lng']) number(parsed(body, name)[key], `${name}.body.${key}`)
  return args
}

function parsed(body: string, name: string) {
  try {
    return record(JSON.parse(body), `${name}.body`)
  } catch {
    throw new ShapeError(`${name}.body is not a JSON object`)
  }
}
