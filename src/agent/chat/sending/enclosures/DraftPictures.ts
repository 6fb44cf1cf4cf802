import type { ConversationNotices } from '#agent/chat/ConversationNotices.ts'
import type { HostCapabilities } from '#agent/chat/session/HostCapabilities.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { encodeImage } from '#media/capture/encodeImage.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import {
  type ImagePickBatch,
  pickImagesForAi,
  preparedImagesError,
  prepareImagesForAi,
} from '#media/capture/pickImagesForAi.ts'
import { mediaFailureText } from '#media/mediaFailures.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { checkImageBatch } from '#media/picker/options/sizeChecks.ts'
import { errorMessage } from '#relay/errors.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { ComposerDraft } from '../ComposerDraft.ts'
import type { AwaitedPhotos } from './AwaitedPhotos.ts'
import { imageDraftOriginals } from './ImageDraftStore.ts'

interface Parts {
  draft: ComposerDraft
  notices: Pick<ConversationNotices, 'screen'>
  /** What the computer takes; without it, what every computer does. */
  capabilities?: Pick<HostCapabilities, 'checkImageSupport' | 'imageLimit' | 'takesOriginals'>
  /** Lets the relay convert what this phone can't read. */
  auth: () => HttpAuth | null
  /** Nobody else has signed in since the picture was chosen. */
  isWanted: () => boolean
  /** Remembers what is chosen from the phone's album until it is stored. */
  awaited?: AwaitedPhotos
  encode?: typeof encodeImage
}

/** What it says is why the message can't take the picture. */
type AddImage = (image: ImagePayload, original?: Blob) => Promise<string | undefined>

const jpegQuality = 85

/** Puts pictures into the composer, as small as a message needs them. */
export class DraftPictures {
  constructor(private readonly parts: Parts) {}

  /** Finds out what the computer takes. Nobody waits for it: a picture can be chosen on the way, too. */
  expect = () => void this.parts.capabilities?.checkImageSupport()

  /** One after the other, in their order. */
  add = (files: readonly Blob[]) => this.#prepare(this.#add(files))

  /** From the phone's library, which may have to fetch it first. */
  addPicked = (photo: PickedMedia) => this.#prepare(this.#addPicked(photo))

  /** Goes on with what was chosen before the app ended, once the composer's earlier pictures are there. */
  resume(areLoaded: Promise<void>) {
    const { awaited, draft } = this.parts
    if (!awaited?.areLeft) return
    this.expect()
    const left = awaited.takeOver(areLoaded.then(() => draft.pictureMarks))
    draft.expectPictures(left.then((photos) => !photos.length || this.#prepareAgain(photos)))
  }

  async #prepare(adding: Promise<boolean>) {
    this.parts.draft.expectPictures(adding)
    await adding
  }

  async #add(files: readonly Blob[], onEncoded = (_image: ImagePayload) => {}) {
    if (!files.length) return true
    const { notices, auth, isWanted, encode = encodeImage } = this.parts
    this.expect()
    this.#tellOf(files.length)
    let problem: string | undefined
    for (const file of files) {
      const image = await encode(file, { quality: jpegQuality, auth: auth() })
      if (!isWanted()) return false
      if (image) onEncoded(image)
      const refusal = image
        ? await this.addDraftImage(image, file)
        : tr('图片无法解码或压缩到 2MiB，请换一张图片')
      problem = refusal ?? problem
    }
    notices.screen(problem)
    return problem === undefined
  }

  async #addPicked(photo: PickedMedia) {
    const { awaited, isWanted, notices } = this.parts
    awaited?.add([photo])
    const read = await photo.readFile()
    photo.release()
    const isAdded = read.ok && (await this.#add([read.file], (image) => awaited?.becomes(photo, image)))
    if (!read.ok) notices.screen(mediaFailureText(read.reason, 1, read.detail))
    if (!isAdded && isWanted()) awaited?.drop([photo])
    return isAdded
  }

  async #prepareAgain(photos: readonly PickedMedia[]) {
    const { auth, encode } = this.parts
    this.#tellOf(photos.length)
    const options = { quality: jpegQuality, auth: auth(), encode, keepFiles: true, keepPreviewFiles: true }
    return this.#place(photos, await prepareImagesForAi(photos, options), this.#addAgain)
  }

  /** Lets the user choose from their photos. */
  async addImagesFromSource() {
    let settle = (_areThere: boolean) => {}
    const arrival = new Promise<boolean>((resolve) => {
      settle = resolve
    })
    settle(
      await this.#choose((photos) => {
        this.parts.awaited?.add(photos)
        this.#tellOf(photos.length)
        this.parts.draft.expectPictures(arrival)
      }).catch(() => false),
    )
  }

  async #choose(onPicked: (photos: readonly PickedMedia[]) => void) {
    const { draft, auth, capabilities, encode } = this.parts
    let picked: readonly PickedMedia[] = []
    const staged = draft.snapshot().attachments.length
    // A browser opens the album only right after the tap: what isn't known by then is counted afterwards.
    const isOriginal = capabilities !== undefined && capabilities.takesOriginals !== false
    const batch = await pickImagesForAi({
      entry: 'ai',
      staged,
      quality: jpegQuality,
      auth: auth(),
      encode,
      // Pictures that travel as they are may be larger than a message.
      ...(isOriginal && { limit: Math.max(1, capabilities.imageLimit() - staged), keepFiles: true }),
      keepPreviewFiles: true,
      onPicked(_, photos) {
        picked = photos
        onPicked(photos)
      },
    })
    return batch.cancelled || this.#place(picked, batch, this.addDraftImage)
  }

  /** Puts into the composer what became of photos. */
  async #place(photos: readonly PickedMedia[], batch: ImagePickBatch, add: AddImage) {
    const { notices, isWanted, awaited } = this.parts
    for (const { release } of batch.files ?? []) release()
    if (!isWanted()) return false
    const refused = new Set(photos)
    let problem = preparedImagesError(batch) || undefined
    for (const [at, image] of batch.images.entries()) {
      const photo = batch.sources[at]!
      awaited?.becomes(photo, image)
      const refusal = await add(image, batch.previewFiles?.[at])
      if (!refusal) refused.delete(photo)
      problem ??= refusal
    }
    awaited?.drop([...refused])
    notices.screen(problem)
    return !problem
  }

  /** Adds one that is small enough already; what it says is why it can't. */
  addDraftImage: AddImage = async (image, original) => {
    const { capabilities } = this.parts
    // Only a computer that doesn't answer takes no more than every other.
    if (this.#refusalOf(image)) await capabilities?.checkImageSupport()
    return this.#attach(image, original)
  }

  /** Adds one that was chosen before the app ended: the computer may be out of reach since. */
  #addAgain: AddImage = async (image, original) =>
    this.#attach(image, original, this.parts.capabilities && this.parts.capabilities.takesOriginals !== false)

  #attach(image: ImagePayload, original?: Blob, takesOriginals?: boolean) {
    const refusal = this.#refusalOf(image, takesOriginals)
    if (refusal) return refusal
    const part = { type: 'image', ...image } as const
    if (original) imageDraftOriginals.set(part, original)
    this.parts.draft.attach(part)
    return undefined
  }

  #refusalOf(image: ImagePayload, takesOriginals = this.parts.capabilities?.takesOriginals) {
    const { draft, capabilities } = this.parts
    const all = [...draft.snapshot().attachments.map(({ image }) => image), image]
    try {
      checkImageBatch(all, takesOriginals, capabilities?.imageLimit())
      return undefined
    } catch (error) {
      return errorMessage(error)
    }
  }

  #tellOf = (n: number) =>
    this.parts.notices.screen(fillPlaceholders(tr('正在处理 {n} 张图片…'), { n }), Number.POSITIVE_INFINITY)
}
