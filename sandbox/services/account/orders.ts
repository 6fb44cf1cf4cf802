import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { kindPeers } from '../../core/plain.ts'
import { count, flag, object, oneOf, optional, text } from '../../core/shape.ts'

let made = 0

export const accountOrders: Orders = {
  /** An account of its own for a test, with the usual computers or without any. */
  account: order(
    object({
      name: optional(text),
      password: optional(text),
      computers: optional(flag),
      phone: optional(text),
      google: optional(flag),
      bindRequired: optional(flag),
      suggestQuickLogin: optional(flag),
      escrow: optional(flag),
      regime: optional(oneOf('mainland', 'overseas')),
      credits: optional(count),
    }),
    (traits, world) => {
      const name = traits.name ?? `user${++made}-${Date.now().toString(36)}`
      const password = traits.password ?? `secret-${name}`
      const account = world.addAccount(name, password, traits.computers === false ? [] : undefined)
      if (traits.phone) account.phone = { number: traits.phone }
      account.googleLinked = traits.google ?? false
      account.bindRequired = traits.bindRequired ?? false
      account.suggestQuickLogin = traits.suggestQuickLogin ?? false
      account.escrow = traits.escrow ?? true
      account.regime = traits.regime ?? 'mainland'
      account.credits = traits.credits ?? account.credits
      return { username: account.name, password }
    },
  ),

  /** Changes the password as another device would: tokens are refused from now on. */
  password: order(
    object({ ...whose, password: text }),
    ({ account: name, password }, world) => {
      const account = accountOf(world, name)
      account.changePassword(password)
      world.relay.signOut(account, 'password_changed')
    },
    { 'Change the password to sandbox-new': { password: 'sandbox-new' } },
  ),

  /** Lets computers and relay do what real ones may: `{ thinksMs: 20000 }`. */
  plain: order(
    object({
      ...whose,
      thinksMs: optional(count),
      lagMs: optional(count),
      storesLate: optional(flag),
      losesUnbegun: optional(flag),
      renames: optional(flag),
    }),
    ({ account: name, ...plain }, world) => {
      accountOf(world, name).plain = { ...kindPeers, ...plain }
    },
    {
      'Think for 20 s': { thinksMs: 20_000 },
      'Plain peers': {
        thinksMs: 20_000,
        lagMs: 3000,
        storesLate: true,
        losesUnbegun: true,
        renames: true,
      },
      'Kind peers': {},
    },
  ),

  /** Ends every token that was issued so far, without a new password. */
  expire: order(object(whose), ({ account: name }, world) => {
    const account = accountOf(world, name)
    account.endTokens()
    world.relay.signOut(account, 'auth')
  }),

  credits: order(object({ ...whose, credits: count }), ({ account: name, credits }, world) => {
    const account = accountOf(world, name)
    account.credits = credits
    world.relay.push(account, { t: 'models-changed' })
  }),

  /** Puts new terms in force, for every account of this sandbox. */
  terms: order(object({ version: text }), ({ version }, world) => {
    world.consentVersion = version
  }),
}
