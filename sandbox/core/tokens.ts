import { createHmac, randomBytes } from 'node:crypto'
import type { Account } from './account.ts'

interface Claims {
  /** Whose it is. */
  sub: string
  /** The same for all tokens that one sign-in has had. */
  sid: string
  exp: number
}

const validMs = 30 * 24 * 3_600_000

const proofOf = (claims: string, secret: string) =>
  createHmac('sha256', secret).update(claims).digest('base64url')

function claimsOf(token: string): Partial<Claims> {
  try {
    return Object(JSON.parse(Buffer.from(token.split('.')[0] ?? '', 'base64url').toString()))
  } catch {
    return {}
  }
}

export const signInOf = (token: string) => claimsOf(token).sid

export type TokenCheck =
  | { account: Account }
  /** `known`: the token was good once. */
  | { refused: 'auth' | 'password_changed'; known: boolean }

/**
 * Bearer tokens: what they claim, a dot and the proof of it. A token proves itself, so that a phone stays signed in
 * when the sandbox starts anew; it ends with the password that it was issued for.
 */
export class Tokens {
  readonly #ended = new Set<string>()
  readonly #deleted = new Set<string>()
  /** Those of programs say nothing about themselves. */
  readonly #programs = new Map<string, () => Account>()
  /** No two tokens are alike. */
  #latest = 0

  constructor(private readonly accounts: ReadonlyMap<string, Account>) {}

  /** `former`: the token of the same sign-in that this one replaces. */
  issue(account: Account, former?: string) {
    const sid = (former !== undefined && signInOf(former)) || randomBytes(6).toString('hex')
    this.#latest = Math.max(this.#latest + 1, Date.now() + validMs)
    const claims: Claims = { sub: account.id, sid, exp: this.#latest }
    const text = Buffer.from(JSON.stringify(claims)).toString('base64url')
    return `${text}.${proofOf(text, account.secret)}`
  }

  /** All that a program needs to act for an account. */
  issueToProgram(accountOf: () => Account) {
    const token = `pbt_${randomBytes(24).toString('base64url')}`
    this.#programs.set(token, accountOf)
    return token
  }

  end(token: string) {
    this.#ended.add(token)
  }

  endAllOf(account: Account) {
    this.#deleted.add(account.id)
  }

  check(token: string): TokenCheck {
    if (this.#ended.has(token)) return { refused: 'auth', known: true }
    const program = this.#programs.get(token)
    if (program) return { account: program() }
    const [text = '', proof = ''] = token.split('.')
    const { sub = '' } = claimsOf(token)
    const account = [...this.accounts.values()].find(({ id }) => id === sub)
    if (!account) return { refused: 'auth', known: this.#deleted.has(sub) }
    if (proof === proofOf(text, account.secret)) return { account }
    const former = [...account.ended].find(([secret]) => proof === proofOf(text, secret))
    return { refused: former?.[1] ?? 'auth', known: former !== undefined }
  }
}
