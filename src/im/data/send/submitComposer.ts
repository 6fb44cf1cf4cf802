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

type Mentionable = () => readonly Person[]

const underWay = new WeakSet<ChatComposer>()

/**
 * Sends what stands in a conversation's composer, which is free for the next message at once. `mentionable` gives the
 * people of a group as far as they are loaded.
 */
export async function submitComposer(
  messaging: Messaging,
  conv: string,
  mentionable: Mentionable = () => [],
) {
  const { notice, sending, signIn } = messaging
  const composer = sending.composers.of(conv)
  if (underWay.has(composer)) return
  underWay.add(composer)
  try {
    if (composer.isLoading) await composer.ready
    const isStillThere = sameChatOpen(messaging)
    const needsConsent = !aiConsentAccepted() && (await mentionsGroupAgent(messaging, conv, mentionable))
    // Whoever has gone on to another chat isn't asked there.
    if (needsConsent && !(isStillThere() && (await ensureAiConsent()) && isStillThere())) return
  } finally {
    underWay.delete(composer)
  }
  if (!isSendable(messaging, conv)) return
  const written = composer.take()
  let isSafe = false
  try {
    const parts = await partsOf(messaging, conv, written, mentionable())
    isSafe = await sending.queueChatMessage(conv, parts, written.quote)
  } catch (error) {
    notice.showImNotice(errorMessage(error))
  }
  if (isSafe) composer.consumeSentText(written)
  else if (signIn.isCurrent()) composer.putBack(written)
}

function sameChatOpen({ openChat }: Messaging) {
  const { conv } = openChat.snapshot()
  return () => openChat.snapshot().conv === conv
}

/** Whether what stands there mentions an AI colleague of the group, whose people are waited for. */
async function mentionsGroupAgent(
  { groups, sending, surroundings }: Messaging,
  conv: string,
  people: Mentionable,
) {
  const text = () => sending.composers.of(conv).snapshot().text
  if (!isGroupChat(conv) || !text().includes('@')) return false
  await inTime(surroundings.clock, peopleWithinMs, groups.of(conv).loadRoster(), false)
  return mentionsAgent(text(), people())
}

const isLong = (text: string) => countCodePoints(text) > longTextThreshold

function isSendable({ notice, sending }: Messaging, conv: string) {
  const { files, text } = sending.composers.of(conv).snapshot()
  const isTooMuch = isPrivateAiChat(conv) && files.length + (isLong(text.trim()) ? 1 : 0) > mostPrivateFiles
  if (isTooMuch) notice.showImNotice(`${tr('文件一次最多')} ${mostPrivateFiles}`)
  return !isTooMuch && (text.trim() !== '' || files.length > 0)
}

/** What it travels as. */
async function partsOf(
  messaging: Messaging,
  conv: string,
  { files, text: typed, textId }: Written,
  people: readonly Person[],
): Promise<OutgoingPart[]> {
  const text = typed.trim()
  const items = isLong(text) ? [...files, await fileOf(messaging, textId, text)] : files
  const mentions = isGroupChat(conv) ? mentionedMembers(text, people, messaging.signIn.me) : []
  const words: OutgoingPart[] = text && !isLong(text) ? [{ id: textId, body: text, mentions }] : []
  return isPrivateAiChat(conv) ? [...words, ...fileParts(items)] : [...fileParts(items), ...words]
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
  notice.showImNotice(tr('消息超长,已转成文件发送:') + name)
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
