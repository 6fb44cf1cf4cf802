import { createHmac, randomBytes } from 'node:crypto'
import type { Account } from './account.ts'

const proofOf = (serial: string, secret: string) =>
  createHmac('sha256', secret).update(serial).digest('base64')

/** The same for all tokens that one sign-in has had. */
export const signInOf = (token: string) => token.split('&')[1]?.split('.')[0]

export type TokenCheck =
  | { account: Account }
  /** `known`: the token was good once. */
  | { refused: 'auth' | 'password_changed'; known: boolean }

/**
 * Bearer tokens. A token proves itself, so that a phone stays signed in when the sandbox starts anew; it ends
 * with the password that it was issued for.
 */
export class Tokens {
  readonly #ended = new Set<string>()
  readonly #deleted = new Set<string>()

  constructor(private readonly accounts: ReadonlyMap<string, Account>) {}

  /** `former`: the token of the same sign-in that this one replaces. */
  issue(account: Account, former?: string) {
    const signIn = former === undefined ? randomBytes(6).toString('hex') : signInOf(former)
    const serial = `${signIn}.${randomBytes(6).toString('hex')}`
    return `${encodeURIComponent(account.name)}&${serial}&${proofOf(serial, account.secret)}`
  }

  end(token: string) {
    this.#ended.add(token)
  }

  endAllOf(account: Account) {
    this.#deleted.add(account.name)
  }

  check(token: string): TokenCheck {
    const [name = '', serial = '', proof = ''] = token.split('&')
    if (this.#ended.has(token)) return { refused: 'auth', known: true }
    const isNamed = (other: string) => encodeURIComponent(other) === name
    const account = [...this.accounts.values()].find((candidate) => isNamed(candidate.name))
    if (!account) return { refused: 'auth', known: [...this.#deleted].some(isNamed) }
    if (proof === proofOf(serial, account.secret)) return { account }
    const former = [...account.ended].find(([secret]) => proof === proofOf(serial, secret))
    return { refused: former?.[1] ?? 'auth', known: former !== undefined }
  }
}
