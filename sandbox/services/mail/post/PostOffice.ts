import { randomBytes } from 'node:crypto'
import { cast } from '../../../core/cast.ts'
import { ShapeError } from '../../../core/shape.ts'
import { stateOf } from '../../../core/stateOf.ts'
import type { World } from '../../../core/world.ts'
import { hostileLetters } from './hostileLetters.ts'
import { addressOf, ordinaryLetter } from './letters.ts'
import { type Address, Mailbox } from './Mailbox.ts'

/**
 * Part of every secret here, passwords and tokens alike. The played phone looks for it wherever the app writes or
 * sends something in the clear.
 */
const secretMark = 'sandboxmailcode'
export const usualPassword = `${secretMark}1`

const hour = 3_600_000

/** Domains whose servers a phone finds by itself; those of any other have to be entered by hand. */
const knownDomains = ['163.com', '126.com', 'qq.com', 'gmail.com', 'outlook.com', 'icloud.com', 'yahoo.com']

interface ServerAddress {
  host: string
  port: number
  encryption: 'tls' | 'starttls' | 'none'
}

const domainOf = (email: string) => email.slice(email.indexOf('@') + 1)

export const serversOf = (email: string): { imap: ServerAddress; smtp: ServerAddress } => ({
  imap: { host: `imap.${domainOf(email)}`, port: 993, encryption: 'tls' },
  smtp: { host: `smtp.${domainOf(email)}`, port: 465, encryption: 'tls' },
})

export const isDiscovered = (email: string) => knownDomains.includes(domainOf(email))

type Provider = 'gmail' | 'outlook'

/** What somebody allowed an app to do with a mailbox, until they take it back. */
interface Grant {
  email: string
  provider: Provider
  refreshToken: string
  accessTokens: Map<string, number>
}

/** All mail servers, one world for everybody. */
export class PostOffice {
  readonly #mailboxes = new Map<string, Mailbox>()
  #grants: Grant[] = []
  /** Pictures that somebody fetched, by address. */
  readonly fetchedImages: string[] = []
  /** For how long an access token is good. */
  tokenMs = hour

  constructor(private readonly now: () => number) {
    for (const { username, name } of cast) this.open({ name, address: addressOf(username) }, 60)
    const demo = cast[0].name
    this.open({ name: demo, address: addressOf('demo') }, 3200, true)
    this.open({ name: demo, address: 'demo@outlook.com' }, 1200, true)
    this.open({ name: demo, address: 'demo@gmail.com' }, 400)
    this.open({ name: demo, address: 'demo@juniper-mail.cn' }, 90)
  }

  /** Makes a mailbox with so many mails, or replaces the one that was there. */
  open(owner: Address, mails: number, hostile = false) {
    const mailbox = new Mailbox(owner, usualPassword, (made) => this.#fill(made, mails, hostile))
    this.#mailboxes.set(owner.address, mailbox)
    return mailbox
  }

  #fill({ folder, owner }: Mailbox, mails: number, hostile: boolean) {
    const now = this.now()
    const ago = (count: number) => now - count * 5.3 * hour
    const tricks = hostile ? hostileLetters(owner, (at) => ago(4.5 + 2 * at)) : []
    for (let left = mails; left > 0; left--) {
      const trick = left % 2 === 0 ? tricks[left / 2 - 2] : undefined
      if (trick) folder('INBOX')!.add(trick, ago(left + 0.5), true)
      folder('INBOX')!.add(ordinaryLetter(left, owner, ago(left)), ago(left), left < 4 || left % 17 === 0)
    }
    for (let left = Math.ceil(mails / 20); left > 0; left--) {
      const [other = owner] = ordinaryLetter(left, owner, 0).from
      const letter = { ...ordinaryLetter(left + 3, other, ago(left * 9)), from: [owner] }
      folder('Sent')!.add(letter, ago(left * 9), false)
    }
    folder('Junk Email')!.add(ordinaryLetter(6, owner, ago(3)), ago(3), true)
    folder('Archive')!.add(ordinaryLetter(11, owner, ago(900)), ago(900), false)
  }

  find = (email: string) => this.#mailboxes.get(email.trim().toLowerCase())

  get(email: string) {
    const mailbox = this.find(email)
    if (!mailbox) throw new ShapeError(`there is no mailbox ${email}`)
    return mailbox
  }

  /** Addresses that sign in on a page of this provider. */
  addressesAt = (provider: Provider) =>
    [...this.#mailboxes.keys()].filter((email) => email.endsWith(`@${provider}.com`))

  allow(email: string, provider: Provider) {
    const grant: Grant = { email, provider, refreshToken: newToken(), accessTokens: new Map() }
    this.#grants.push(grant)
    return this.#secretOf(grant)
  }

  /** Takes a refresh token once: the next one comes with the answer. */
  renew(refreshToken: string) {
    const grant = this.#grants.find((one) => one.refreshToken === refreshToken)
    if (!grant) return undefined
    grant.refreshToken = newToken()
    return this.#secretOf(grant)
  }

  /** Ends everything that was allowed with this token, or for an address. */
  disallow(wanted: { refreshToken?: string; email?: string }) {
    this.#grants = this.#grants.filter(
      ({ refreshToken, email }) => refreshToken !== wanted.refreshToken && email !== wanted.email,
    )
  }

  #secretOf({ provider, refreshToken, accessTokens }: Grant) {
    const accessToken = newToken()
    const now = this.now()
    const expiresAt = now + this.tokenMs
    accessTokens.set(accessToken, expiresAt)
    return {
      kind: 'tovra.mail.oauth.v1',
      provider,
      accessToken,
      refreshToken,
      expiresAt,
      clientId: 'sandbox-client',
      ...(provider === 'outlook' && { tenant: 'common' }),
      updatedAt: now,
      scope: provider === 'outlook' ? 'Mail.ReadWrite Mail.Send' : 'https://mail.google.com/',
    }
  }

  /** Whose mailbox an access token opens. */
  openedBy(accessToken: string) {
    const grant = this.#grants.find(({ accessTokens }) => (accessTokens.get(accessToken) ?? 0) > this.now())
    return grant && this.find(grant.email)
  }

  /** Lets a password or an access token in. */
  signsIn(mailbox: Mailbox, secret: string) {
    return secret === mailbox.password || this.openedBy(secret) === mailbox
  }
}

const newToken = () => `${secretMark}-${randomBytes(24).toString('base64url')}`

export const postOfficeOf = stateOf((world: World) => new PostOffice(world.clock.now))
