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

/** Fetches the video that was tapped, one at a time. */
class VideoOpening extends Store<{ fileId: string | undefined }> {
  constructor(private readonly visit: ChatVisit) {
    super({ fileId: undefined })
  }

  open = async (message: ImMessage, { fileId, name, size }: ImFileBody) => {
    const { layers, isOpen, messaging } = this.visit
    const { notice, signIn } = messaging
    if (this.snapshot().fileId !== undefined) return
    if (isLocalFileId(fileId)) return notice.show(tr('还在发送中'))
    this.change({ fileId })
    try {
      const load = size > videoStreamThreshold ? videoStreamUrl : videoObjectUrl
      const url = await load(signIn.ctl, fileId, name)
      if (!isOpen()) return
      if (isMediaExpired(message, systemClock.now())) notice.show(tr('文件已过期'))
      else if (url) layers.show({ kind: 'video', message, name, url })
    } catch (error) {
      if (isOpen()) notice.show(errorMessage(error))
    } finally {
      this.change({ fileId: undefined })
    }
  }
}

const known = new WeakMap<ChatVisit, VideoOpening>()

export function videoOpeningOf(visit: ChatVisit): VideoOpening {
  const opening = known.get(visit) ?? new VideoOpening(visit)
  known.set(visit, opening)
  return opening
}
