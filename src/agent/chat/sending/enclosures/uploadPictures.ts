import type { ConversationBinding } from '#agent/chat/ConversationBinding.ts'
import type { ImageToUpload } from '#relay/transfer/imageUpload.ts'
import { isImageUploadExpired } from '#relay/transfer/imageUploadErrors.ts'
import type { ImageRef } from '#shared/media/imageRef.ts'

/** So often the pictures of a message are begun anew when their computer has given them up. */
const mostBeginnings = 9

/** Hears how many of them are there, and may call the rest off. */
type Follower = (completed: number, total: number, stop: () => void) => void

interface Upload {
  refs: Promise<ImageRef[]>
  follower: Follower
}

const underWay = new WeakMap<ConversationBinding['ctl'], Map<string, Upload>>()

/**
 * Brings the pictures of a message to its computer, under the same id for every try: there it goes on where it stopped.
 * It doesn't end when its conversation is left, and whoever has that next follows it.
 */
export function uploadPictures(
  { ctl, host, id: sessionId, world }: ConversationBinding,
  firstId: string,
  files: readonly ImageToUpload[],
  follower: Follower,
): Promise<ImageRef[]> {
  const uploads = underWay.get(ctl) ?? new Map<string, Upload>()
  underWay.set(ctl, uploads)
  const earlier = uploads.get(firstId)
  if (earlier) {
    earlier.follower = follower
    return earlier.refs
  }
  const { signal, abort } = stopper()
  const send = async (beginning: number): Promise<ImageRef[]> => {
    const requestId = beginning === 1 ? firstId : `${firstId}-${beginning}`
    const onProgress = ({ completed, total }: { completed: number; total: number }) =>
      upload.follower(completed, total, abort)
    try {
      return await ctl.uploadImages(files, { sessionId, world }, { requestId, signal, onProgress }, host)
    } catch (error) {
      const isGivenUp = error instanceof Error && isImageUploadExpired(error.cause)
      if (!isGivenUp || beginning === mostBeginnings) throw error
      return send(beginning + 1)
    }
  }
  const upload: Upload = { follower, refs: send(1).finally(() => uploads.delete(firstId)) }
  uploads.set(firstId, upload)
  return upload.refs
}

function stopper() {
  const stop = new AbortController()
  return { signal: stop.signal, abort: () => stop.abort() }
}
