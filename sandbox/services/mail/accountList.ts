/*
 * Keeps the mail accounts that one person's devices share, and the manual server profiles that go
 * with them. Every change carries the version that it started from and an id of its own: a stale
 * version is declined, and a repeated id gets the first answer again. Devices catch up by asking
 * for what changed after a revision they know. Secrets travel sealed with the account's key and
 * are opened here only to check that they belong to the mailbox they are sent for.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { seal, unseal } from '../../core/cipher.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import {
  anyText,
  count,
  digits,
  flag,
  object,
  oneOf,
  optional,
  orNull,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

/**
 * Capital letters are refused because these ids are keys of maps, where two spellings would be two
 * entries.
 */
export const uuid: Reader<string> = (value, name) => {
  if (/^[\da-f]{8}-[\da-f]{4}-[1-8][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/.test(text(value, name)))
    return String(value)
  throw new ShapeError(`${name} must be a UUID in small letters`)
}

const envelope = object({ v: oneOf(1), alg: oneOf('A256GCM'), iv: text, ciphertext: text })
const config = object({
  email: text,
  label: optional(text),
  providerHint: optional(text),
  icon: optional(record),
})

type Envelope = ReturnType<typeof envelope>
type Config = ReturnType<typeof config>

/**
 * The version counts the changes of this account, the revision is the list's count at the latest
 * of them. If A is written, then B, then A again, A has version 2 and revision 3, and B has
 * version 1 and revision 2.
 */
interface MailAccount {
  id: string
  version: number
  revision: number
  config: Config | null
  credentialEnvelope: Envelope | null
  deleted: boolean
}

interface Profile {
  email: string
  version: number
  envelope: Envelope | null
}

/**
 * The cipher works on one string, with a dot between iv and ciphertext, while an envelope carries
 * the two apart. sealed() splits what is joined here.
 */
const opened = (account: Account, { iv, ciphertext }: Envelope) =>
  unseal(account.key, `${iv}.${ciphertext}`).message

function sealed(account: Account, message: Record<string, unknown>): Envelope {
  const [iv = '', ciphertext = ''] = seal(account.key, { message }).split('.')
  return { v: 1, alg: 'A256GCM', iv, ciphertext }
}

/** The mail accounts of one person, as all their devices share them. */
class MailAccountList {
  revision = 0
  readonly accounts = new Map<string, MailAccount>()
  readonly profiles = new Map<string, Profile>()
  /** Answers to changes by their ids: whoever repeats one gets its answer again. */
  readonly #answers = new Map<string, object>()

  constructor(private readonly account: Account) {}

  /**
   * A change that throws leaves no answer behind, so it can be tried again under the same id.
   * Accounts and profiles share these ids, and a known id gets its old answer whatever the new
   * request says.
   */
  once<Answer extends object>(mutationId: string, change: () => Answer): Answer {
    const answer = this.#answers.get(mutationId) ?? change()
    this.#answers.set(mutationId, answer)
    return answer as Answer
  }

  write(id: string, baseVersion: number, next: Pick<MailAccount, 'config' | 'credentialEnvelope'>) {
    const former = this.accounts.get(id)
    // An unknown account counts as version 0, so the first write must name 0 and makes version 1.
    const version = former?.version ?? 0
    // Checked before the version, so a device with old knowledge learns that the account is gone
    // and not merely changed. A deleted id can't be used again.
    if (former?.deleted) throw new Decline(409, 'The account is deleted', 'mail_account_tombstoned')
    if (baseVersion !== version)
      throw new Decline(409, 'The account has changed', 'mail_account_conflict', { currentVersion: version })
    // Counted only once nothing can be declined any more, so a refused write doesn't move the
    // revision.
    const revision = ++this.revision
    // Without a config the row stays as deleted instead of leaving the map. Otherwise the other
    // devices would never hear of the deletion.
    this.accounts.set(id, { id, version: version + 1, revision, ...next, deleted: next.config === null })
    return { ok: true, id, version: version + 1, revision }
  }

  /** Adds or changes an account as another device of this person would. */
  put(
    email: string,
    credential: string,
    more: Omit<Partial<Config>, 'email'> = {},
    id: string = randomUUID(),
  ) {
    // Takes the current version as its base, so it meets no conflict. Label and icon are carried
    // over unless new ones are given.
    const former = this.accounts.get(id)
    const { icon, label } = former?.config ?? {}
    return this.write(id, former?.version ?? 0, {
      config: { ...(label && { label }), ...(icon && { icon }), ...more, email },
      credentialEnvelope: sealed(this.account, { v: 1, id, email, credential }),
    })
  }

  remove(email: string) {
    // Deleted accounts have no config, so they don't match and aren't written a second time.
    for (const { id, version, config } of [...this.accounts.values()])
      if (config?.email === email) this.write(id, version, { config: null, credentialEnvelope: null })
  }
}

export const mailAccountsOf = stateOf((account: Account) => new MailAccountList(account))

const credentialPayload = object({ v: oneOf(1), id: text, email: text, credential: text })
const server = object({
  host: text,
  port: count,
  encryption: oneOf('tls', 'starttls', 'none'),
  username: text,
})
const profilePayload = object({
  kind: oneOf('tovra.mail.manual-profile.v1'),
  id: text,
  email: text,
  profile: object({ imap: server, smtp: server, imapPassword: text, smtpPassword: text }),
})

/** What is sealed for the devices of an account must open with its key and speak of the very mailbox. */
function check(
  account: Account,
  read: Reader<{ id: string; email: string }>,
  { id, email, envelope: given }: { id: string; email: string; envelope: Envelope },
) {
  const payload = read(opened(account, given), 'what the envelope holds')
  if (payload.id !== id || payload.email !== email)
    throw new ShapeError('the envelope holds the secret of another mailbox')
}

function profileOf(account: Account, id = ''): Profile {
  const { accounts, profiles } = mailAccountsOf(account)
  const email = accounts.get(id)?.config?.email
  if (!email) throw new Decline(404, 'There is no such mail account', 'mail_account_not_found')
  // An account without a profile has version 0, which the first change must name. A deleted
  // account never gets this far, since its address went with its config.
  return profiles.get(id) ?? { email, version: 0, envelope: null }
}

export const accountListEndpoints: Endpoints = {
  'GET /account/mail-accounts': signedIn({ query: object({ after: digits }) }, ({ account, query }) => {
    const { revision, accounts } = mailAccountsOf(account)
    // Whoever starts, or knows more than the relay, gets the whole list.
    const reset = query.after === 0 || query.after > revision
    // With revision 7, asking after 5 gives the accounts last changed at 6 or 7, and asking after
    // 9 gives all. Deleted ones are included either way.
    const changed = [...accounts.values()].filter((one) => reset || one.revision > query.after)
    return { revision, accounts: changed, reset }
  }),

  'PUT /account/mail-accounts/:id': signedIn(
    {
      body: object({
        baseVersion: count,
        mutationId: uuid,
        config: orNull(config),
        credentialEnvelope: orNull(envelope),
        deleted: flag,
      }),
    },
    ({ account, path, body: { baseVersion, mutationId, deleted, ...next } }) => {
      const id = uuid(path.id, 'the id')
      const { config: shared, credentialEnvelope } = next
      // The three must agree: deleted means that both are null, and not deleted means that both
      // are there.
      if (deleted !== (shared === null) || deleted !== (credentialEnvelope === null))
        throw new ShapeError('only a deleted account has neither config nor secret')
      if (shared && credentialEnvelope)
        check(account, credentialPayload, { id, email: shared.email, envelope: credentialEnvelope })
      const list = mailAccountsOf(account)
      // The version is compared inside once(). Outside, a repeat of a successful change would be
      // declined, because that change has already raised the version.
      return list.once(mutationId, () => list.write(id, baseVersion, next))
    },
  ),

  'GET /account/mail-accounts/:id/manual-profile': signedIn({}, ({ account, path }) =>
    profileOf(account, path.id),
  ),

  'PUT /account/mail-accounts/:id/manual-profile': signedIn(
    { body: object({ email: anyText, version: count, envelope: orNull(envelope) }) },
    ({ account, path, body, header }) => {
      const list = mailAccountsOf(account)
      return list.once(uuid(header('idempotency-key'), 'idempotency-key'), () => {
        const { email, version } = profileOf(account, path.id)
        if (body.email !== email) throw new ShapeError('the address is not that of the account')
        if (body.version !== version)
          throw new Decline(409, 'The servers have changed', 'mail_account_conflict', {
            currentVersion: version,
          })
        // Without an envelope there is nothing to check. The profile is then emptied, and its
        // version still goes up.
        if (body.envelope) check(account, profilePayload, { id: path.id!, email, envelope: body.envelope })
        const entry = { email, version: version + 1, envelope: body.envelope }
        list.profiles.set(path.id!, entry)
        return entry
      })
    },
  ),
}
