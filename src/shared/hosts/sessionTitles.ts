/*
 * Cleans and measures session titles and carries out a rename. Checking and live counting share
 * `cleanTitle`, so the length shown for a text agrees with the one that is judged. `renameSession`
 * doesn't check the title itself: it decides whether the computer can rename, lets the caller's
 * `send` do the work and sorts the answer into an outcome.
 */
import { isRecord } from '../records.ts'
import { countGraphemes } from '../text/graphemes.ts'
import { hostSupportsSessionRename, supportsSessionRename } from './versions.ts'

/** The longest title in characters as a reader counts them. */
export const sessionTitleMaxGraphemes = 60

/** The limit of the input field, which counts smaller units: an emoji may take 16. */
export const sessionTitleInputMax = 16 * sessionTitleMaxGraphemes

/**
 * Characters that show nothing, listed as inclusive ranges and spread into single characters:
 * 0x200b to 0x200c gives two entries. The joiner 0x200d is left out because it may belong to an
 * emoji; `modifies` deals with it.
 */
const invisible = new Set(
  [
    [0x00ad, 0x00ad],
    [0x034f, 0x034f],
    [0x061c, 0x061c],
    [0x115f, 0x1160],
    [0x17b4, 0x17b5],
    [0x180e, 0x180e],
    [0x200b, 0x200c],
    [0x200e, 0x200f],
    [0x202a, 0x202e],
    [0x2060, 0x206f],
    [0x2800, 0x2800],
    [0x3164, 0x3164],
    [0xfeff, 0xfeff],
    [0xffa0, 0xffa0],
  ].flatMap(([first = 0, last = 0]) =>
    Array.from({ length: last - first + 1 }, (_, at) => String.fromCodePoint(first + at)),
  ),
)

/** Joins or varies the emoji before it; at the start of a title there is none. */
const modifies = (char: string) =>
  /^(?:\u200d|[\ufe00-\ufe0f]|[\u{e0100}-\u{e01ef}]|[\u{e0000}-\u{e007f}])$/u.test(char)

const isInvisible = (char: string) => char.trim() === '' || invisible.has(char)

/**
 * Spreading the string splits it by code point, so no surrogate pair is cut. Only the two ends are
 * trimmed; invisible characters inside the title stay.
 */
function cleanTitle(input: string): string {
  const chars = [...input.replace(/\s+/g, ' ')]
  // The start is stricter than the end: a leading variation selector has nothing to vary and goes,
  // while the one that ends '❤️' must stay.
  const start = chars.findIndex((char) => !isInvisible(char) && !modifies(char))
  const end = chars.findLastIndex((char) => !isInvisible(char))
  return start < 0 ? '' : chars.slice(start, end + 1).join('')
}

type TitleCheck =
  | { ok: true; title: string }
  | { ok: false; reason: 'empty' }
  | { ok: false; reason: 'too-long'; length: number; max: typeof sessionTitleMaxGraphemes }

export function checkSessionTitle(input: unknown): TitleCheck {
  const title = cleanTitle(typeof input === 'string' ? input : '')
  // Catches what trimming lets through. U+FFF9, for instance, is a format character outside the
  // set above, and a title of nothing else still counts as empty.
  if (!/[^\s\p{Default_Ignorable_Code_Point}\p{Cf}\u2800]/u.test(title)) return { ok: false, reason: 'empty' }
  const length = countGraphemes(title)
  return length > sessionTitleMaxGraphemes
    ? { ok: false, reason: 'too-long', length, max: sessionTitleMaxGraphemes }
    : { ok: true, title }
}

export const sessionTitleLength = (text: string) => countGraphemes(cleanTitle(text))

type RenameOutcome =
  | { kind: 'offline' }
  | { kind: 'old-host'; version?: string }
  | { kind: 'invalid-reply' }
  | { kind: 'renamed'; title: string; revision?: number }

interface RenameRequest {
  version?: string
  online?: boolean
  /** Asks the computer what it can do. */
  capabilities?: () => Promise<unknown>
  send(): Promise<unknown>
}

/** Renames a session unless its computer is away or too old; other failures are the caller's. */
export async function renameSession(request: RenameRequest): Promise<RenameOutcome> {
  const version = request.version?.trim()
  // The version is added only when there is one, so the outcome never carries an empty text or an
  // undefined key.
  const oldHost = { kind: 'old-host', ...(version && { version }) } as const
  if (request.online === false) return { kind: 'offline' }
  // The computer is asked for its abilities only if its version doesn't settle the matter, which
  // saves a round trip.
  if (!hostSupportsSessionRename(version) && !supportsSessionRename(await request.capabilities?.()))
    return oldHost
  let reply: unknown
  try {
    reply = await request.send()
  } catch (error) {
    // The version or the announced ability may promise more than the computer knows, so its
    // refusal of the method counts as too old as well.
    if (isUnknownMethod(error)) return oldHost
    throw error
  }
  const { title, revision } = isRecord(reply) ? reply : {}
  // The trim is for the test alone; the title is returned exactly as the computer sent it.
  if (typeof title !== 'string' || !title.trim()) return { kind: 'invalid-reply' }
  return { kind: 'renamed', title, ...(typeof revision === 'number' && { revision }) }
}

function isUnknownMethod(error: unknown) {
  // Handles both an error object and a bare string. The `\b` in the pattern keeps 'Unknown
  // methods' from matching.
  const message = isRecord(error) ? error.message : error
  return typeof message === 'string' && /^\s*(?:Error:\s+)?Unknown method\b/.test(message)
}
