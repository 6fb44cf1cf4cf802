import { definedFields } from '#shared/definedFields.ts'
import { finiteNumber, isCount } from '#shared/records.ts'
import { htmlToPlainText } from '../../html/htmlToPlainText.ts'
import { prepareMailHtml } from '../../html/prepareMailHtml.ts'
import type { MailAttachmentFile, MailMessage } from '../mailRecords.ts'
import { bodyMaxLength, lineOf, textUpTo } from '../readPluginAnswers.ts'
import { type GraphClient, MobileGraphError } from './GraphClient.ts'
import type { GraphRow } from './graphIndex.ts'
import { peopleFrom, readGraphAttachment, senderFrom, timeFrom } from './graphValues.ts'

const attachmentMaxBytes = 8_388_608
/** The same in base64. */
const attachmentMaxLength = 11_184_812
const listPagesAtMost = 20
const endless = 'Attachment pagination exceeds its limit'
const listTexts = { endless, tooMany: endless, noList: 'Microsoft attachment list is invalid' }

export const graphPlaceOf = ({ graphId }: Pick<GraphRow, 'graphId'>) =>
  `/me/messages/${encodeURIComponent(graphId)}`

async function attachmentsOf(client: GraphClient, row: GraphRow) {
  const first = `${graphPlaceOf(row)}/attachments?$select=id,name,contentType,size,isInline&$top=50`
  const all: Record<string, unknown>[] = []
  for await (const entries of client.pages(first, listPagesAtMost, listTexts)) all.push(...entries)
  return all
}

export async function readGraphMail(client: GraphClient, row: GraphRow): Promise<MailMessage> {
  const mail = await client.get(
    `${graphPlaceOf(row)}?$select=subject,from,toRecipients,ccRecipients,replyTo,sentDateTime,internetMessageId,body,isRead,hasAttachments`,
  )
  const { contentType, content } = (mail.body ?? {}) as Record<string, unknown>
  const body = textUpTo(content, bodyMaxLength)
  // The service doesn't count pictures that stand in the text.
  const hasFiles = mail.hasAttachments === true || /\bcid:/i.test(body)
  const attachments = hasFiles ? await attachmentsOf(client, row) : []
  const html = textUpTo(contentType).toLowerCase() === 'html' ? prepareMailHtml(body) : undefined
  const { mailbox, uid, uidValidity } = row
  return {
    ...{ mailbox, uid, uidValidity, subject: lineOf(mail.subject) },
    from: senderFrom(mail.from),
    to: peopleFrom(mail.toRecipients),
    cc: peopleFrom(mail.ccRecipients),
    replyTo: peopleFrom(mail.replyTo),
    ...definedFields({ date: timeFrom(mail.sentDateTime), html }),
    messageId: textUpTo(mail.internetMessageId),
    text: html ? htmlToPlainText(html.html) : body,
    attachments: attachments.map(readGraphAttachment),
    unread: mail.isRead !== true,
    size: body.length,
  }
}

export const markGraphMailRead = (client: GraphClient, row: GraphRow) =>
  client.send('PATCH', graphPlaceOf(row), { isRead: true })

const tooLarge = () =>
  new MobileGraphError('ATTACHMENT_TOO_LARGE', 'Attachment exceeds the 8 MiB mobile limit')

export async function readGraphAttachmentFile(
  client: GraphClient,
  row: GraphRow,
  index: number,
): Promise<MailAttachmentFile> {
  if (!isCount(index) || index > 999) throw new MobileGraphError('INVALID_INPUT', 'Invalid attachment index')
  const listed = (await attachmentsOf(client, row))[index]
  const id = textUpTo(listed?.id)
  if (!listed || !id) throw new MobileGraphError('MESSAGE_NOT_FOUND', 'Attachment was not found')
  if ((finiteNumber(listed.size) ?? 0) > attachmentMaxBytes) throw tooLarge()
  const file = await client.get(`${graphPlaceOf(row)}/attachments/${encodeURIComponent(id)}`)
  const base64 = textUpTo(file.contentBytes, 16_777_216)
  if (file['@odata.type'] !== '#microsoft.graph.fileAttachment' || !base64)
    throw new MobileGraphError('INVALID_INPUT', 'This attachment type cannot be downloaded as a file')
  if (base64.length > attachmentMaxLength) throw tooLarge()
  const { filename, contentType, size } = readGraphAttachment(listed, index)
  return { filename, contentType, size, base64 }
}
