/*
 * Turns what the composer holds into a list of parts and queues them together. The content is
 * taken out before the slow checks begin, so the queue's answer decides what follows: a yes
 * reports the text as sent, while a no or an error puts the content back. Text over the threshold
 * travels as a file under the text's own id.
 */
import { tr } from '#i18n/locale.ts'
import { attachmentSize, isImageAttachment } from '#media/picker/handles/attachments.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import { isPrivateAiChat } from '#shared/im/conversationIds.ts'
import { imageBatchMarkers } from '#shared/im/fileBodies.ts'
import { longTextFileName, longTextThreshold } from '#shared/im/longText.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { Messaging } from '../Messaging.ts'
import type { TrayItem, Written } from './composer/ChatComposer.ts'
import { localFileId } from './files/OutgoingFiles.ts'
import { isAllowed } from './isAllowed.ts'
import type { OutgoingPart } from './outgoing.ts'

const mostPrivateFiles = 104

/** Sends what stands in a conversation's composer, which is free for the next message at once. */
export async function submitComposer(messaging: Messaging, conv: string) {
  const { notice, sending, signIn } = messaging
  const composer = sending.composers.of(conv)
  if (composer.isLoading) await composer.ready
  if (!isSendable(messaging, conv)) return
  const written = composer.take()
  let isSafe = false
  try {
    const text = written.text.trim()
    const long = isLong(text) ? fileOf(messaging, written.textId, text) : undefined
    // Not awaited here: the queue gets the promise, which gives the consent only after a long
    // text's file is kept too, and rejects if keeping it fails.
    const isReady = Promise.all([isAllowed(messaging, conv, text), long?.isKept]).then(
      ([isAllowed]) => isAllowed,
    )
    const parts = partsOf(conv, written, long?.item)
    isSafe = await sending.queueChatMessage(conv, parts, written.quote, isReady)
  } catch (error) {
    notice.showImNotice(errorMessage(error))
  }
  // Once this sign-in is no longer current, unsent content is dropped rather than put back.
  if (isSafe) composer.consumeSentText(written)
  else if (signIn.isCurrent()) composer.putBack(written)
}

/** Sends a message of a conversation again, which has failed. The user may have withdrawn the agreement to AI since. */
export async function resend(
  messaging: Messaging,
  conv: string,
  message: Pick<ImMessage, 'body' | 'id'>,
  confirm: Parameters<Messaging['sending']['retryFailedMessage']>[1],
) {
  if (await isAllowed(messaging, conv, message.body))
    await messaging.sending.retryFailedMessage(message, confirm)
}

const isLong = (text: string) => countCodePoints(text) > longTextThreshold

function isSendable({ notice, sending }: Messaging, conv: string) {
  const { files, text } = sending.composers.of(conv).snapshot()
  // A long text counts as one file more: 104 attachments may go alone or with short words, but
  // with a long text they make 105 and are refused.
  const isTooMuch = isPrivateAiChat(conv) && files.length + (isLong(text.trim()) ? 1 : 0) > mostPrivateFiles
  if (isTooMuch) notice.showImNotice(`${tr('文件一次最多')} ${mostPrivateFiles}`)
  return !isTooMuch && (text.trim() !== '' || files.length > 0)
}

/** What it travels as. */
function partsOf(conv: string, { files, text: typed, textId }: Written, long?: TrayItem): OutgoingPart[] {
  const text = typed.trim()
  const words: OutgoingPart[] = text && !long ? [{ id: textId, body: text }] : []
  const items = fileParts(long ? [...files, long] : files)
  // A long text stands last among the files, and words come before them only in a private AI chat.
  return isPrivateAiChat(conv) ? [...words, ...items] : [...items, ...words]
}

/** A text that is too long for a message travels as a file. */
function fileOf({ notice, sending, surroundings }: Messaging, key: string, text: string) {
  const name = longTextFileName(surroundings.clock.now())
  // The leading byte order mark lets programs that open the file recognise UTF-8.
  const file = new File(['\ufeff', text], name, { type: 'text/plain;charset=utf-8' })
  notice.showImNotice(tr('消息超长,已转成文件发送:') + name)
  const item: TrayItem = { key, file, thumb: '' }
  return { item, isKept: sending.files.add(key, file) }
}

function fileParts(items: readonly TrayItem[]): OutgoingPart[] {
  const images = items.filter(({ file }) => isImageAttachment(file))
  const markers = imageBatchMarkers(images.length, randomId())
  return items.map((item) => {
    const { file, key } = item
    // Markers go by place among the images: for photo, PDF, photo the places are 0, none and 1, as
    // the PDF's index of -1 finds nothing.
    const batch = markers[images.indexOf(item)]
    const body = {
      fileId: localFileId(key),
      name: file.name,
      size: attachmentSize(file),
      ...(batch && { batch }),
    }
    return { id: key, type: 'file', body: JSON.stringify(body) }
  })
}
