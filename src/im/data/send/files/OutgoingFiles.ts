import { rememberImageUrl, rememberVoiceUrl } from '#files/relay/chatMedia.ts'
import { type AlbumPick, pickedFromAlbum, readAlbumPick } from '#media/picker/handles/albumPick.ts'
import { albumPictureUrl } from '#media/picker/handles/albumPicture.ts'
import {
  type Attachment,
  cancelAttachment,
  isPickedMedia,
  unwrapPickedFile,
} from '#media/picker/handles/attachments.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { copyToKeep, isKept } from '#media/upload/copyToKeep.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { fileKindOf, type ImFileBody } from '#shared/im/fileBodies.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { isRecord } from '#shared/records.ts'

/** An app of this phone, whose package the phone sends by itself. */
export interface AppPackage {
  packageName: string
  name: string
}

export type OutgoingFile = AppPackage | Attachment

/** What outlives the page. */
type KeptFile = AlbumPick | AppPackage | File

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
  value instanceof File || isAppPackage(value) ? value : readAlbumPick(value),
)

const localPrefix = 'local:'
/** What stands for a file in its message until the relay has given it an id. */
export const localFileId = (key: string) => localPrefix + key
export const localFileKey = (fileId: string) => fileId.slice(localPrefix.length)

/**
 * The files of messages that aren't sent yet, by their keys. All outlive the page but the largest, of which those of
 * the phone's album can be read anew.
 */
export class OutgoingFiles {
  readonly #here = new Map<string, OutgoingFile>()
  readonly #prefix: string
  /** Addresses under which the conversation shows them. */
  readonly #urls = new Map<string, string>()
  readonly #copies = oneAfterAnother()

  constructor(
    private readonly keptFiles: OutgoingStore,
    account: string,
  ) {
    this.#prefix = `${account}/`
  }

  /** Settles when the phone has a copy, if it is to have one, or knows where in its album the file is. */
  async add(key: string, file: OutgoingFile) {
    this.#here.set(key, file)
    const plain = isAppPackage(file) ? file : unwrapPickedFile(file)
    if (!isPickedMedia(plain)) return this.#keep(key, plain)
    if (plain.album) await this.#keep(key, plain.album)
    void this.#copies(() => this.#copy(key, plain))
  }

  /** The user may delete it from the album before it is sent. What was forgotten meanwhile doesn't come back. */
  async #copy(key: string, picked: PickedMedia) {
    const isWanted = () => this.#here.get(key) === picked
    const copy = isWanted() ? await copyToKeep(picked) : undefined
    if (copy && (await this.keptFiles.get(this.#prefix + key)) && isWanted()) await this.#keep(key, copy)
  }

  async #keep(key: string, file: KeptFile) {
    if (!(file instanceof File) || isKept(file)) await this.keptFiles.set(this.#prefix + key, file)
  }

  /** Takes what was read of a picked photo: the phone shows it only for so long. */
  read(key: string, file: File) {
    this.#urls.set(key, URL.createObjectURL(file))
  }

  find = async (key: string): Promise<OutgoingFile | undefined> => {
    const kept = this.#here.has(key) ? undefined : await this.keptFiles.get(this.#prefix + key)
    // Somebody else may have looked for it meanwhile.
    const here = this.#here.get(key)
    if (here || !kept) return here
    const file = 'exportOptions' in kept ? pickedFromAlbum(kept) : kept
    if (file === kept) this.#here.set(key, file)
    else void this.add(key, file)
    return file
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
    if (!file || isAppPackage(file)) return
    const plain = unwrapPickedFile(file)
    if (isPickedMedia(plain) && !plain.previewUrl) return remember(body, albumPictureUrl(plain))
    const url = isPickedMedia(plain) ? plain.previewUrl! : URL.createObjectURL(plain)
    this.#urls.set(key, url)
    remember(body, url)
  }

  /** The relay has a file under this id now; it needn't be fetched from there to be shown. */
  sent(key: string, body: ImFileBody) {
    const url = this.#urls.get(key)
    if (url) remember(body, url)
  }
}

const remember = (body: ImFileBody, url: string | Promise<string>) =>
  (body.voice ? rememberVoiceUrl : rememberImageUrl)(body.fileId, Promise.resolve(url))
