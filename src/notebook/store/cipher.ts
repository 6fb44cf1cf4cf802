import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'
import type { NotebookCipher, NoteDocument } from '../notes/note.ts'

const iterations = 600_000
const encoder = new TextEncoder()

export const randomBytes = (length: number) => crypto.getRandomValues(new Uint8Array(length))

/** Takes up to a second on a phone. */
async function deriveNoteKey(password: string, salt: Uint8Array<ArrayBuffer>) {
  const secret = await crypto.subtle.importKey('raw', encoder.encode(password), 'PBKDF2', false, [
    'deriveKey',
  ])
  return crypto.subtle.deriveKey(
    { name: 'PBKDF2', hash: 'SHA-256', salt, iterations },
    secret,
    { name: 'AES-GCM', length: 256 },
    false,
    ['encrypt', 'decrypt'],
  )
}

interface FreshKey {
  salt: Uint8Array<ArrayBuffer>
  key: CryptoKey
}

async function freshKey(password: string): Promise<FreshKey> {
  const salt = randomBytes(16)
  return { salt, key: await deriveNoteKey(password, salt) }
}

async function encrypt({ salt, key }: FreshKey, text: string, boundTo: string): Promise<NotebookCipher> {
  const iv = randomBytes(12)
  const algorithm = { name: 'AES-GCM', iv, additionalData: encoder.encode(boundTo) }
  const data = await crypto.subtle.encrypt(algorithm, key, encoder.encode(text))
  return {
    salt: bytesToBase64(salt),
    iv: bytesToBase64(iv),
    data: bytesToBase64(new Uint8Array(data)),
  }
}

export const encryptNoteText = async (text: string, password: string, boundTo: string) =>
  encrypt(await freshKey(password), text, boundTo)

/** Fails when the password is wrong, or when anything was changed. */
export async function decryptNoteText({ salt, iv, data }: NotebookCipher, password: string, boundTo: string) {
  const key = await deriveNoteKey(password, base64ToBytes(salt))
  const algorithm = {
    name: 'AES-GCM',
    iv: base64ToBytes(iv),
    additionalData: encoder.encode(boundTo),
  }
  return new TextDecoder().decode(await crypto.subtle.decrypt(algorithm, key, base64ToBytes(data)))
}

/** Of a locked note the relay gets the earlier pages too, and takes no more than so much. */
const longestSealedHistory = 200_000

function withShortHistory({ page, history }: NoteDocument): NoteDocument {
  let left = longestSealedHistory
  const end = history.findIndex(({ page }) => {
    left -= page.markdown.length
    return left < 0
  })
  return { page, history: end < 0 ? history : history.slice(0, end) }
}

/** Locks one note again and again under a new key each time. The next one is made ahead, for whoever leaves in a hurry. */
export class NoteSeal {
  #next: Promise<FreshKey>

  constructor(private readonly password: string) {
    this.#next = this.#prepared()
  }

  /** Bound to what `boundId` says of the note. */
  async seal(document: NoteDocument, boundTo: string): Promise<NotebookCipher> {
    const key = this.#next
    this.#next = key.then(() => this.#prepared())
    this.#next.catch(() => {})
    return encrypt(await key, JSON.stringify(withShortHistory(document)), boundTo)
  }

  #prepared() {
    const key = freshKey(this.password)
    key.catch(() => {})
    return key
  }
}

export async function openSealed(
  cipher: NotebookCipher,
  password: string,
  boundTo: string,
): Promise<NoteDocument> {
  const document = parseJson(await decryptNoteText(cipher, password, boundTo))
  if (!isRecord(document) || !isRecord(document.page)) throw new Error('笔记内容已损坏')
  return document as unknown as NoteDocument
}
