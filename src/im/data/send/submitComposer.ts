import { aiConsentAccepted, ensureAiConsent } from '#account/consent/aiConsent.ts'
import { tr } from '#i18n/locale.ts'
import { attachmentSize, isImageAttachment } from '#media/picker/handles/attachments.ts'
import { inTime } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import { colleagueOfAccount, isGroupChat, isPrivateAiChat } from '#shared/im/conversationIds.ts'
import { imageBatchMarkers } from '#shared/im/fileBodies.ts'
import { longTextFileName, longTextThreshold } from '#shared/im/longText.ts'
import { mentionedAccounts, mentionsAgent, type Person } from '#shared/im/mentions.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { Messaging } from '../Messaging.ts'
import type { ChatComposer, TrayItem, Written } from './composer/ChatComposer.ts'
import { localFileId } from './files/OutgoingFiles.ts'
import type { OutgoingPart } from './outgoing.ts'

const peopleWithinMs = 8000
const mostMentions = 20
const mostPrivateFiles = 104

const underWay = new WeakSet<ChatComposer>()

/**
 * Sends what is written in a conversation. `people` are those who can be mentioned in a group, or will be once they are
 * loaded. The composer is free for the next message as soon as this one shows in the conversation.
 */
export async function submitComposer(
  messaging: Messaging,
  conv: string,
  people: readonly Person[] | Promise<readonly Person[]> = [],
) {
  const { notice, sending, signIn } = messaging
  const composer = sending.composers.of(conv)
  if (underWay.has(composer)) return
  underWay.add(composer)
  let taken: Written | undefined
  try {
    const outgoing = await partsOf(messaging, conv, people).finally(() => underWay.delete(composer))
    if (!outgoing) return
    taken = outgoing.written
    composer.take(taken)
    await sending.send(conv, outgoing.parts, taken.quote)
  } catch (error) {
    notice.show(errorMessage(error))
  } finally {
    // What the outbox has got doesn't come back.
    if (taken && signIn.isCurrent()) composer.putBack(taken)
  }
}

/** What the composer's content travels as, if it may be sent. */
async function partsOf(
  messaging: Messaging,
  conv: string,
  people: readonly Person[] | Promise<readonly Person[]>,
): Promise<{ parts: OutgoingPart[]; written: Written } | undefined> {
  const { notice, sending, signIn, surroundings } = messaging
  const composer = sending.composers.of(conv)
  if (composer.isLoading) await composer.ready
  const written = composer.written()
  const { files, textId } = written
  const text = written.text.trim()
  if (!text && !files.length) return
  const mayMention = isGroupChat(conv) && text.includes('@')
  const mentionable = mayMention
    ? await inTime(surroundings.clock, peopleWithinMs, Promise.resolve(people), [])
    : []
  if (!aiConsentAccepted() && mentionsAgent(text, mentionable) && !(await ensureAiConsent())) return
  const items = [...files]
  const isLong = countCodePoints(text) > longTextThreshold
  if (isLong) items.push(await fileOf(messaging, textId, text))
  if (isPrivateAiChat(conv) && items.length > mostPrivateFiles) {
    notice.show(`${tr('文件一次最多')} ${mostPrivateFiles}`)
    return
  }
  const mentions = mentionedMembers(text, mentionable, signIn.me)
  const words: OutgoingPart[] = text && !isLong ? [{ id: textId, body: text, mentions }] : []
  const parts = isPrivateAiChat(conv) ? [...words, ...fileParts(items)] : [...fileParts(items), ...words]
  return { parts, written }
}

/** The people whom the relay tells that they are mentioned. */
const mentionedMembers = (text: string, people: readonly Person[], me: string) =>
  mentionedAccounts(text, people)
    .filter((account) => account !== me && colleagueOfAccount(account) === undefined)
    .slice(0, mostMentions)

/** A text that is too long for a message travels as a file. */
async function fileOf(
  { notice, sending, surroundings }: Messaging,
  key: string,
  text: string,
): Promise<TrayItem> {
  const name = longTextFileName(surroundings.clock.now())
  const file = new File(['\ufeff', text], name, { type: 'text/plain;charset=utf-8' })
  await sending.files.add(key, file)
  notice.show(tr('消息超长,已转成文件发送:') + name)
  return { key, file, thumb: '' }
}

function fileParts(items: readonly TrayItem[]): OutgoingPart[] {
  const images = items.filter(({ file }) => isImageAttachment(file))
  const markers = imageBatchMarkers(images.length, randomId())
  return items.map((item) => {
    const { file, key } = item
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
