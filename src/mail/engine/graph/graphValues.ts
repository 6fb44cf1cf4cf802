import { definedFields } from '#shared/definedFields.ts'
import { countOf, isRecord, readRows } from '#shared/records.ts'
import { mailAddressText } from '../mailAddressText.ts'
import type { MailAddress, MailAttachment } from '../mailRecords.ts'
import { lineOf, textUpTo } from '../readPluginAnswers.ts'
import type { GraphRow } from './graphIndex.ts'

/** The folders of a mailbox, with the names under which the service knows them. */
export const graphWellKnownFolders = {
  INBOX: 'inbox',
  Sent: 'sentitems',
  Drafts: 'drafts',
  'Deleted Items': 'deleteditems',
  'Junk Email': 'junkemail',
  Archive: 'archive',
} as const

export const isServed = (mailbox: string): mailbox is keyof typeof graphWellKnownFolders =>
  Object.hasOwn(graphWellKnownFolders, mailbox)

export function timeFrom(value: unknown): number | undefined {
  const time = Date.parse(textUpTo(value))
  return Number.isNaN(time) ? undefined : time
}

function readPerson(value: unknown): MailAddress | undefined {
  const { emailAddress } = isRecord(value) ? value : {}
  const { name, address } = isRecord(emailAddress) ? emailAddress : {}
  const given = textUpTo(lineOf(address), 254)
  return given ? { name: lineOf(name), address: given } : undefined
}

export const peopleFrom = (value: unknown) => readRows(value, readPerson)

export const senderFrom = (value: unknown) => peopleFrom([value])

const shown = (people: readonly MailAddress[]) => textUpTo(people.map(mailAddressText).join(', '))

export function readGraphRow(
  value: Record<string, unknown>,
  place: { mailbox: string; uidValidity: number; uid: number },
): GraphRow {
  const times = { sentAt: timeFrom(value.sentDateTime), internalDate: timeFrom(value.receivedDateTime) }
  return {
    graphId: textUpTo(value.id),
    ...place,
    subject: lineOf(value.subject),
    from: shown(senderFrom(value.from)),
    to: shown(peopleFrom(value.toRecipients)),
    ...definedFields(times),
    size: 0,
    snippet: textUpTo(value.bodyPreview, 512),
    unread: value.isRead !== true,
  }
}

export const readGraphAttachment = (value: Record<string, unknown>, index: number): MailAttachment => ({
  index,
  filename: lineOf(value.name) || 'attachment',
  contentType: textUpTo(value.contentType) || 'application/octet-stream',
  size: countOf(value.size),
  inline: value.isInline === true,
  ...(textUpTo(value.contentId) && { contentId: textUpTo(value.contentId) }),
})
