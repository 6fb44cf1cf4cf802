import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { wireHash } from '#shared/sync/wireHash.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { type TopChatMessage, type TopChatSession, textOfTopChat } from './records.ts'
import { sentLettersKey } from './storedKeys.ts'

/** What tells one message from another before the relay has given it an id. */
export interface LetterContent {
  text: string
  /** How many pictures go along. */
  images: number
}

/** By what the composer tells a message from the rest that stands there. */
export interface LetterMarks {
  text: string
  /** Of each picture, its `pictureMark`. */
  pictures: readonly string[]
}

export const pictureMark = ({ dataBase64 }: ImagePart) => wireHash(dataBase64)

/** A message that has left, and nobody knows yet whether it arrived. */
interface SentLetter extends LetterContent, LetterMarks {
  id: string
  chat?: string
  /** How often the chat had the same before; absent as long as the message is still here for sure. */
  before?: number
  /** The user has it in the composer again. */
  isBack?: boolean
}

const imagesOf = ({ content }: TopChatMessage) => content.filter(({ type }) => type === 'image').length

/** Passwords aren't stored, so a letter may have lost them. */
export const isSameLetter = (one: LetterContent, other: LetterContent) =>
  one.images === other.images &&
  redactMailCredentials(one.text.trim()) === redactMailCredentials(other.text.trim())

/** How often the same stands in a chat, replied to or waiting. */
export function copiesIn(
  { messages, queued }: Pick<TopChatSession, 'messages' | 'queued'>,
  letter: LetterContent,
) {
  const sent = messages
    .filter(({ role }) => role === 'user')
    .map((message) => ({ text: textOfTopChat(message), images: imagesOf(message) }))
  const waiting = queued.map(({ imageCount, text }) => ({ text, images: imageCount }))
  return [...sent, ...waiting].filter((there) => isSameLetter(there, letter)).length
}

/** The letters without an answer. They are stored, so that they are still known when the app is started anew. */
export class SentLetters {
  #letters: readonly SentLetter[]
  readonly #key: string

  constructor(
    account: string,
    private readonly storage: KeyValueStore,
  ) {
    this.#key = sentLettersKey(account)
    this.#letters = readRows(parseJson(storage.get(this.#key) ?? ''), readLetter)
  }

  in = (chat: string | undefined) => this.#letters.filter((letter) => letter.chat === chat)

  put(letter: SentLetter) {
    const kept = { ...letter, text: redactMailCredentials(letter.text) }
    this.#store([...this.#letters.filter(({ id }) => id !== letter.id), kept])
  }

  remove(...ids: string[]) {
    this.#store(this.#letters.filter(({ id }) => !ids.includes(id)))
  }

  #store(letters: readonly SentLetter[]) {
    this.#letters = letters
    if (letters.length > 0) this.storage.set(this.#key, JSON.stringify(letters))
    else this.storage.remove(this.#key)
  }
}

function readLetter(row: unknown): SentLetter | undefined {
  if (!isRecord(row)) return undefined
  const { id, chat, text, images, before, isBack } = row
  if (typeof id !== 'string' || typeof text !== 'string' || typeof images !== 'number') return undefined
  return {
    id,
    text,
    images,
    pictures: readRows(row.pictures, filledText),
    ...(typeof chat === 'string' && { chat }),
    ...(finiteNumber(before) !== undefined && { before: Number(before) }),
    ...(isBack === true && { isBack }),
  }
}
