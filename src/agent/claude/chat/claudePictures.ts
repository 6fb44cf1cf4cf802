import { pickSingleImage } from '#media/capture/captureImage.ts'
import { encodeImage } from '#media/capture/encodeImage.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { ClaudeConversation } from './ClaudeConversation.ts'
import { claudeImagesError } from './claudeImages.ts'

type Chat = Pick<ClaudeConversation, 'complain' | 'outbox'>

/** Puts pictures into the composer, in their order and as far as a message takes them. */
export function addClaudePictures(chat: Chat, files: readonly Blob[], auth: HttpAuth | null) {
  if (!files.length) return
  const add = async () => {
    for (const file of files) {
      const image = await encodeImage(file, { auth })
      const problem = image ? attach(chat, image) : '图片无法解码或压缩到 2MiB，请换一张图片'
      chat.complain(problem)
      if (problem) return false
    }
    return true
  }
  chat.outbox.snapshot().draft.expectPictures(add())
}

/** Lets the user choose one from their photos. */
export function chooseClaudePicture(chat: Chat, auth: HttpAuth | null) {
  const choose = async () => {
    const image = await pickSingleImage({ auth })
    const problem = image && attach(chat, image)
    if (image) chat.complain(problem)
    return !problem
  }
  chat.outbox.snapshot().draft.expectPictures(choose().catch(() => true))
}

/** What it says is why the message can't take the picture. */
function attach({ outbox }: Chat, image: ImagePayload) {
  const { draft } = outbox.snapshot()
  const all = [...draft.snapshot().attachments.map(({ image }) => image), image]
  const problem = claudeImagesError(all)
  if (!problem) draft.attach({ type: 'image', ...image })
  return problem
}
