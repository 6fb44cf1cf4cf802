/*
 * Answers the part of Microsoft Graph that the mail app uses, out of the mailboxes of the post
 * office. Each request first opens the mailbox that its access token allows, where a planned
 * trouble may refuse it, and then finds a folder by name or a mail by id. Reading turns the stored
 * mails into the service's JSON. Writing changes the mailbox itself: a draft is laid into Drafts,
 * and sending it delivers it and moves it to Sent.
 */
import { Decline, type Endpoints, open, type Visit } from '../../../core/endpoint.ts'
import { anyText, digits, listOf, object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import { plainLetter } from './letters.ts'
import type { Address, FolderName, Mail, Mailbox } from './Mailbox.ts'
import { postOfficeOf } from './PostOffice.ts'
import { deliver } from './servers.ts'

/** The played phone sends requests for the service's host here. */
const base = '/sandbox/graph/v1.0/me'
/**
 * Links to a next page carry the service's real address, as the app expects to follow them there.
 */
const host = 'https://graph.microsoft.com/v1.0/me'

const folders: Record<string, FolderName> = {
  inbox: 'INBOX',
  sentitems: 'Sent',
  drafts: 'Drafts',
  deleteditems: 'Deleted Items',
  junkemail: 'Junk Email',
  archive: 'Archive',
}

/** Opens the mailbox that the request's token allows; `command` names it for troubles. */
function mailboxOf({ world, header }: Visit<unknown, unknown>, command: string): Mailbox {
  // Ids here stay the same when a draft becomes a sent mail, which the service promises only for
  // immutable ids; a request that doesn't ask for them is therefore an error.
  if (header('prefer') !== 'IdType="ImmutableId"') throw new ShapeError('the ids must be immutable ones')
  const token = /^Bearer (\S+)$/.exec(header('authorization') ?? '')?.[1]
  if (!token) throw new ShapeError('no access token')
  const mailbox = postOfficeOf(world).openedBy(token)
  if (!mailbox) throw new Decline(401, 'Access token has expired or is not yet valid.')
  // Asking uses up one turn of the trouble, which is why the token is checked first. "429" becomes
  // 429 and is thrown; no trouble, or a code that isn't a number, gives NaN and the request goes
  // on.
  const status = Number(mailbox.troubleWith(command)?.code)
  // The cast only satisfies the type; the status is whatever number the trouble named.
  if (status) throw new Decline(status as 429, 'The request was refused.')
  return mailbox
}

const person = ({ name, address }: Address) => ({ emailAddress: { name, address } })
/**
 * A mail without a sending date shows null.
 */
const time = (at: number | undefined) => (at === undefined ? null : new Date(at).toISOString())

/**
 * The same fields come back whatever $select asks for.
 */
const listed = (mail: Mail) => ({
  id: mail.id,
  subject: mail.subject,
  from: mail.from[0] ? person(mail.from[0]) : null,
  toRecipients: mail.to.map(person),
  receivedDateTime: time(mail.arrivedAt),
  sentDateTime: time(mail.sentAt),
  bodyPreview: mail.snippet,
  isRead: !mail.unread,
})

function folderOf(visit: Visit<unknown, unknown>, command: string) {
  const name = folders[visit.path.folder ?? '']
  // An unknown folder name fails before the mailbox is opened, so it spends no trouble.
  const folder = name && mailboxOf(visit, command).folder(name)
  if (!folder) throw new ShapeError(`there is no folder ${visit.path.folder}`)
  return folder
}

/**
 * The path names no folder, so all are searched. The folder is returned too, because callers need
 * it to tell a draft or to remove the mail.
 */
function mailOf(visit: Visit<unknown, unknown>, command: string) {
  const mailbox = mailboxOf(visit, command)
  for (const folder of mailbox.folders) {
    const mail = folder.mails.find(({ id }) => id === visit.path.mail)
    if (mail) return { mail, folder, mailbox }
  }
  throw new Decline(404, 'The specified object was not found in the store.')
}

/**
 * The id is the position in the mail's list, such as enclosure-0 for the first, so it holds as
 * long as that list keeps its order.
 */
const enclosuresOf = ({ enclosures = [] }: Mail) =>
  enclosures.map(({ filename, contentType, size, inline = false }, at) => ({
    id: `enclosure-${at}`,
    name: filename,
    contentType,
    size,
    isInline: inline,
  }))

const recipients = listOf(object({ emailAddress: object({ address: text }) }))

export const graphEndpoints: Endpoints = {
  [`GET ${base}/mailFolders/:folder`]: open(
    { query: object({ $select: oneOf('totalItemCount,unreadItemCount') }) },
    (visit) => {
      const { mails, unread } = folderOf(visit, 'folder')
      return { totalItemCount: mails.length, unreadItemCount: unread }
    },
  ),

  [`GET ${base}/mailFolders/:folder/messages`]: open(
    {
      query: object({
        $top: digits,
        $orderby: oneOf('receivedDateTime desc'),
        $select: text,
        $skip: optional(digits),
      }),
    },
    (visit) => {
      const { $top, $skip = 0, $select, $orderby } = visit.query
      // Folders keep the oldest mail first; toReversed makes a copy, so the folder's own order
      // stays.
      const mails = folderOf(visit, 'messages').mails.toReversed()
      // With 120 mails and $top 50, the pages skip 0, 50 and 100; the last has no link, as 120 is
      // not above 150. A mail that arrives in between shifts the rest by one, so one mail is
      // served twice.
      const next = new URLSearchParams({ $top: `${$top}`, $orderby, $select, $skip: `${$skip + $top}` })
      return {
        value: mails.slice($skip, $skip + $top).map(listed),
        ...(mails.length > $skip + $top && {
          '@odata.nextLink': `${host}/mailFolders/${visit.path.folder}/messages?${next}`,
        }),
      }
    },
  ),

  [`GET ${base}/messages/:mail`]: open({ query: object({ $select: text }) }, (visit) => {
    const { folder, mail } = mailOf(visit, 'message')
    // Long contents are written only now. HTML is preferred where there is some, and inline
    // enclosures don't count as attachments.
    const { text: plain, html } = mail.content()
    return {
      ...listed(mail),
      ccRecipients: (mail.cc ?? []).map(person),
      replyTo: (mail.replyTo ?? []).map(person),
      internetMessageId: mail.messageId,
      body: { contentType: html === undefined ? 'text' : 'html', content: html ?? plain },
      hasAttachments: mail.enclosures?.some(({ inline }) => !inline) ?? false,
      isDraft: folder.path === 'Drafts',
    }
  }),

  [`PATCH ${base}/messages/:mail`]: open({ body: object({ isRead: oneOf(true) }) }, (visit) => {
    const { mail } = mailOf(visit, 'markRead')
    // The body can only say true, so a mail never becomes unread this way, and repeating it
    // changes nothing.
    mail.unread = false
    return listed(mail)
  }),

  [`GET ${base}/messages/:mail/attachments`]: open(
    { query: object({ $select: text, $top: digits }) },
    (visit) => ({ value: enclosuresOf(mailOf(visit, 'attachments').mail) }),
  ),

  [`GET ${base}/messages/:mail/attachments/:enclosure`]: open({}, (visit) => {
    const { mail } = mailOf(visit, 'attachment')
    // An unknown id gives -1, where no enclosure lies, and so ends in 404.
    const at = enclosuresOf(mail).findIndex(({ id }) => id === visit.path.enclosure)
    const enclosure = mail.enclosures?.[at]
    if (!enclosure) throw new Decline(404, 'The specified object was not found in the store.')
    return {
      ...enclosuresOf(mail)[at],
      '@odata.type': '#microsoft.graph.fileAttachment',
      contentBytes: enclosure.bytes().toString('base64'),
    }
  }),

  /** A mail that isn't finished lies among the drafts. */
  [`POST ${base}/messages`]: open(
    {
      body: object({
        subject: anyText,
        body: object({ contentType: oneOf('Text'), content: anyText }),
        toRecipients: recipients,
        ccRecipients: recipients,
      }),
    },
    (visit) => {
      const { subject, body, toRecipients, ccRecipients } = visit.body
      const mailbox = mailboxOf(visit, 'draft')
      const [to, cc] = [toRecipients, ccRecipients].map((people) =>
        people.map(({ emailAddress: { address } }) => ({ name: '', address })),
      )
      // One reading of the clock serves as both sending and arrival time.
      const sentAt = visit.world.clock.now()
      const letter = plainLetter(mailbox.owner, to!, { subject, text: body.content, cc: cc!, sentAt })
      const mail = mailbox.folder('Drafts')!.add(letter, sentAt, false)
      return Response.json({ ...listed(mail), isDraft: true }, { status: 201 })
    },
  ),

  /** Only a draft can be sent; under the same id it lies among the sent mails afterwards. */
  [`POST ${base}/messages/:mail/send`]: open({}, (visit) => {
    const { folder, mail, mailbox } = mailOf(visit, 'send')
    // This also stops a second send, since the first one moved the mail to Sent.
    if (folder.path !== 'Drafts') throw new Decline(400, 'The item is not a draft.')
    folder.remove(mail)
    const [to, cc] = [mail.to, mail.cc ?? []].map((people) => people.map(({ address }) => address))
    const { subject, content } = mail
    const letter = deliver(visit.world, mailbox, { to: to!, cc: cc!, subject, body: content().text })
    // Keeping the id lets the app find the sent mail by the one it knows; the number and messageId
    // are new.
    mailbox.folder('Sent')!.add(letter, visit.world.clock.now(), false, mail.id)
    // Checked once all is done: the mail has gone out, yet the app hears 503, and trying again
    // gives 400. A trouble for "send" strikes earlier, before anything is moved.
    if (mailbox.troubleWith('sent')) throw new Decline(503, 'Service unavailable')
    return new Response(null, { status: 202 })
  }),

  [`DELETE ${base}/messages/:mail`]: open({}, (visit) => {
    const { folder, mail } = mailOf(visit, 'delete')
    // The mail is gone for good and isn't laid into Deleted Items.
    folder.remove(mail)
    return new Response(null, { status: 204 })
  }),
}
