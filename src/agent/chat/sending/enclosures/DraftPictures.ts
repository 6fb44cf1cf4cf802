import type { ConversationNotices } from '#agent/chat/ConversationNotices.ts'
import type { HostCapabilities } from '#agent/chat/session/HostCapabilities.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { encodeImage } from '#media/capture/encodeImage.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { pickImagesForAi, preparedImagesError } from '#media/capture/pickImagesForAi.ts'
import { mediaFailureText } from '#media/mediaFailures.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { checkImageBatch } from '#media/picker/options/sizeChecks.ts'
import { errorMessage } from '#relay/errors.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import type { ComposerDraft } from '../ComposerDraft.ts'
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
  encode?: typeof encodeImage
}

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

  async #prepare(adding: Promise<boolean>) {
    this.parts.draft.expectPictures(adding)
    await adding
  }

  async #add(files: readonly Blob[]) {
    if (!files.length) return true
    const { notices, auth, isWanted, encode = encodeImage } = this.parts
    this.expect()
    this.#tellOf(files.length)
    let problem: string | undefined
    for (const file of files) {
      const image = await encode(file, { quality: jpegQuality, auth: auth() })
      if (!isWanted()) return false
      const refusal = image
        ? await this.addDraftImage(image, file)
        : tr('图片无法解码或压缩到 2MiB，请换一张图片')
      problem = refusal ?? problem
    }
    notices.screen(problem)
    return problem === undefined
  }

  async #addPicked(photo: PickedMedia) {
    const read = await photo.readFile()
    photo.release()
    if (read.ok) return this.#add([read.file])
    this.parts.notices.screen(mediaFailureText(read.reason, 1, read.detail))
    return false
  }

  /** Lets the user choose from their photos. */
  async addImagesFromSource() {
    let settle = (_areThere: boolean) => {}
    const arrival = new Promise<boolean>((resolve) => {
      settle = resolve
    })
    settle(
      await this.#choose((count) => {
        this.#tellOf(count)
        this.parts.draft.expectPictures(arrival)
      }).catch(() => false),
    )
  }

  async #choose(onPicked: (count: number) => void) {
    const { draft, notices, auth, isWanted, capabilities } = this.parts
    const staged = draft.snapshot().attachments.length
    // A browser opens the album only right after the tap: what isn't known by then is counted afterwards.
    const isOriginal = capabilities !== undefined && capabilities.takesOriginals !== false
    const batch = await pickImagesForAi({
      entry: 'ai',
      staged,
      quality: jpegQuality,
      auth: auth(),
      // Pictures that travel as they are may be larger than a message.
      ...(isOriginal && { limit: Math.max(1, capabilities.imageLimit() - staged), keepFiles: true }),
      keepPreviewFiles: true,
      onPicked,
    })
    for (const { release } of batch.files ?? []) release()
    if (!isWanted()) return false
    if (batch.cancelled) return true
    let problem = preparedImagesError(batch) || undefined
    for (const [at, image] of batch.images.entries()) {
      const refusal = await this.addDraftImage(image, batch.previewFiles?.[at])
      problem ??= refusal
    }
    notices.screen(problem)
    return !problem
  }

  /** Adds one that is small enough already; what it says is why it can't. */
  async addDraftImage(image: ImagePayload, original?: Blob): Promise<string | undefined> {
    const { draft, capabilities } = this.parts
    const part = { type: 'image', ...image } as const
    // Only a computer that doesn't answer takes no more than every other.
    if (this.#refusalOf(part)) await capabilities?.checkImageSupport()
    const refusal = this.#refusalOf(part)
    if (refusal) return refusal
    if (original) imageDraftOriginals.set(part, original)
    draft.attach(part)
    return undefined
  }

  #refusalOf(part: ImagePart) {
    const { draft, capabilities } = this.parts
    const all = [...draft.snapshot().attachments.map(({ image }) => image), part]
    try {
      checkImageBatch(all, capabilities?.takesOriginals, capabilities?.imageLimit())
      return undefined
    } catch (error) {
      return errorMessage(error)
    }
  }

  #tellOf = (n: number) =>
    this.parts.notices.screen(fillPlaceholders(tr('正在处理 {n} 张图片…'), { n }), Number.POSITIVE_INFINITY)
}
