import type { KeyValueStore } from '#platform/keyValue.ts'
import { ComposerDraft, type DraftView } from '../chat/sending/ComposerDraft.ts'
import type { ImageDraftStore } from '../chat/sending/enclosures/ImageDraftStore.ts'
import { ImageDrafts } from '../chat/sending/enclosures/ImageDrafts.ts'
import type { LetterContent } from './SentLetters.ts'
import { topChatDraftKey } from './storedKeys.ts'

type Content = Pick<DraftView, 'attachments' | 'text'>

/** What is being written in each chat. It stays on the phone until it is sent. */
export class TopChatDrafts {
  readonly #open = new Map<string, ComposerDraft>()

  constructor(
    private readonly account: string,
    private readonly storage: KeyValueStore,
    private readonly images: Pick<ImageDraftStore, 'load' | 'save'>,
  ) {}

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

  /** Puts something before what stands there already. */
  add(chat: string | undefined, { attachments, text }: Content) {
    const draft = this.of(chat)
    const typed = draft.snapshot().text
    const texts = typed === text ? [text] : [text, typed]
    draft.write(texts.filter((line) => line.trim()).join('\n'))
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

  /** The composer holds what didn't arrive, and nothing that did. */
  async settle(chat: string, letter: LetterContent, hasArrived: boolean) {
    // The pictures of a first message were stored before its chat had an id.
    if (letter.images > 0 && (await this.#holds(undefined, letter))) this.carry(undefined, chat)
    const isThere = await this.#holds(chat, letter)
    if (isThere && hasArrived) this.#empty(this.of(chat))
    if (!isThere && !hasArrived) this.add(chat, { text: letter.text, attachments: [] })
  }

  async #holds(chat: string | undefined, { images, text }: LetterContent) {
    const draft = this.of(chat)
    await draft.loadImages()
    const { attachments, text: typed } = draft.snapshot()
    return typed.trim() === text && attachments.length === images
  }

  forget(chat: string) {
    this.#empty(this.of(chat))
    this.#open.delete(chat)
  }

  #empty(draft: ComposerDraft) {
    draft.write('')
    draft.detach(draft.snapshot().attachments.map(({ image }) => image))
  }
}
