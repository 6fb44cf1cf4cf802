import type { HostMediaReader } from '#agent/render/contexts.ts'
import { hostPathOf, type MessagePicture } from '#agent/render/media/pictures.ts'
import { replyImages, replyText } from '#agent/render/message/replyContent.ts'
import { keepAnswer } from '#agent/render/picture/keepAnswer.ts'
import { TooLongAnswer } from '#agent/render/picture/TooLongAnswer.ts'
import { isToastedSaveError } from '#files/phone/photoSaveError.ts'
import { tr } from '#i18n/locale.ts'
import { type HostedModel, modelLabel } from '#shared/models/hostedModels.ts'
import { placesByName } from '#shared/text/locationBlocks.ts'
import { attachmentKindLabel, type KindLabel } from '#shared/transcript/attachments/chatFile.ts'
import { mediaLines } from '#shared/transcript/attachments/mediaLines.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { widgetsByTitle } from '#shared/transcript/widgets.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { precedingQuestion } from '../rows/precedingQuestion.ts'

const kindLabel: KindLabel = (kind) => tr(attachmentKindLabel(kind))

/** Makes a picture of a reply with the question before it, and gives it to the user. */
export async function keepReplyPicture(
  { notices, transcript }: Pick<ConversationCoordinator, 'notices' | 'transcript'>,
  models: readonly HostedModel[],
  reply: SessionMessage,
  read: HostMediaReader | undefined,
) {
  const question = precedingQuestion(transcript.snapshot().messages, reply.id, tr)
  const parts = mediaLines(widgetsByTitle(replyText(reply)), true)
  const presented = parts.flatMap(({ media }) =>
    media?.kind === 'image' ? [{ mediaType: '', dataBase64: '', path: media.path }] : [],
  )
  const resolveMessageImage = async (image: MessagePicture) => {
    const path = hostPathOf(image)
    if (!path) return image
    // While the computer is off, the phone may still have the small one that the conversation shows.
    return (
      (await read?.(path).catch(() => undefined)) ??
      (await read?.(path, { preview: true }).catch(() => undefined))
    )
  }
  const images: MessagePicture[] = [...replyImages(reply), ...presented]
  const text = parts.map((part) => (part.media?.kind === 'image' ? '' : part.text)).join('')
  try {
    await keepAnswer({
      question,
      answerMarkdown: placesByName(readableMessageWithFiles(text, kindLabel, reply.id)),
      images: (await Promise.all(images.map(resolveMessageImage))).filter((image) => image != null),
      model: modelLabel(models, reply.model) ?? reply.model,
      at: reply.createdAt,
    })
  } catch (error) {
    if (isToastedSaveError(error)) return
    notices.failed(tr(error instanceof TooLongAnswer ? '回复太长，存不成图片' : '存图失败,请稍后再试'))
  }
}
