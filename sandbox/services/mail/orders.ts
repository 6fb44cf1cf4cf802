import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, flag, object, oneOf, optional, text } from '../../core/shape.ts'
import { mailAccountsOf } from './accountList.ts'
import { mailSignInsOf } from './oauth.ts'
import { plainLetter } from './post/letters.ts'
import { postOfficeOf } from './post/PostOffice.ts'

const provider = oneOf('gmail', 'outlook')

export const mailOrders: Orders = {
  /** Makes a mailbox, with the hostile mails among the others if wanted. */
  mailbox: order(
    object({ email: text, name: optional(text), mails: optional(count), hostile: optional(flag) }),
    ({ email, name = '', mails = 40, hostile }, world) => {
      const mailbox = postOfficeOf(world).open({ name, address: email }, mails, hostile)
      return { email, password: mailbox.password }
    },
  ),

  /** Adds a mailbox to somebody's list, as another device of theirs would. */
  mailAccount: order(
    object({ ...whose, email: text, label: optional(text), provider: optional(provider) }),
    ({ account, email, label, provider: signedInWith }, world) => {
      const office = postOfficeOf(world)
      const { password } = office.get(email)
      const secret = signedInWith ? JSON.stringify(office.allow(email, signedInWith)) : password
      return mailAccountsOf(accountOf(world, account)).put(email, secret, {
        ...(label && { label }),
        ...(signedInWith && { providerHint: signedInWith }),
      })
    },
    { 'Add a mailbox at 163': { email: 'demo@163.com' } },
  ),

  mailAccountGone: order(object({ ...whose, email: text }), ({ account, email }, world) =>
    mailAccountsOf(accountOf(world, account)).remove(email),
  ),

  /** Some mail comes in. */
  mailArrives: order(
    object({ email: text, from: optional(text), subject: text, text: optional(text) }),
    ({ email, from = 'lin@163.com', subject, text: body = subject }, world) => {
      const office = postOfficeOf(world)
      const { owner, folder } = office.get(email)
      const sentAt = world.clock.now()
      folder('INBOX')!.add(
        plainLetter(office.get(from).owner, [owner], { subject, text: body, sentAt }),
        sentAt,
        true,
      )
    },
    { 'Let a mail arrive': { email: 'demo@163.com', subject: '今晚几点？' } },
  ),

  /** What lies in a mailbox, newest first. */
  mailsIn: order(object({ email: text, folder: optional(text) }), ({ email, folder = 'INBOX' }, world) => ({
    mails: (postOfficeOf(world).get(email).folder(folder)?.mails ?? [])
      .slice(-50)
      .reverse()
      .map(({ subject, from, unread, content }) => ({
        subject,
        from: from[0]?.address,
        unread,
        text: content().text.slice(0, 2000),
      })),
  })),

  /**
   * The next so many requests for a mailbox end badly: with a code of the mail plug-in ("UNREACHABLE"), a status of
   * Microsoft's service ("429"), in "silence" or with a "lost" answer.
   */
  mailTrouble: order(
    object({
      email: text,
      code: text,
      message: optional(text),
      command: optional(text),
      times: optional(count),
    }),
    ({ email, code, message = code, times = 1, command }, world) => {
      postOfficeOf(world).get(email).troubles.push({ code, message, command, times })
    },
    {
      'Mail at 163 is unreachable': { email: 'demo@163.com', code: 'UNREACHABLE' },
      'Mail at 163 refuses the password': { email: 'demo@163.com', code: 'AUTH_FAILED' },
    },
  ),

  /** The server was set up anew: its mails have other numbers. */
  mailRenumbered: order(object({ email: text }), ({ email }, world) => {
    for (const folder of postOfficeOf(world).get(email).folders) folder.renumber()
  }),

  /** What an app was allowed to do with a mailbox ends, or lasts for so long at a time from now on. */
  mailSignIns: order(
    object({ end: optional(text), tokenMs: optional(count), missing: optional(provider) }),
    ({ end, tokenMs, missing }, world) => {
      const office = postOfficeOf(world)
      if (end) office.disallow({ email: end })
      if (tokenMs !== undefined) office.tokenMs = tokenMs
      if (missing) mailSignInsOf(world).missing.add(missing)
    },
  ),

  /** Pictures that were fetched for mails, by address. */
  mailImages: order(object({}), (_, world) => ({ urls: postOfficeOf(world).fetchedImages })),
}
