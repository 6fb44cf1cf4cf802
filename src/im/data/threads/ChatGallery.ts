import { systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { type Asker, type LateController, signedInTo } from '#relay/http/SignedIn.ts'
import { fileKindOf, type ImFileBody, parseFileBody } from '#shared/im/fileBodies.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import { type ImMessage, readMessages } from '#shared/im/messages.ts'
import { loadMediaPage } from '#shared/media/mediaPage.ts'
import { Store } from '#shared/Store.ts'

const pageSize = 50

export interface ChatImage {
  message: ImMessage
  file: ImFileBody
}

interface ChatGalleryView {
  images: readonly ChatImage[]
  /** The one on screen. */
  index: number
  hasOlder: boolean
  isLoadingOlder: boolean
  /** Why the last attempt to load older ones has failed. */
  error: string
}

/** A picture that can be looked at; nothing for any other message. */
function readImage(message: ImMessage, now: number): ChatImage | undefined {
  const file = message.type === 'file' ? parseFileBody(message.body) : undefined
  if (!file || fileKindOf(file) !== 'image' || hasExpiredMedia(message, now)) return undefined
  return { message, file }
}

/** What is still on its way has no place among the others. */
const readImages = (rows: readonly ImMessage[], now: number) =>
  rows.flatMap((row) => (row.local ? [] : (readImage(row, now) ?? [])))

const isSame = (one: ChatImage, other: ChatImage) =>
  one.message.seq === other.message.seq && one.file.fileId === other.file.fileId

/** What is known already stays as it is, behind the older ones. */
function mergeViewerItems(found: readonly ChatImage[], known: readonly ChatImage[]) {
  const older = found.filter((image) => !known.some((one) => isSame(one, image)))
  return [...older.sort((one, other) => one.message.seq - other.message.seq), ...known]
}

/** The pictures of a conversation, from the one that was tapped to the very first. */
export class ChatGallery extends Store<ChatGalleryView> {
  readonly #closing = new AbortController()
  /** Where older pictures are asked for. */
  #before = 0

  /** Nothing for a message without a picture, or with one that is gone. */
  static around(
    ctl: LateController,
    conv: string,
    rows: readonly ImMessage[],
    message: ImMessage,
    now = systemClock.now,
  ) {
    const tapped = readImage(message, now())
    return tapped && new ChatGallery(signedInTo(ctl), conv, now, tapped, readImages(rows, now()))
  }

  private constructor(
    private readonly signIn: Asker,
    private readonly conv: string,
    private readonly now: () => number,
    tapped: ChatImage,
    loaded: readonly ChatImage[],
  ) {
    const index = loaded.findIndex((image) => isSame(image, tapped))
    // A picture in a forwarded record stands alone, and so does one that is being sent.
    const images = index < 0 ? [tapped] : loaded
    super({ images, index: Math.max(0, index), hasOlder: index >= 0, isLoadingOlder: false, error: '' })
    this.#before = images[0]!.message.seq
  }

  stepImageViewer = (by: -1 | 1) => {
    const { images, index } = this.snapshot()
    const next = images[index + by]
    if (next && !hasExpiredMedia(next.message, this.now())) this.change({ index: index + by })
  }

  loadOlderViewerImages = async () => {
    const { hasOlder, isLoadingOlder } = this.snapshot()
    if (!hasOlder || isLoadingOlder) return
    const { signal } = this.#closing
    this.change({ isLoadingOlder: true, error: '' })
    try {
      const page = await loadMediaPage(this.#before, (before) => this.#ask(before), signal)
      const { images: known, index } = this.snapshot()
      const images = mergeViewerItems(readImages(readMessages(page.messages), this.now()), known)
      this.#before = page.nextBefore ?? this.#before
      this.change({ images, index: index + images.length - known.length, hasOlder: page.hasMore })
    } catch (error) {
      if (!signal.aborted) this.change({ error: errorMessage(error) })
    }
    this.change({ isLoadingOlder: false })
  }

  async #ask(before: number) {
    const query = new URLSearchParams({
      conv: this.conv,
      before: `${before}`,
      limit: `${pageSize}`,
      kind: 'image',
    })
    const reply = await this.signIn.ask('GET', `/app/im/media?${query}`, { signal: this.#closing.signal })
    if (!reply?.ok) throw new Error(reply?.error)
    return reply.ok
  }

  /** Nobody looks any more. */
  close = () => this.#closing.abort()
}
