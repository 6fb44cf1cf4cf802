import type { KeyValueStore } from '#platform/keyValue.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { Store } from '#shared/Store.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'

/** Something that goes along with the text. */
export type DraftAttachment = { kind: 'image'; image: ImagePart }

export interface DraftView {
  text: string
  /** The message that the user replies to. */
  quote?: Quote
  attachments: readonly DraftAttachment[]
  /** The phone refuses to store the text, so it lasts only as long as the page. */
  isUnsafe?: boolean
}

/** What the user is writing. The text is kept on the phone, for the account that wrote it. */
export class ComposerDraft extends Store<DraftView> {
  readonly #key: string
  /** What this window has stored or found: another one may be writing here too. */
  #stored: string | undefined

  constructor(
    private readonly storage: KeyValueStore,
    private readonly draftKey: string,
    private readonly account: string,
  ) {
    const owner = storage.get(ownerKey(draftKey))
    const besides = `${draftKey}.${encodeURIComponent(account)}`
    const key = (owner && owner !== account) || storage.get(besides) ? besides : draftKey
    const stored = storage.get(key)
    super({ text: stored ?? '', attachments: [] })
    this.#key = key
    this.#stored = stored
  }

  write(text: string) {
    this.change({ text, isUnsafe: !this.#store(text) })
  }

  #store(text: string) {
    const { storage, draftKey, account } = this
    const isOwn = this.#key === draftKey
    if (text.trim()) {
      const kept = redactMailCredentials(text)
      if (isOwn && account) storage.set(ownerKey(draftKey), account)
      if (!storage.set(this.#key, kept)) return false
      this.#stored = kept
      return true
    }
    if (storage.get(this.#key) === this.#stored) {
      storage.remove(this.#key)
      if (isOwn) storage.remove(ownerKey(draftKey))
    }
    this.#stored = undefined
    return true
  }

  /** Leaves the text where the same conversation on another computer finds it; false when it can't be stored. */
  copyTo(draftKey: string) {
    const text = redactMailCredentials(this.snapshot().text)
    if (!text.trim()) return true
    return this.storage.set(draftKey, text) && this.storage.set(ownerKey(draftKey), this.account)
  }

  quote(quote?: Quote) {
    this.change({ quote })
  }

  get isEmpty() {
    const { text, attachments } = this.snapshot()
    return !text.trim() && attachments.length === 0
  }

  /** Empties the composer and hands out what was in it. */
  take(): DraftView {
    const draft = this.snapshot()
    this.write('')
    this.change({ quote: undefined, attachments: [] })
    return draft
  }

  /** Puts back what wasn't sent; false when the user has begun something else meanwhile. */
  restore({ text, quote, attachments }: DraftView) {
    if (!this.isEmpty) return false
    this.write(text)
    this.change({ attachments, quote: this.snapshot().quote ?? quote })
    return true
  }
}

const ownerKey = (draftKey: string) => `${draftKey}.account`
