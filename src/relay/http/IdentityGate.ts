import { onAppActiveChange } from '#platform/appLifecycle.ts'
import type { AccountIdentity } from '#shared/account/identity.ts'
import type { Changes } from '../changes.ts'
import type { HttpAuth } from '../link.ts'
import { onIdentityRequired } from './identityRequired.ts'
import { accountKeyOf } from './requests.ts'

interface GateController {
  readonly changes: Pick<Changes, 'subscribe'>
  readonly username: string
  readonly account: string
  identity: AccountIdentity | undefined
  httpAuth(): HttpAuth | null
  fetchHosted(): Promise<void>
  changed(): void
}

interface IdentityGateView {
  /** The user has to bind a phone number before going on. */
  open: boolean
  reason: string
  identity?: AccountIdentity
  /** The account is a member of another one. */
  subAccount: boolean
}

const needsIdentityBinding = (state: {
  signedIn: boolean
  latched: boolean
  bindRequired: boolean
  refused: boolean
}) => state.signedIn && !state.latched && (state.bindRequired || state.refused)

/** Knows whether the account may be used, from what the relay says of it and from what the relay refuses. */
export class IdentityGate {
  #view: IdentityGateView | undefined
  #refusal: { account: string; message: string } | undefined
  /** Keeps the gate closed after a binding until the relay has told the account's new state. */
  #latch: { account: string } | undefined
  #seenIdentity: AccountIdentity | undefined
  readonly #listeners = new Set<() => void>()

  constructor(
    private readonly ctl: GateController,
    private readonly watchActive = onAppActiveChange,
  ) {}

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    this.#seenIdentity = this.ctl.identity
    const stops = [
      this.ctl.changes.subscribe(this.#controllerChanged),
      onIdentityRequired(({ message }) => this.#refused(message)),
      this.watchActive((active) => {
        if (active && this.#signedInAs()) this.#refresh()
      }),
    ]
    return () => {
      this.#listeners.delete(listener)
      for (const stop of stops) stop()
    }
  }

  snapshot = (): IdentityGateView => {
    const { identity } = this.ctl
    const account = this.#signedInAs()
    const refusal = this.#refusal?.account === account ? this.#refusal : undefined
    const bindRequired = identity?.bindRequired === true
    const open = needsIdentityBinding({
      signedIn: account !== '',
      latched: this.#latch?.account === account,
      bindRequired,
      refused: refusal !== undefined,
    })
    const reason = (bindRequired && identity.reason) || refusal?.message || identity?.reason || ''
    const subAccount = account.includes(':')
    const last = this.#view
    const isSame =
      last?.open === open &&
      last.reason === reason &&
      last.identity === identity &&
      last.subAccount === subAccount
    if (isSame) return last
    this.#view = { open, reason, ...(identity && { identity }), subAccount }
    return this.#view
  }

  /** The user has bound a phone number; the account's new state comes along when the relay has told it. */
  async bound(identity?: AccountIdentity) {
    const latch = { account: this.#signedInAs() }
    this.#refusal = undefined
    this.#latch = latch
    if (identity) {
      this.ctl.identity = identity
      this.ctl.changed()
    }
    this.#tell()
    await this.ctl.fetchHosted().catch(() => {})
    if (this.#latch !== latch) return
    this.#latch = undefined
    this.#tell()
  }

  /** The account's name, empty while signed out. */
  #signedInAs = () => (this.ctl.httpAuth() ? accountKeyOf(this.ctl) : '')

  #refused(message: string) {
    const account = this.#signedInAs()
    if (!account) return
    this.#refusal = { account, message }
    this.#tell()
    this.#refresh()
  }

  #controllerChanged = () => {
    const { identity } = this.ctl
    if (identity !== this.#seenIdentity && identity && !identity.bindRequired) this.#refusal = undefined
    this.#seenIdentity = identity
    this.#tell()
  }

  #refresh() {
    this.ctl.fetchHosted().catch(() => {})
  }

  #tell() {
    for (const listener of this.#listeners) listener()
  }
}
