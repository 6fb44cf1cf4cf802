import type { KeyValueStore } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { isRecord } from '#shared/records.ts'
import { ComposerDraft, type DraftView } from '../chat/sending/ComposerDraft.ts'
import type { ImageDraftStore } from '../chat/sending/enclosures/ImageDraftStore.ts'
import { ImageDrafts } from '../chat/sending/enclosures/ImageDrafts.ts'
import type { HostedChatView, TextEdit } from './HostedChatView.ts'
import { type LetterMarks, pictureMark } from './SentLetters.ts'
import { topChatDraftKey, topChatEditsKey } from './storedKeys.ts'

type Content = Pick<DraftView, 'attachments' | 'text'>

export type EditKind = 'messageEdits' | 'queuedEdits'

/** What is being written in each chat. It stays on the phone until it is sent. */
export class TopChatDrafts {
  readonly #open = new Map<string, ComposerDraft>()
  readonly #edits: KeptDrafts<TextEdit>

  constructor(
    private readonly account: string,
    private readonly storage: KeyValueStore,
    private readonly images: Pick<ImageDraftStore, 'load' | 'save'>,
  ) {
    this.#edits = new KeptDrafts({
      storage,
      key: topChatEditsKey(account),
      read: readEdit,
      clean: ({ id, draft }) => ({ id, draft: redactMailCredentials(draft) }),
    })
  }

  /** Messages of a chat that are being written anew. */
  editsIn = (chat = ''): Pick<HostedChatView, EditKind> => ({
    messageEdits: this.#editsOf('messageEdits', chat),
    queuedEdits: this.#editsOf('queuedEdits', chat),
  })

  #editsOf(kind: EditKind, chat: string) {
    const drafts = [...this.#edits.all()]
    return drafts.flatMap(([key, edit]) => (key === keyOf(kind, chat, edit.id) ? edit : []))
  }

  keepEdit = (chat: string, kind: EditKind, edit: TextEdit) =>
    this.#edits.keep(keyOf(kind, chat, edit.id), edit)

  dropEdit = (chat: string, kind: EditKind, id: string) => this.#edits.drop(keyOf(kind, chat, id))

  dropEdits(chat: string) {
    const { messageEdits, queuedEdits } = this.editsIn(chat)
    for (const { id } of messageEdits) this.dropEdit(chat, 'messageEdits', id)
    for (const { id } of queuedEdits) this.dropEdit(chat, 'queuedEdits', id)
  }

  /** Without an id the one of a new chat. */
  of(chat = ''): ComposerDraft {
    const known = this.#open.get(chat)
    if (known) return known
    const key = topChatDraftKey(this.account) + chat
    const images = new ImageDrafts(this.images, `${this.account}|${key}`, `${key}.images`)
    const draft = new ComposerDraft(this.storage, key, this.account, images)
    this.#open.set(chat, draft)
    void draft.loadImages()
    return draft
  }

  /** Puts something before what stands there already, but not into a message that is about to leave. */
  add(chat: string | undefined, { attachments, text }: Content) {
    const draft = this.of(chat)
    const { leaving, typed } = partsOf(draft)
    const texts = typed === text ? [text] : [text, typed]
    draft.write([leaving, ...texts].filter((line) => line.trim()).join('\n'))
    for (const { image } of attachments) draft.attach(image)
  }

  /** The chat in sight becomes another one under the user's hands. */
  carry(from: string | undefined, to: string | undefined) {
    const draft = this.of(from)
    if (draft.isEmpty) return
    const taken = draft.take()
    this.add(to, taken)
    draft.letGo(taken)
  }

  /** The composer holds what didn't arrive, and nothing that did, whatever else the user has written there. */
  async settle(chat: string, letter: LetterMarks, hasArrived: boolean) {
    // The pictures of a first message were stored before its chat had an id.
    if (letter.pictures.length > 0 && (await this.#find(undefined, letter))) this.carry(undefined, chat)
    const found = await this.#find(chat, letter)
    if (found && hasArrived) {
      if (letter.text) takeOut(this.of(chat), letter.text)
      this.of(chat).detach(found)
    }
    if (!found && !hasArrived) this.add(chat, { text: letter.text, attachments: [] })
  }

  /** The pictures of a message that stands in a composer; nothing if it doesn't. */
  async #find(chat: string | undefined, { pictures, text }: LetterMarks) {
    const draft = this.of(chat)
    await draft.loadImages()
    const { attachments, departure, text: typed } = draft.snapshot()
    const images = attachments
      .map(({ image }) => image)
      .filter((image) => pictures.includes(pictureMark(image)))
    const texts = [typed, departure?.written.text ?? '']
    const isThere = text ? texts.some((typed) => withoutLines(typed, text) !== undefined) : images.length > 0
    return isThere ? images : undefined
  }

  forget(chat: string) {
    this.dropEdits(chat)
    this.#empty(this.of(chat))
    this.#open.delete(chat)
  }

  #empty(draft: ComposerDraft) {
    draft.write('')
    draft.detach(draft.snapshot().attachments.map(({ image }) => image))
  }
}

const keyOf = (kind: EditKind, chat: string, message: string) => `${kind} ${chat} ${message}`

function readEdit(value: unknown): TextEdit | undefined {
  if (!isRecord(value)) return undefined
  const { id, draft } = value
  return typeof id === 'string' && typeof draft === 'string' ? { id, draft } : undefined
}

/** The words of a message that is about to leave, and those typed since. */
function partsOf(draft: ComposerDraft) {
  const { departure, text } = draft.snapshot()
  const leaving = departure?.written.text ?? ''
  return text.startsWith(leaving)
    ? { leaving, typed: text.slice(leaving.length) }
    : { leaving: '', typed: text }
}

/** Takes lines out of a composer, and out of the message that is about to leave it. */
function takeOut(draft: ComposerDraft, lines: string) {
  const without = (text: string) => withoutLines(text, lines) ?? text
  const { departure } = draft.snapshot()
  const { leaving, typed } = partsOf(draft)
  draft.write(leaving ? without(leaving) + typed : without(typed))
  if (!departure) return
  const { written } = departure
  draft.depart({ ...departure, written: { ...written, text: without(written.text) } })
}

/** A text without some lines of it, which may have lost their passwords; nothing when they aren't there. */
function withoutLines(text: string, part: string) {
  const lines = text.split('\n')
  const clean = redactMailCredentials(text).split('\n')
  const gone = part.split('\n').map((line) => line.trim())
  const isAt = (line: string, at: number) => [lines[at], clean[at]].some((there) => there?.trim() === line)
  const at = lines.findIndex((_, i) => gone.every((line, n) => isAt(line, i + n)))
  if (at < 0) return undefined
  return [...lines.slice(0, at), ...lines.slice(at + gone.length)].join('\n')
}
