/*
 * Plays the mail servers that a phone's plug-in talks to, and the hosts of the pictures in mails.
 * An order names a command, which is looked up in one table, passes the login checks, has its
 * parameters read and then runs on the mailbox found. Whatever a server would refuse is thrown as
 * Refused and turned into an ordinary answer at the end, while other errors go on to the caller.
 * Mailboxes, planned troubles and the list of fetched pictures live in the world's post office, so
 * nothing is kept here.
 */
import { type Orders, order } from '../../../core/order.ts'
import { png } from '../../../core/png.ts'
import {
  anyText,
  count,
  object,
  oneOf,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { plainLetter } from './letters.ts'
import type { Address, Folder, Mail, Mailbox } from './Mailbox.ts'
import { isDiscovered, postOfficeOf, serversOf } from './PostOffice.ts'

/** A mail server says no, in the words of the phone's mail plug-in. */
class Refused extends Error {
  constructor(
    readonly code: string,
    message = code,
  ) {
    super(message)
  }
}

interface Command {
  read: Reader<unknown>
  /**
   * With never as its parameter type, commands with different parameters fit into one table. The
   * price is a cast at the call, which holds because read and run of one entry were typed together
   * by command().
   */
  run(params: never, mailbox: Mailbox, world: World): unknown
}

const command = <Params>(
  read: Reader<Params>,
  run: (params: Params, mailbox: Mailbox, world: World) => unknown,
): Command => ({ read, run })

export const shown = (people: readonly Address[]) =>
  people.map(({ name, address }) => (name ? `${name} <${address}>` : address)).join(', ')

/**
 * An estimate that doesn't open the body, so listing headers stays cheap even for huge mails. A
 * snippet of 7 characters with 2,200 bytes of enclosures gives 900 + 63 + 2,200 = 3,163.
 */
const sizeOf = ({ snippet, enclosures = [] }: Mail) =>
  enclosures.reduce((sum, { size }) => sum + size, 900 + 9 * snippet.length)

const folderIn = (mailbox: Mailbox, path: string) => {
  const folder = mailbox.folder(path)
  if (!folder) throw new Refused('PROTOCOL_ERROR', 'Mail provider returned a protocol error')
  return folder
}

const place = { folder: text, uidValidity: count, uid: count }

function mailAt(
  mailbox: Mailbox,
  { folder, uidValidity, uid }: { folder: string; uidValidity: number; uid: number },
) {
  const found = folderIn(mailbox, folder)
  // Checked before the search, since a uid means something only together with its uidValidity;
  // otherwise an old number could hit a different mail.
  if (found.uidValidity !== uidValidity) throw new Refused('MAIL_UIDVALIDITY_CHANGED', 'Mailbox changed')
  const mail = found.mails.find((one) => one.uid === uid)
  if (!mail) throw new Refused('MESSAGE_NOT_FOUND', 'Message was not found')
  return mail
}

const describedFolder = (folder: Folder) => ({
  path: folder.path,
  count: folder.mails.length,
  unread: folder.unread,
  uidValidity: folder.uidValidity,
})

const draft = object({ to: text, cc: anyText, subject: anyText, body: anyText })

/**
 * Splits at Western and Chinese commas and semicolons and at line breaks, and drops empty pieces,
 * so a trailing separator adds no recipient.
 */
const addressesIn = (list: string) =>
  list
    .split(/[,;，；\n]/)
    .map((address) => address.trim())
    .filter(Boolean)

/** Brings a mail to those recipients who have a mailbox here, each address once. */
export function deliver(
  world: World,
  sender: Mailbox,
  { to, cc, subject, body }: { to: string[]; cc: string[]; subject: string; body: string },
) {
  const office = postOfficeOf(world)
  const now = world.clock.now()
  // Recipients with a mailbox here appear under their owner's name, others with a blank name and
  // the address as typed.
  const named = (address: string) => office.find(address)?.owner ?? { name: '', address }
  const letter = plainLetter(sender.owner, to.map(named), {
    subject,
    text: body,
    cc: cc.map(named),
    sentAt: now,
  })
  for (const address of new Set([...to, ...cc].map((one) => one.toLowerCase())))
    office.find(address)?.folder('INBOX')?.add(letter, now, true)
  return letter
}

const commands: Record<string, Command> = {
  folders: command(object({}), (_, mailbox) => ({ folders: mailbox.folders.map(describedFolder) })),

  /** The newest headers below a number. */
  headers: command(
    object({ folder: text, below: optional(count), limit: count }),
    ({ folder: path, below = Number.MAX_SAFE_INTEGER, limit }, mailbox) => {
      const { mails, uidValidity } = folderIn(mailbox, path)
      // Relies on mails being in ascending uid order. With uids 1 to 10, below 8 and limit 3, this
      // keeps 5, 6, 7, which are returned as 7, 6, 5; the next page then asks below 5. The filter
      // makes a new array, so the later reverse() leaves the folder's order alone.
      const wanted = mails.filter(({ uid }) => uid < below).slice(-limit)
      return {
        uidValidity,
        headers: wanted.reverse().map((mail) => ({
          uid: mail.uid,
          subject: mail.subject,
          from: shown(mail.from),
          to: shown(mail.to),
          sentAt: mail.sentAt,
          internalDate: mail.arrivedAt,
          size: sizeOf(mail),
          snippet: mail.snippet,
          unread: mail.unread,
        })),
      }
    },
  ),

  /** Whoever reads a mail has read it. */
  body: command(object(place), (params, mailbox) => {
    const mail = mailAt(mailbox, params)
    mail.unread = false
    const { text: plain, html } = mail.content()
    return {
      subject: mail.subject,
      from: mail.from,
      to: mail.to,
      cc: mail.cc ?? [],
      replyTo: mail.replyTo ?? [],
      date: mail.sentAt,
      messageId: mail.messageId,
      text: plain,
      ...(html !== undefined && {
        html: { html, remoteUrls: [], blockedRemote: 0, phoneImages: false },
      }),
      attachments: (mail.enclosures ?? []).map(({ bytes: _, inline = false, ...row }, index) => ({
        index,
        ...row,
        inline,
      })),
      size: sizeOf(mail),
    }
  }),

  enclosure: command(object({ ...place, index: count }), ({ index, ...at }, mailbox) => {
    // The index is the position that body gave the attachment in its list. A mail without
    // enclosures ends in the same refusal as an index out of range.
    const enclosure = mailAt(mailbox, at).enclosures?.[index]
    if (!enclosure) throw new Refused('MESSAGE_NOT_FOUND', 'Attachment was not found')
    const { bytes, filename, contentType, size } = enclosure
    return { filename, contentType, size, base64: bytes().toString('base64') }
  }),

  /** Only lets the phone in. */
  greet: command(object({}), () => undefined),

  send: command(draft, ({ to, cc, subject, body }, mailbox, world) => {
    // Keeps no copy for the sender; that takes a separate keepSent.
    deliver(world, mailbox, { to: addressesIn(to), cc: addressesIn(cc), subject, body })
  }),

  keepSent: command(draft, ({ to, cc, subject, body }, mailbox, world) => {
    const sentAt = world.clock.now()
    const [toPeople, ccPeople] = [to, cc].map((list) =>
      addressesIn(list).map((address) => ({ name: '', address })),
    )
    const letter = plainLetter(mailbox.owner, toPeople!, { subject, text: body, cc: ccPeople!, sentAt })
    folderIn(mailbox, 'Sent').add(letter, sentAt, false)
  }),
}

const login = object({
  email: text,
  secret: text,
  /** Missing where the phone finds it by itself. */
  server: optional(
    object({ host: text, port: count, encryption: oneOf('tls', 'starttls', 'none'), username: text }),
  ),
})

/**
 * These commands are checked against the smtp settings, all others against imap.
 */
const outgoing = new Set(['greet', 'send'])

/** Lets a phone in, or refuses it as a server with this name and port would. */
function connected(world: World, { email, secret, server }: ReturnType<typeof login>, name: string) {
  // The checks run in the order a real connection would fail: finding the host, reaching the port,
  // agreeing on encryption, and only then the login. A wrong host is thus reported as such even if
  // the password is wrong too.
  if (!server && !isDiscovered(email)) throw new Refused('MAIL_DNS_UNAVAILABLE', 'No mail server was found')
  const mailbox = postOfficeOf(world).find(server?.username ?? email)
  // Goes by the owner's address where a mailbox was found, so a differing username still leads to
  // that mailbox's servers.
  const expected = serversOf(mailbox?.owner.address ?? email)[outgoing.has(name) ? 'smtp' : 'imap']
  if (server && server.host !== expected.host)
    throw new Refused('MAIL_DNS_UNAVAILABLE', 'The server was not found')
  if (server && server.port !== expected.port)
    throw new Refused('UNREACHABLE', 'The server does not answer there')
  if (server && server.encryption !== expected.encryption)
    throw new Refused('TLS_UNSUPPORTED', 'The server wants another encryption')
  // An unknown mailbox and a wrong secret get the same answer.
  if (!mailbox || !postOfficeOf(world).signsIn(mailbox, secret))
    throw new Refused('AUTH_FAILED', 'The server refused the login')
  return mailbox
}

/** How the phone's mail plug-in reaches mail servers and the pictures in mails; the app itself never does. */
export const serverOrders: Orders = {
  mailServer: order(object({ login, command: text, params: record }), (given, world) => {
    // Object.hasOwn keeps inherited names such as toString from passing as commands.
    const wanted = Object.hasOwn(commands, given.command) ? commands[given.command] : undefined
    if (!wanted) throw new ShapeError(`mail servers don't know ${given.command}`)
    try {
      const trouble = postOfficeOf(world).find(given.login.email)?.troubleWith(given.command)
      // A trouble called lost waits until the command has run. A send then delivers its mail
      // although the phone is told that it failed, as when a connection breaks before the reply.
      if (trouble && trouble.code !== 'lost') throw new Refused(trouble.code, trouble.message)
      const mailbox = connected(world, given.login, given.command)
      // Read only after the login, so a phone with a wrong password hears of that first, whatever
      // its parameters are.
      const params = wanted.read(given.params, given.command)
      const answer = wanted.run(params as never, mailbox, world)
      if (trouble) throw new Refused('lost')
      return { answer: answer ?? {} }
    } catch (error) {
      // A ShapeError from reading the parameters also leaves here, as it is no server's refusal.
      if (!(error instanceof Refused)) throw error
      return { refused: error.code, message: error.message }
    }
  }),

  mailImage: order(object({ url: text }), ({ url }, world) => {
    // Noted before the refusal below, so fetchedImages also holds pictures that never arrived.
    postOfficeOf(world).fetchedImages.push(url)
    if (url.includes('/lost/')) return { refused: 'UNREACHABLE', message: 'The image could not be loaded' }
    // The url's length sets the blue part, so addresses of different lengths get different
    // pictures.
    const picture = png(120, 40, (x, y) => [200 - 60 * x, 170 + 50 * y, 150 + url.length])
    // One that says it is a picture of another kind.
    const type = url.endsWith('.gif') ? 'gif' : 'png'
    return { dataUrl: `data:image/${type};base64,${picture.toString('base64')}` }
  }),
}
