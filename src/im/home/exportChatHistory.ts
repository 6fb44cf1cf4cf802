/*
 * Collects a chat page by page from the relay, turns it into plain text and hands it to the phone
 * as a file, telling the user by notices how it goes. exportChatHistory leads: readHistory fetches
 * backwards from the newest message, beginText says where a shortened history starts, and
 * historyText joins the head with a line for each message. Saving comes last, after reading has
 * ended without an error, so a failed page leaves no file behind.
 */
import { saveFileFromBase64 } from '#files/phone/smallFiles.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { peopleNames } from '#people/contacts/names.ts'
import { orgDirectoryFor } from '#people/organisations/OrgDirectoryStore.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type ImMessage, readMessages } from '#shared/im/messages.ts'
import { messageExportLine } from '#shared/im/previews.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import type { Messaging } from '../data/Messaging.ts'
import { shownRows } from '../data/threads/stretch.ts'
import { historyFileName } from './historyFileName.ts'

const pageSize = 50
/**
 * With 50 messages to a page this limits an export to 10,000 of them.
 */
const mostPages = 200

interface Chat {
  conv: string
  title: string
  isFileTransfer: boolean
}

/** Writes all that the relay still has of a chat into a text file, and hands that to the phone. */
export async function exportChatHistory(ctl: MultiNodeController, messaging: Messaging, chat: Chat) {
  const { notice, signIn } = messaging
  notice.showImNotice(tr('正在导出…'))
  const found = await readHistory(signIn, chat.conv)
  if (!found) return
  if ('error' in found) return notice.showImNotice(found.error)
  // Loaded only when a chat is exported; if that fails, no file is written rather than one with
  // unprepared texts.
  const reading = await import('#markdown/messageForPeople.ts').catch(() => undefined)
  if (!reading) return notice.showImNotice(tr('操作失败'))
  const { distinctNameOf } = peopleNames(contactsFor(ctl).snapshot(), orgDirectoryFor(ctl).snapshot().orgs)
  const begin = beginText(found)
  const text = historyText(chat, found.messages.map(reading.messageForPeople), distinctNameOf, begin)
  try {
    await saveFileFromBase64(
      bytesToBase64(new TextEncoder().encode(text)),
      historyFileName(chat.title),
      'text/plain',
    )
  } catch (error) {
    if (isShareCancelled(error)) return notice.withdraw(tr('正在导出…'))
    return notice.showImNotice(errorMessage(error))
  }
  notice.showImNotice(begin ?? tr('已导出'))
}

interface History {
  /** Oldest first. */
  messages: ImMessage[]
  /** There are older ones. */
  isCut: boolean
}

/** Where it begins, unless that is where the chat does. */
function beginText({ isCut, messages: [first] }: History) {
  if (!isCut || !first) return undefined
  const time = new Date(first.at).toLocaleString()
  return fillPlaceholders(tr('已导出 {time} 起的消息，更早的不在内'), { time })
}

/** A part of it alone would pass for the whole, so one page that fails ends everything. */
export async function readHistory(
  { ask }: Pick<Messaging['signIn'], 'ask'>,
  conv: string,
): Promise<History | { error: string } | undefined> {
  const pages: ImMessage[][] = []
  // So high a bound makes the first page the newest one; from then on each page ends below the
  // oldest seq of the page before.
  let before = Number.MAX_SAFE_INTEGER
  for (;;) {
    const query = new URLSearchParams({ conv, before: String(before), limit: String(pageSize) })
    const reply = await ask('GET', `/app/im/pull?${query}`)
    if (!reply) return undefined
    if (!reply.ok) return { error: reply.error || tr('操作失败') }
    const sent = Array.isArray(reply.ok.messages) ? reply.ok.messages : []
    // This is reply 201, whose messages are not kept: it only tells whether there is anything
    // older. shownRows gets all pages at once, since a withdrawal can stand on another page than
    // the message it concerns.
    if (pages.length === mostPages) return { messages: shownRows(pages.flat()), isCut: sent.length > 0 }
    const page = readMessages(sent)
    // Pages arrive newest first, so each goes in front of those already there to keep the oldest
    // at the beginning.
    pages.unshift(page)
    const first = page[0]?.seq
    // A short page is the last one. Without a readable message there is no seq to go on from, and
    // a first seq that doesn't go down would ask for the same stretch again.
    if (sent.length < pageSize || first === undefined || first >= before)
      return { messages: shownRows(pages.flat()), isCut: false }
    before = first
  }
}

export function historyText(
  { title, isFileTransfer }: Omit<Chat, 'conv'>,
  messages: readonly ImMessage[],
  nameOf: (account: string) => string,
  begin?: string,
) {
  return [
    `${tr('聊天记录导出')} · ${title} · ${new Date().toLocaleString()}`,
    tr(
      isFileTransfer
        ? '说明:服务器消息保留 90 天、文件 3 天,过期自动清理 —— 长期留档请定期导出。'
        : '说明:服务器消息保留 90 天、文件 7 天,过期自动清理 —— 长期留档请定期导出。',
    ),
    ...(begin === undefined ? [] : [begin]),
    '',
    ...messages.map((message) => messageExportLine(message, nameOf, tr)),
  ].join('\n')
}
