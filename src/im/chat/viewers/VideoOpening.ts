/*
 * Leads from a tap on a video to its viewer. The store holds the id of the file being fetched,
 * which also decides whose answer still counts: a later tap replaces it, and the earlier fetch
 * then ends without a word. There is one such store for each visit.
 */
import { isLocalFileId, videoStreamUrl } from '#files/relay/chatFiles.ts'
import { videoObjectUrl, videoStreamThreshold } from '#files/relay/chatMedia.ts'
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import { isMediaExpired } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'
import type { ChatVisit } from '../ChatVisit.ts'

/** Fetches the video that was tapped last, and shows it unless the user has gone on to something else. */
class VideoOpening extends Store<{ fileId: string | undefined }> {
  constructor(private readonly visit: ChatVisit) {
    super({ fileId: undefined })
  }

  open = async (message: ImMessage, { fileId, name, size }: ImFileBody) => {
    const { layers, messaging, pages } = this.visit
    const { notice, signIn } = messaging
    // A second tap on a video that is still being fetched doesn't fetch it again.
    if (this.snapshot().fileId === fileId) return
    if (isLocalFileId(fileId)) return notice.showImNotice(tr('还在发送中'))
    this.change({ fileId })
    // What lies on top now is compared once the address has come; anything opened or closed on top
    // meanwhile means that the user has gone on.
    const [layer, page] = [layers.snapshot().open.at(-1), pages.snapshot().open.at(-1)]
    const isStillHere = () => layers.snapshot().open.at(-1) === layer && pages.snapshot().open.at(-1) === page
    const isLast = () => this.snapshot().fileId === fileId
    const isWanted = () => this.visit.isOpen() && isLast() && isStillHere()
    try {
      // Only above the threshold is a video streamed; one of exactly that size still gets an
      // object URL.
      const load = size > videoStreamThreshold ? videoStreamUrl : videoObjectUrl
      const url = await load(signIn.ctl, fileId, name)
      if (!isWanted()) return
      // It may have expired during the fetch, so this is asked afterwards.
      if (isMediaExpired(message, systemClock.now())) notice.showImNotice(tr('文件已过期'))
      else if (url) layers.show({ kind: 'video', message, name, url })
    } catch (error) {
      if (isWanted()) notice.showImNotice(errorMessage(error))
    } finally {
      // If B was tapped while A was loading, the end of A must leave B's id in place.
      if (isLast()) this.change({ fileId: undefined })
    }
  }
}

const known = new WeakMap<ChatVisit, VideoOpening>()

export function videoOpeningOf(visit: ChatVisit): VideoOpening {
  const opening = known.get(visit) ?? new VideoOpening(visit)
  known.set(visit, opening)
  return opening
}
