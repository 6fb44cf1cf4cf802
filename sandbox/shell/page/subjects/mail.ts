/*
 * Runs the mail methods of the MailDirect plug-in. `execute` finds the method in a table, reads
 * its parameters, registers the request and hands it to a MailRun, which gets its login through a
 * callback. Requests under way sit in a map with an AbortController each, through which `cancel`
 * and `release` stop them. Passwords come from what the app hands over for a ticket, or else from
 * the accounts kept on this phone. Where servers can be entered by hand, the calls of
 * `manualServers` are added.
 */
import {
  anyText,
  count,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  orNull,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../../core/shape.ts'
import { KeptMail } from '../mail/KeptMail.ts'
import { MailRun } from '../mail/MailRun.ts'
import { type ManualAccount, ManualAccounts } from '../mail/ManualAccounts.ts'
import { fetchImage, type Login, type Profile } from '../mail/mailServers.ts'
import { watchForSecrets } from '../mail/secretWatch.ts'
import { askForServers, sealServers } from '../mail/serverForm.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

/**
 * In IMAP a UID counts only within its mailbox and UIDVALIDITY, so it takes all three to name one
 * mail.
 */
const place = { mailbox: text, uidValidity: count, uid: count }

/** What the app may ask of mail servers, and how. */
const methods: Record<string, { read: Reader<unknown>; run(run: MailRun, params: never): unknown }> = {
  'mail.mailboxes': { read: object({}), run: (run) => run.mailboxes() },
  'mail.messages': {
    read: object({ mailbox: text, limit: optional(count), cursor: optional(text) }),
    // `run` takes its parameters as never, so that methods with different parameters fit into one
    // table. `execute` casts whatever `read` returned, so the compiler won't notice when the
    // `read` and `run` of an entry drift apart.
    run: (run, params) => run.messages(params),
  },
  'mail.sync': {
    read: object({ mailboxes: optional(listOf(text)), older: optional(oneOf(true)) }),
    run: (run, params) => run.sync(params),
  },
  'mail.message': { read: object(place), run: (run, params) => run.message(params) },
  'mail.attachment': {
    read: object({ ...place, index: count }),
    run: (run, params) => run.attachment(params),
  },
  'mail.send': {
    read: object({
      outboxId: text,
      draft: object({ id: text, to: anyText, cc: anyText, subject: anyText, body: anyText }),
    }),
    run: (run, params) => run.send(params),
  },
  'mail.outbox': { read: object({}), run: (run) => run.outbox() },
  'mail.sentRetry': { read: object({ outboxId: text }), run: (run, params) => run.sentRetry(params) },
}

/**
 * `execute` goes on with `id` and `email` only; the other fields are just checked.
 */
const account = object({
  id: text,
  email: text,
  label: optional(text),
  providerHint: optional(text),
  icon: optional(record),
  localOnly: optional(flag),
  manual: optional(flag),
  deviceProfile: optional(oneOf(true)),
  authMethod: optional(oneOf('password', 'oauth2')),
  oauthProvider: optional(oneOf('gmail', 'outlook')),
})

type HandOff = (ticket: string, scope: string, accountId: string) => unknown

/** Takes what the app hands over for a ticket; nothing when the ticket isn't good. */
async function taken(ticket: string, scope: string | undefined, accountId: string) {
  // Form and scope are checked before the app's function is called.
  if (!/^[\da-f]{64}$/.test(ticket)) throw new ShapeError('a ticket has 64 hexadecimal digits')
  if (scope === undefined) throw new ShapeError('a ticket needs its scope')
  // Looked up at each call, so the app may put its function on the window after this module has
  // loaded.
  const { __tovraTakeMailProfile: take } = window as unknown as { __tovraTakeMailProfile?: HandOff }
  if (!take) throw new ShapeError('the app hands nothing over')
  // Null passes, and the callers take it as nothing handed over; anything else has to be a record.
  return orNull(record)(await take(ticket, scope, accountId), 'what is handed over')
}

/**
 * Mail over the phone's own connections. What the page's address says of it: "mailWindow=5000" (so many mails come at
 * a time) and "manualMail=on" or "off" (servers can be entered by hand, on Android unless told otherwise).
 */
export const mail: Subject = (phone) => {
  watchForSecrets()
  const kept = new KeptMail(phone.disk)
  const manual = new ManualAccounts(phone.disk)
  // Keyed by request ID. The account ID is kept beside it so that `release` can stop the runs of
  // one account.
  const running = new Map<string, { accountId: string; ending: AbortController }>()

  // Aborts the runs that the test picks. Their entries stay until the `finally` in `execute` takes
  // them out.
  const stop = (isMeant: (run: { accountId: string }, requestId: string) => boolean) => {
    for (const [requestId, run] of running)
      if (isMeant(run, requestId))
        run.ending.abort(new Refusal('Mail request cancelled', 'MAIL_DIRECT_CANCELLED'))
  }

  // The option wins over the platform, and any value but 'on' switches it off.
  const supportsManual =
    (phone.option('manualMail') ?? (phone.platform === 'android' ? 'on' : 'off')) === 'on'

  return {
    MailDirect: {
      execute: method(
        object({
          requestId: text,
          method: text,
          account,
          params: record,
          scope: optional(text),
          importTicket: optional(text),
        }),
        async ({ requestId, method: name, account: { id, email }, params, scope, importTicket }) => {
          // `hasOwn` keeps a name such as 'toString' from finding what every object inherits.
          const wanted = Object.hasOwn(methods, name) ? methods[name] : undefined
          if (!wanted) throw new ShapeError(`the mail plug-in doesn't know ${name}`)
          // Read before the request is registered, so bad parameters leave no entry behind.
          const read = wanted.read(params, name)
          // Two requests with one ID would share an entry, and the first to end would remove it
          // while the other still runs.
          if (running.has(requestId)) throw new ShapeError(`two requests are called ${requestId}`)
          const ending = new AbortController()
          // Nothing that can throw may come between this and the `try`, or the ID would stay
          // taken.
          running.set(requestId, { accountId: id, ending })
          let secrets: Promise<Partial<Profile> & { credential?: unknown }> | undefined
          const loginFor = async (kind: 'imap' | 'smtp'): Promise<Login> => {
            // Keeps the promise and not its result, so the ticket is used once even when the IMAP
            // and SMTP logins ask at the same time.
            secrets ??= (async () => {
              const handed = importTicket ? await taken(importTicket, scope, id) : undefined
              // What was handed over comes first. Without it the account kept under this scope and
              // ID counts, and without that an empty profile, which ends in AUTH_FAILED below.
              return handed ?? (await manual.find(scope ?? '', id))?.profile ?? {}
            })()
            // The computed key takes `imap` or `smtp` from the profile as the server.
            const { credential, imapPassword = '', smtpPassword = '', [kind]: server } = await secrets
            // A credential serves both kinds and goes without a server, so it is looked at before
            // the server is required.
            if (typeof credential === 'string') return { email, secret: credential }
            if (!server) throw new Refusal('There is no password for this account', 'AUTH_FAILED')
            return { email, secret: kind === 'imap' ? imapPassword : smtpPassword, server }
          }
          try {
            // The `await` matters: without it `finally` would run at once, and `cancel` could no
            // longer find the request.
            return await wanted.run(new MailRun(phone, kept, requestId, id, ending, loginFor), read as never)
          } finally {
            running.delete(requestId)
          }
        },
      ),
      cancel: method(object({ requestId: text }), ({ requestId }) => stop((_, id) => id === requestId)),
      release: method(object({ accountId: optional(text), clear: flag }), async ({ accountId, clear }) => {
        // Stops the runs before their kept mail is released. Without an account ID all of them are
        // meant.
        stop((run) => accountId === undefined || run.accountId === accountId)
        await kept.release(accountId, clear)
        // Accounts entered by hand go only when everything is cleared, not with a single account.
        if (clear && accountId === undefined) await manual.clear()
      }),
      remoteImage: method(object({ url: text }), ({ url }) => {
        if (!/^https?:\/\//i.test(url)) throw new ShapeError(`${url} is no address of an image`)
        return fetchImage(url)
      }),
      ...(supportsManual && manualServers(phone, manual)),
    },
  }
}

const request = object({
  id: optional(text),
  email: text,
  label: anyText,
  icon: optional(orNull(record)),
  scope: text,
  locale: oneOf('zh', 'en'),
  importTicket: optional(text),
  palette: optional(record),
})

const handedForExport = object({ exportKey: text, useLegacy: flag, profile: orNull(record) })

/** The phone's own form for servers, and the accounts that exist on this phone only. */
const manualServers = (phone: Phone, manual: ManualAccounts) => ({
  manualAccounts: method(object({ scope: text }), async ({ scope }) => ({
    supported: true,
    accounts: (await manual.all())
      .filter((one) => one.scope === scope)
      .map(({ scope: _, profile: __, ...row }) => row),
  })),

  configureManual: method(request, async ({ importTicket, scope, id = '', email, label, icon }) => {
    // Two ways lead on from here: with something handed over, the servers are sealed with its key
    // and returned without being stored; without a ticket they are stored on this phone.
    const known = await manual.find(scope, id)
    const handed = importTicket ? await taken(importTicket, scope, id) : undefined
    if (handed) {
      const { exportKey, useLegacy, profile } = handedForExport(handed, 'what is handed over')
      // The profile handed over fills the form. The one kept here does so only when there is none
      // and `useLegacy` is set.
      const former = (profile as Profile | null) ?? (useLegacy ? known?.profile : undefined)
      const entered = await askForServers(phone, email, former)
      return entered ? { id, sealed: await sealServers(entered, exportKey) } : { cancelled: true }
    }
    // Reached when a ticket brought nothing. Going on would store the account on the phone,
    // although the app had asked for it sealed.
    if (importTicket) throw new Refusal('The app has gone on', 'INVALID_INPUT')
    const profile = await askForServers(phone, email, known?.profile)
    if (!profile) return { cancelled: true }
    // A given ID is kept and an empty one gets a new UUID. It takes `||` here, because a missing
    // ID has become an empty text, which `??` would keep. An empty label or a missing icon leaves
    // no field behind.
    const entered: ManualAccount = {
      ...{ scope, id: id || crypto.randomUUID(), email, localOnly: true, profile },
      ...(label && { label }),
      ...(icon && { icon }),
    }
    await manual.put(entered)
    return { id: entered.id }
  }),

  restoreDiscovery: method(object({ scope: text, id: text }), ({ scope, id }) => manual.remove(scope, id)),
})
