import { rememberImageUrl, rememberVoiceUrl } from '#files/relay/chatMedia.ts'
import {
  type Attachment,
  cancelAttachment,
  isPickedMedia,
  unwrapPickedFile,
} from '#media/picker/handles/attachments.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { fileKindOf, type ImFileBody } from '#shared/im/fileBodies.ts'
import { isRecord } from '#shared/records.ts'

/** An app of this phone, whose package the phone sends by itself. */
export interface AppPackage {
  packageName: string
  name: string
}

export type OutgoingFile = AppPackage | Attachment

/** What outlives the page. */
type KeptFile = AppPackage | File

export interface OutgoingStore {
  get(key: string): Promise<KeptFile | undefined>
  set(key: string, file: KeptFile): Promise<unknown>
  delete(key: string): Promise<unknown>
  keys(): Promise<string[]>
  clear(): Promise<unknown>
}

export const isAppPackage = (file: unknown): file is AppPackage =>
  isRecord(file) && typeof file.packageName === 'string' && typeof file.name === 'string'

export const keptFiles: OutgoingStore = new ValueStore<KeptFile>('tovra-im-outgoing', 'files', (value) =>
  value instanceof File || isAppPackage(value) ? value : undefined,
)

/** A larger file would take as much room once more. */
const largestKept = 64 * 1024 * 1024

const localPrefix = 'local:'
/** What stands for a file in its message until the relay has given it an id. */
export const localFileId = (key: string) => localPrefix + key
export const localFileKey = (fileId: string) => fileId.slice(localPrefix.length)

/** The files of messages that aren't sent yet, by their keys. All but the largest outlive the page. */
export class OutgoingFiles {
  readonly #here = new Map<string, OutgoingFile>()
  readonly #prefix: string
  /** Addresses under which the conversation shows them. */
  readonly #urls = new Map<string, string>()

  constructor(
    private readonly keptFiles: OutgoingStore,
    account: string,
  ) {
    this.#prefix = `${account}/`
  }

  /** Settles when the phone has a copy, if it is to have one. */
  async add(key: string, file: OutgoingFile) {
    this.#here.set(key, file)
    const plain = isAppPackage(file) ? file : unwrapPickedFile(file)
    if (!isPickedMedia(plain)) await this.#keep(key, plain)
  }

  /** Takes what was read of a picked photo: the phone shows it only for so long, and nobody could read it again. */
  async read(key: string, file: File) {
    this.#urls.set(key, URL.createObjectURL(file))
    await this.#keep(key, file)
  }

  async #keep(key: string, file: KeptFile) {
    if (isAppPackage(file) || file.size <= largestKept) await this.keptFiles.set(this.#prefix + key, file)
  }

  find = async (key: string): Promise<OutgoingFile | undefined> => {
    const here = this.#here.get(key)
    if (here) return here
    const kept = await this.keptFiles.get(this.#prefix + key)
    if (kept) this.#here.set(key, kept)
    return kept
  }

  /** Nobody needs them any more. */
  drop(...keys: readonly string[]) {
    for (const key of keys) {
      const file = this.#here.get(key)
      if (file && !isAppPackage(file)) cancelAttachment(file)
      this.#here.delete(key)
      this.#urls.delete(key)
      void this.keptFiles.delete(this.#prefix + key)
    }
  }

  /** The keys of all that the phone has of this account. */
  async kept() {
    const own = (await this.keptFiles.keys()).filter((name) => name.startsWith(this.#prefix))
    return own.map((name) => name.slice(this.#prefix.length))
  }

  /** Deletes what earlier runs of the app have left. */
  forget = (keys: readonly string[]) =>
    Promise.all(keys.map((key) => !this.#here.has(key) && this.keptFiles.delete(this.#prefix + key)))

  /** Lets the conversation show a picture or play a recording that only this phone has. */
  async preview(body: ImFileBody) {
    const key = localFileKey(body.fileId)
    if (this.#urls.has(key) || !['image', 'voice'].includes(fileKindOf(body))) return
    const file = await this.find(key)
    const url = file && !isAppPackage(file) ? addressOf(file) : undefined
    if (!url) return
    this.#urls.set(key, url)
    remember(body, url)
  }

  /** The relay has a file under this id now; it needn't be fetched from there to be shown. */
  sent(key: string, body: ImFileBody) {
    const url = this.#urls.get(key)
    if (url) remember(body, url)
  }
}

function addressOf(file: Attachment): string | undefined {
  const plain = unwrapPickedFile(file)
  return isPickedMedia(plain) ? (plain.previewUrl ?? plain.thumbUrl) : URL.createObjectURL(plain)
}

const remember = (body: ImFileBody, url: string) =>
  (body.voice ? rememberVoiceUrl : rememberImageUrl)(body.fileId, Promise.resolve(url))
