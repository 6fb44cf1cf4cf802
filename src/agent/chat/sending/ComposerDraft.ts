import type { Uploads } from '#agent/render/contexts.ts'
import type { Attachment } from '#media/picker/handles/attachments.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { Store } from '#shared/Store.ts'
import { type MapLocation, validateLocation } from '#shared/text/locationBlocks.ts'
import { formatQuotedText, parseQuotedText, type Quote } from '#shared/transcript/quotes.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { type DraftFiles, isUploading, type PendingFileEntry } from './enclosures/DraftFiles.ts'
import { markOf } from './enclosures/ImageDraftStore.ts'
import { ImageDrafts } from './enclosures/ImageDrafts.ts'

/** A picture that goes along with the text. */
export type DraftAttachment = { kind: 'image'; image: ImagePart }

export interface DraftView {
  text: string
  /** The message that the user replies to. */
  quote?: Quote
  attachments: readonly DraftAttachment[]
  files?: readonly PendingFileEntry[]
  place?: MapLocation
  /** Messages that have left the composer wait for their files. */
  sendWhenUploaded?: boolean
  /** It was sent, and leaves once its pictures are small enough. */
  departure?: Departure
  /** The phone refuses to store the text, so it lasts only as long as the page. */
  isUnsafe?: boolean
  /** The phone refuses to store the pictures, so they last only as long as the page. */
  areImagesUnsafe?: boolean
}

/** What the user had written when they sent it. */
export type DraftWords = Pick<DraftView, 'text' | 'quote' | 'place'>

interface Departure {
  written: DraftWords
  /** What the assistant asked at that time. */
  question?: string
}

export const isEmptyDraft = ({ text, attachments, files = [], place }: DraftView) =>
  !text.trim() && attachments.length === 0 && files.length === 0 && !place

/** For a composer whose pictures go with the page. */
const forgetful = { load: async () => ({ images: [], isLegacy: false }), save: async () => {} }

/** Composers with a message that isn't safe yet, or a picture that isn't ready. */
const unsettled = new WeakMap<KeyValueStore, Map<string, ComposerDraft>>()
const nameOf = (draftKey: string, account: string) => `${account}|${draftKey}`

/** A conversation that is opened anew meanwhile goes on with the same composer. */
export const unsettledComposer = (storage: KeyValueStore, draftKey: string, account: string) =>
  unsettled.get(storage)?.get(nameOf(draftKey, account))

/** What the user is writing. It is kept on the phone, for the account that wrote it. */
export class ComposerDraft extends Store<DraftView> {
  readonly #key: string
  /** What this window has stored or found: another one may be writing here too. */
  #stored: string | undefined
  /** Pictures that are being made small enough; each tells whether all is well. */
  readonly #preparing = new Set<Promise<boolean>>()
  /** Messages that were taken out and aren't safe yet. */
  readonly #leaving = new Set<DraftView>()

  constructor(
    private readonly storage: KeyValueStore,
    private readonly draftKey: string,
    private readonly account: string,
    private readonly images = new ImageDrafts(forgetful, '', ''),
    private readonly files?: DraftFiles,
    /** Tells other windows which pictures and files have left the composer. */
    private readonly tellTaken: (marks: readonly string[]) => void = () => {},
  ) {
    const owner = storage.get(ownerKey(draftKey))
    const besides = `${draftKey}.${encodeURIComponent(account)}`
    const key = (owner && owner !== account) || storage.get(besides) ? besides : draftKey
    const stored = storage.get(key)
    const place = readPlace(storage.get(placeKey(draftKey, account)))
    const quote = readQuote(storage.get(quoteKey(draftKey, account)))
    super({ text: stored ?? '', attachments: [], ...(place && { place }), ...(quote && { quote }) })
    this.#key = key
    this.#stored = stored
    const showImages = () => {
      const { images: all, warning } = images.snapshot()
      const attachments = all.map((image) => ({ kind: 'image', image }) as const)
      this.change({ attachments, areImagesUnsafe: warning })
    }
    images.subscribe(showImages)
    showImages()
    files?.subscribe(() => {
      const { files: all, sent } = files.snapshot()
      this.change({ files: all, sendWhenUploaded: sent.some(isUploading) })
    })
  }

  /**
   * Goes on with the files that were there when the conversation was last open; the answer ends that. A message that is
   * sent before the phone has read them waits.
   */
  start() {
    if (!this.files) return () => {}
    const stop = this.files.start()
    this.expectPictures(this.files.areRead())
    return stop
  }

  /** Another window has changed what lies on the phone under a key: both show every letter. */
  follow(key: string | undefined) {
    const { storage, draftKey, account } = this
    if (key === this.#key) {
      this.#stored = storage.get(key)
      this.change({ text: this.#stored ?? '', isUnsafe: false })
    } else if (key === quoteKey(draftKey, account)) this.change({ quote: readQuote(storage.get(key)) })
    else if (key === placeKey(draftKey, account)) this.change({ place: readPlace(storage.get(key)) })
  }

  /** Another window has sent or removed these pictures and files. */
  othersTook(marks: readonly string[]) {
    this.images.othersTook(marks)
    this.files?.othersTook(marks)
  }

  /** Goes on with the pictures that were there when the conversation was last open. */
  loadImages() {
    const loading = this.images.load()
    this.expectPictures(loading.then(() => true))
    return loading
  }

  /** The marks of its pictures, with those on their way. */
  get pictureMarks() {
    return this.images.marks
  }

  attach = (image: ImagePart) => void this.images.update((all) => [...all, image])

  /** Pictures are on their way into the composer: the message waits for them. */
  expectPictures(arrival: Promise<boolean>) {
    const settled = arrival.catch(() => false)
    this.#hold(() => this.#preparing.add(settled))
    void settled.then(() => this.#hold(() => this.#preparing.delete(settled)))
  }

  get isPreparing() {
    return this.#preparing.size > 0
  }

  /** Settles once they are there; false when one can't be sent. */
  picturesArrive = async () => (await Promise.all(this.#preparing)).every(Boolean)

  /** The message leaves with them, or without an argument stays. */
  depart = (departure?: Departure) => this.#hold(() => this.change({ departure }))

  detach(images: readonly ImagePart[]) {
    this.tellTaken(images.map(markOf))
    if (images.length) void this.images.update((all) => all.filter((image) => !images.includes(image)))
  }

  /** Their upload begins at once. */
  addFiles = (files: readonly Attachment[]) => this.files?.attachFilesForHost(files)

  removeFiles(ids: readonly string[]) {
    this.tellTaken(ids)
    this.files?.remove(ids)
  }

  /** What messages that have left the composer still wait for. */
  get uploads(): Uploads | undefined {
    return this.files && { subscribe: this.files.subscribe, find: this.files.findSent }
  }

  /** How a message that has left the composer names a file of it, once that is uploaded. */
  fileArrives(id: string) {
    return this.files?.arrive(id) ?? Promise.reject(new Error('no files'))
  }

  /** The messages that held those files name them by themselves now, or are gone. */
  letGoOfFiles = (ids: readonly string[]) => this.files?.letGo(ids)

  /** Points to a place; without one to none. */
  point(place?: MapLocation) {
    const key = placeKey(this.draftKey, this.account)
    this.change({ place })
    if (place) this.storage.set(key, JSON.stringify(place))
    else this.storage.remove(key)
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

  /** Refers to an earlier message; without one to none. */
  quote(quote?: Quote) {
    const key = quoteKey(this.draftKey, this.account)
    this.change({ quote })
    if (quote) this.storage.set(key, redactMailCredentials(formatQuotedText(quote, '')))
    else this.storage.remove(key)
  }

  get isEmpty() {
    return isEmptyDraft(this.snapshot())
  }

  /**
   * Takes the message out of the composer: the words of the tap, with the pictures and files that are there by now. What
   * was written since stays. The message is stored here until `letGo` or `restore` tells what became of it.
   */
  take({ text, quote, place }: DraftWords = this.snapshot()): DraftView {
    const draft = this.snapshot()
    const files = this.files?.take()
    const taken = { ...draft, text, quote, place, files }
    this.#hold(() => this.#leaving.add(taken))
    this.write(draft.text.startsWith(text) ? draft.text.slice(text.length) : draft.text)
    if (draft.quote === quote) this.quote()
    if (draft.place === place) this.point()
    const images = draft.attachments.map(({ image }) => image)
    this.images.take(images)
    this.tellTaken([...images.map(markOf), ...(files ?? []).map(({ id }) => id)])
    if (draft.attachments.length) this.#store(draft.text)
    return taken
  }

  #hold(change: () => void) {
    change()
    const composers = unsettled.get(this.storage) ?? new Map<string, ComposerDraft>()
    unsettled.set(this.storage, composers)
    const name = nameOf(this.draftKey, this.account)
    const isUnsettled = this.#leaving.size > 0 || this.isPreparing || this.snapshot().departure
    if (isUnsettled) composers.set(name, this)
    else composers.delete(name)
  }

  /** What was taken is safe elsewhere. */
  letGo(taken: DraftView) {
    const { attachments, files = [] } = taken
    this.#hold(() => this.#leaving.delete(taken))
    if (attachments.length) this.#store(this.snapshot().text)
    this.images.letGo(attachments.map(({ image }) => image))
    // The others are read from here until they are uploaded.
    this.files?.letGo(files.flatMap(({ id, ref }) => (ref ? id : [])))
  }

  /** Puts back what wasn't sent, with its files as they stand now; false when the user has begun something else. */
  restore(taken: DraftView, files = taken.files ?? []) {
    if (!this.isEmpty) return false
    const { text, quote, attachments, place } = taken
    this.#hold(() => this.#leaving.delete(taken))
    this.write(text)
    this.quote(this.snapshot().quote ?? quote)
    if (place) this.point(place)
    this.files?.restore(files)
    this.images.giveBack(attachments.map(({ image }) => image))
    return true
  }
}

const readPlace = (stored = '') => validateLocation(parseJson(stored))
const readQuote = (stored = '') => parseQuotedText(stored).quote

const ownerKey = (draftKey: string) => `${draftKey}.account`
const quoteKey = (draftKey: string, account: string) => `${draftKey}.quote.${encodeURIComponent(account)}`
const placeKey = (draftKey: string, account: string) => `${draftKey}.place.${encodeURIComponent(account)}`
