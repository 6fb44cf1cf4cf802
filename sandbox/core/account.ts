import { createHash } from 'node:crypto'
import type { Computer } from '../computer/computer.ts'
import { kindPeers, type PlainPeers } from './plain.ts'
import { ShapeError } from './shape.ts'

/** How the relay treats a phone that connects: lets it in, waits for a computer's consent, or turns it away. */
export type Approval = 'approved' | 'pending' | 'denied'

export interface PhoneNumber {
  /** With its country code: "+8613800138000". */
  number: string
  /** Proven to be the user's, yet no way to sign in. */
  verifiedOnly?: boolean
}

/** One person's account: what the relay knows of them, with the computers that belong to it. */
export class Account {
  /** Opens everything that passes between this account's phones and computers; the same after a restart. */
  readonly key: Buffer
  readonly computers: Computer[] = []
  /** Those that run at the relay's. */
  readonly inCloud: Computer[] = []
  /** Computers that were removed: a phone may not know it yet. */
  readonly formerComputers = new Set<string>()
  /** Everything that its computers ever waited for, change by change. */
  readonly attentions: Record<string, unknown>[] = []
  approval: Approval = 'approved'
  /** How its computers and its relay behave where nothing is promised. */
  plain: PlainPeers = kindPeers
  credits = 12_850
  regime: 'mainland' | 'overseas' = 'mainland'
  phone?: PhoneNumber
  googleLinked = false
  appleLinked = false
  /** The account may do nothing until its owner has bound a phone number. */
  bindRequired = false
  suggestQuickLogin = false
  /** Nobody may sign in to it. */
  isDisabled = false
  /** The relay keeps a copy of the key, so that signing in without the password is enough to read everything. */
  escrow = true
  /** What its owner last said to the terms. */
  consent?: { version: string; accepted: boolean }
  /** When the user last proved who they are, in milliseconds. */
  signedInAt = 0
  /** What earlier tokens prove, and why they no longer count. */
  readonly ended = new Map<string, 'auth' | 'password_changed'>()
  #signOuts = 0

  constructor(
    /** The lower-cased user name. */
    readonly name: string,
    /** Empty for an account that has none. */
    public password: string,
  ) {
    this.key = createHash('sha256').update(`sandbox channel of ${name}`).digest()
  }

  /** What the relay knows the account by, whatever it is called. */
  get id() {
    return `id-${this.name}`
  }

  /** None for a computer that is gone; one that never was is the phone's fault. */
  computerOf(device: string) {
    const computer = this.computers.find((candidate) => candidate.device === device)
    if (!computer && !this.formerComputers.has(device)) throw new ShapeError(`there is no computer ${device}`)
    return computer
  }

  /** What a token proves to know. */
  get secret() {
    return JSON.stringify([this.password, this.#signOuts])
  }

  changePassword(password: string) {
    this.ended.set(this.secret, 'password_changed')
    this.password = password
  }

  endTokens() {
    this.ended.set(this.secret, 'auth')
    this.#signOuts++
  }
}
