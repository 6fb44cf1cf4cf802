import { tr } from '#i18n/locale.ts'
import { albumPictureUrl } from '#media/picker/handles/albumPicture.ts'
import {
  type Attachment,
  attachmentSize,
  cancelAttachment,
  isImageAttachment,
  isPickedMedia,
  unwrapPickedFile,
} from '#media/picker/handles/attachments.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { definedFields } from '#shared/definedFields.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { imMaxFilesPerSend, imMaxImagesPerSend } from '#shared/im/sendLimits.ts'
import { Store } from '#shared/Store.ts'
import { isAppPackage, type OutgoingFiles } from '../files/OutgoingFiles.ts'
import {
  composerDraftKey,
  type DraftScope,
  emptyComposerDraft,
  loadComposerDraft,
  saveComposerDraft,
} from './composerDrafts.ts'

const largestFile = 3 * 1024 ** 3

/** A file that goes along with the next message. */
export interface TrayItem {
  /** Also the id of the message that it becomes. */
  key: string
  file: Attachment
  /** Address of a small picture of it, or empty. */
  thumb: string
}

interface ChatComposerView {
  text: string
  quoteDraft: ImQuote | undefined
  files: readonly TrayItem[]
  /** The phone refuses to store it, so it lasts only as long as the page. */
  isUnsafe: boolean
}

/** What was in the composer when somebody sent it. */
export interface Written extends Pick<ChatComposerView, 'files' | 'text'> {
  quote: ImQuote | undefined
  /** The id of the message that the text becomes. */
  textId: string
}

interface Parts {
  store: KeyValueStore
  files: OutgoingFiles
  notify(text: string): void
}

/** What the user is writing in one conversation. It outlives the page, but for files that are very large. */
export class ChatComposer extends Store<ChatComposerView> {
  #scope: DraftScope
  /** The id of the message that the text becomes, so that it is the same one however often somebody sends it. */
  #textId: string
  #clearings = 0
  /** What shows in the conversation already, but isn't safe in the outbox yet. */
  #leaving: readonly Written[] = []
  /** Those of them that can't be sent, while nobody knows that of the next one yet. */
  readonly #refused = new Set<Written>()
  /** Settles when the files that were chosen in an earlier run are here. */
  ready: Promise<void>
  #missing: readonly string[]
  /** All files that this window has had here; others are those of another one. */
  readonly #known: Set<string>

  constructor(
    scope: DraftScope,
    private readonly parts: Parts,
  ) {
    const { files, id, quote, text } = loadComposerDraft(parts.store, scope)
    super({ text, quoteDraft: quote, files: [], isUnsafe: false })
    this.#textId = id ?? randomId()
    this.#scope = scope
    this.#missing = files
    this.#known = new Set(files)
    this.ready = files.length ? this.#findFiles() : Promise.resolve()
  }

  /** Where it is kept. */
  get draftScopeKey() {
    return composerDraftKey(this.#scope)
  }

  get isLoading() {
    return this.#missing.length > 0
  }

  get isEmpty() {
    const { files, quoteDraft, text } = this.snapshot()
    return !text && !quoteDraft && !files.length && !this.isLoading && !this.#leaving.length
  }

  write = (text: string) => {
    this.#textId = randomId()
    this.#set({ text })
  }

  /** The message that the next one answers, or none. */
  setQuoteDraft = (quoteDraft?: ImQuote) => this.#set({ quoteDraft })

  /** For a choice that takes its time: what comes of it isn't wanted any more once the files were cleared. */
  choose = () => {
    const clearings = this.#clearings
    return (files: readonly Attachment[]) => {
      if (clearings === this.#clearings) this.addToAttachmentTray(files)
      else for (const file of files) cancelAttachment(file)
    }
  }

  addToAttachmentTray = (added: readonly Attachment[]) => {
    const files = [...this.snapshot().files]
    for (const file of added.map(unwrapPickedFile)) {
      const refusal = refusalOf(file, files)
      if (refusal) {
        this.parts.notify(refusal)
        cancelAttachment(file)
        continue
      }
      const key = randomId()
      this.#known.add(key)
      files.push({ key, file, thumb: thumbOf(file) })
      void this.parts.files.add(key, file)
    }
    this.#set({ files })
  }

  removeFile = (key: string) => {
    const { files } = this.snapshot()
    this.#letGo(files.filter((item) => item.key === key))
    this.parts.files.drop(key)
  }

  clearFiles = () => {
    this.#clearings++
    const { files } = this.snapshot()
    this.parts.files.drop(...this.#missing, ...files.map(({ key }) => key))
    this.#missing = []
    this.#letGo(files)
  }

  #written = (): Written => {
    const { files, quoteDraft: quote, text } = this.snapshot()
    return { files, quote, text, textId: this.#textId }
  }

  /** Hands out what is to be sent and makes room for the next message. The phone keeps it until it is `safe` or put back. */
  take(): Written {
    const written = this.#written()
    this.#leaving = [...this.#leaving, written]
    this.#textId = randomId()
    this.#set({ text: '', quoteDraft: undefined, files: [] })
    return written
  }

  /** The outbox has it. */
  consumeSentText(written: Written) {
    this.#leaving = this.#leaving.filter((one) => one !== written)
    revokeThumbs(written.files)
    this.#takeBack()
    this.#keep()
  }

  /** It can't be sent now. What was written since stands behind it. */
  putBack(written: Written) {
    this.#refused.add(written)
    this.#takeBack()
  }

  /** The last one comes first, so that all stand in their order. */
  #takeBack() {
    const last = this.#leaving.at(-1)
    if (!last || !this.#refused.delete(last)) return
    const { files, quoteDraft, text } = this.snapshot()
    this.#leaving = this.#leaving.slice(0, -1)
    if (!text) this.#textId = last.textId
    this.#set({
      text: joined([last.text, text]),
      quoteDraft: quoteDraft ?? last.quote,
      files: [...last.files, ...files],
    })
    this.#takeBack()
  }

  /** The outbox has these messages from an earlier run of the app, which couldn't empty the composer any more. */
  forget(ids: readonly string[]) {
    const { files, quoteDraft, text } = this.snapshot()
    const isText = ids.includes(this.#textId)
    const left = files.filter(({ key }) => !ids.includes(key))
    const missing = this.#missing.filter((key) => !ids.includes(key))
    if (!isText && left.length === files.length && missing.length === this.#missing.length) return
    revokeThumbs(files.filter((item) => !left.includes(item)))
    this.#missing = missing
    if (isText) this.#textId = randomId()
    this.#set({
      text: isText ? '' : text,
      quoteDraft: isText || !text ? undefined : quoteDraft,
      files: left,
    })
  }

  /** Another window has written here. The files that it has chosen are its own. */
  follow() {
    const { id, quote, text } = loadComposerDraft(this.parts.store, this.#scope)
    this.#textId = id ?? randomId()
    this.change({ text, quoteDraft: quote })
  }

  /** Uses up the quote for a message that isn't written here. */
  takeQuote(): ImQuote | undefined {
    const { quoteDraft } = this.snapshot()
    if (quoteDraft) this.#set({ quoteDraft: undefined })
    return quoteDraft
  }

  /** It is kept under another name from now on, where something may lie already. */
  move(scope: DraftScope) {
    const { store } = this.parts
    const there = loadComposerDraft(store, scope)
    const { quoteDraft, text } = this.snapshot()
    saveComposerDraft(store, this.#scope, emptyComposerDraft)
    this.#scope = scope
    if (!text && there.id) this.#textId = there.id
    const found = there.files.filter((key) => !this.#known.has(key))
    for (const key of found) this.#known.add(key)
    this.#missing = [...this.#missing, ...found]
    this.#set({ text: joined([there.text, text]), quoteDraft: quoteDraft ?? there.quote })
    if (found.length) this.ready = this.#findFiles()
  }

  #letGo(gone: readonly TrayItem[]) {
    revokeThumbs(gone)
    this.#set({ files: this.snapshot().files.filter((item) => !gone.includes(item)) })
  }

  async #findFiles() {
    const found = await Promise.all(
      this.#missing.map(async (key) => ({ key, file: await this.parts.files.find(key) })),
    )
    const items = found.flatMap(({ file, key }) =>
      file && !isAppPackage(file) && this.#missing.includes(key) ? [{ key, file, thumb: thumbOf(file) }] : [],
    )
    this.#missing = []
    this.#set({ files: [...items, ...this.snapshot().files] })
    void this.#addThumbs(items)
  }

  /** The phone shows by itself only what was picked in this run of the app. */
  async #addThumbs(items: readonly TrayItem[]) {
    for (const { file, key, thumb: known } of items) {
      if (known || !isPickedMedia(file)) continue
      const thumb = await albumPictureUrl(file).catch(() => '')
      const { files } = this.snapshot()
      this.change({ files: files.map((item) => (item.key === key ? { ...item, thumb } : item)) })
    }
  }

  #set(changes: Partial<ChatComposerView>) {
    this.change(changes)
    this.#keep()
  }

  #keep() {
    const { store } = this.parts
    const all = [...this.#leaving, this.#written()]
    const texts = all.filter(({ text }) => text)
    const others = loadComposerDraft(store, this.#scope).files.filter((key) => !this.#known.has(key))
    const draft = {
      text: joined(texts.map(({ text }) => text)),
      quote: all.findLast(({ quote }) => quote)?.quote,
      files: [...others, ...this.#missing, ...all.flatMap(({ files }) => files.map(({ key }) => key))],
      id: texts.length === 1 ? texts[0]!.textId : this.#textId,
    }
    this.change({ isUnsafe: !saveComposerDraft(store, this.#scope, definedFields(draft)) })
  }
}

const joined = (texts: readonly string[]) => texts.filter(Boolean).join('\n')

function refusalOf(file: Attachment, files: readonly TrayItem[]): string | undefined {
  if (attachmentSize(file) > largestFile) return `${file.name}: ${tr('文件超过 3GB —— 先压缩或分卷')}`
  const isImage = isImageAttachment(file)
  const most = isImage ? imMaxImagesPerSend : imMaxFilesPerSend
  const count = files.filter((item) => isImageAttachment(item.file) === isImage).length
  return count < most ? undefined : `${tr(isImage ? '图片一次最多' : '文件一次最多')} ${most}`
}

function revokeThumbs(items: readonly TrayItem[]) {
  for (const { thumb } of items) if (thumb.startsWith('blob:')) URL.revokeObjectURL(thumb)
}

function thumbOf(file: Attachment) {
  if (isPickedMedia(file)) return file.thumbUrl ?? file.previewUrl ?? ''
  return isImageAttachment(file) ? URL.createObjectURL(file) : ''
}
