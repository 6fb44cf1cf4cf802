import { assistantOf } from './assistant/assistantOf.ts'
import { Past } from './assistant/history/past.ts'
import { mainSessionId } from './assistant/session.ts'
import { claimWorkspace } from './cloud.ts'
import { receiveMessage } from './messaging.ts'
import { disturbanceOf, type Frame } from './relay/phone.ts'
import { count, flag, object, oneOf, optional, type Reader, record, ShapeError, text } from './shape.ts'
import type { World } from './world.ts'

export const demo = { username: 'demo', password: 'sandbox-demo' }

interface Action {
  read: Reader<unknown>
  run(order: never, world: World): unknown
}

const action = <Order>(read: Reader<Order>, run: (order: Order, world: World) => unknown): Action => ({
  read,
  run,
})

/** Whom an order is about: the demo account when none is named. */
const whose = { account: optional(text) }
const which = { ...whose, device: text }

let made = 0

/** What tests and the page at /sandbox can make happen. */
const actions: Record<string, Action> = {
  /** An account of its own for a test, with the usual computers or without any. */
  account: action(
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
    (order, world) => {
      const name = order.name ?? `user${++made}-${Date.now().toString(36)}`
      const password = order.password ?? `secret-${name}`
      const account = world.addAccount(name, password, order.computers === false ? [] : undefined)
      if (order.phone) account.phone = { number: order.phone }
      account.googleLinked = order.google ?? false
      account.bindRequired = order.bindRequired ?? false
      account.suggestQuickLogin = order.suggestQuickLogin ?? false
      account.escrow = order.escrow ?? true
      account.regime = order.regime ?? 'mainland'
      account.credits = order.credits ?? account.credits
      return { username: account.name, password }
    },
  ),

  /** Takes a computer off the line or back on it. */
  online: action(object({ ...which, online: flag }), (order, world) =>
    computerOf(world, order.account, order.device).change({ online: order.online }),
  ),

  rename: action(object({ ...which, name: text }), (order, world) =>
    computerOf(world, order.account, order.device).change({ name: order.name }),
  ),

  /** Lets a computer answer a method with this error, or carry it out again when none is given. */
  refuse: action(object({ ...which, method: text, error: optional(text) }), (order, world) => {
    const { refusals } = computerOf(world, order.account, order.device)
    if (order.error) refusals.set(order.method, order.error)
    else refusals.delete(order.method)
  }),

  /** Breaks the phones' sockets off, and new ones for so many milliseconds. */
  cut: action(object({ ...whose, ms: optional(count) }), (order, world) =>
    world.relay.cut(accountOf(world, order.account), world.clock.now() + (order.ms ?? 0)),
  ),

  /** Loses everything that the relay would send in the next milliseconds. What phones send still arrives. */
  silence: action(object({ ...whose, ms: count }), (order, world) => {
    disturbanceOf(accountOf(world, order.account)).silentUntil = world.clock.now() + order.ms
  }),

  /** Makes each frame to the phones late by so many milliseconds. */
  delay: action(object({ ...whose, ms: count }), (order, world) => {
    disturbanceOf(accountOf(world, order.account)).delay = order.ms
  }),

  /** What a computer answers to the question whether these phones may connect. */
  approval: action(
    object({ ...whose, answer: oneOf('approved', 'pending', 'denied') }),
    ({ account: name, answer }, world) => {
      const account = accountOf(world, name)
      account.approval = answer
      world.relay.push(account, { t: answer })
      world.relay.sendHosts(account)
    },
  ),

  /** Changes the password as another device would: tokens are refused from now on. */
  password: action(object({ ...whose, password: text }), (order, world) => {
    const account = accountOf(world, order.account)
    account.changePassword(order.password)
    world.relay.signOut(account, 'password_changed')
  }),

  /** Ends every token that was issued so far, without a new password. */
  expire: action(object(whose), (order, world) => {
    const account = accountOf(world, order.account)
    account.endTokens()
    world.relay.signOut(account, 'auth')
  }),

  /** Lets a contact write to the account. */
  message: action(object({ ...whose, from: text, text }), (order, world) =>
    receiveMessage(world, accountOf(world, order.account), order.from, order.text),
  ),

  /** Sends any frame to the account's phones. */
  push: action(object({ ...whose, frame: record }), (order, world) =>
    world.relay.push(accountOf(world, order.account), order.frame as Frame),
  ),

  /** Puts so many exchanges in front of what a computer's assistant and the user said to each other. */
  past: action(object({ ...which, exchanges: count }), (order, world) => {
    const assistant = assistantOf(computerOf(world, order.account, order.device))
    const main = assistant.find(mainSessionId)!
    const past = new Past('longer', world.clock.now() - 90 * 86_400_000)
    for (let n = 1; n <= order.exchanges; n++) past.user(`第 ${n} 问`).reply(`第 ${n} 答`)
    main.startOver([...past.messages, ...main.messages])
    assistant.changed(main)
  }),

  credits: action(object({ ...whose, credits: count }), (order, world) => {
    const account = accountOf(world, order.account)
    account.credits = order.credits
    world.relay.push(account, { t: 'models-changed' })
  }),

  /** Gives the account an assistant in the cloud. */
  cloud: action(object(whose), (order, world) =>
    claimWorkspace(accountOf(world, order.account), world).row(),
  ),

  /** Puts new terms in force, for every account of this sandbox. */
  terms: action(object({ version: text }), ({ version }, world) => {
    world.consentVersion = version
  }),
}

export const actionNames = Object.keys(actions)

/** Carries out `{ action, … }`; throws a `ShapeError` for an order that it doesn't understand. */
export function control(world: World, order: unknown): unknown {
  const { action: name, ...rest } = record(order, 'order')
  const known = Object.hasOwn(actions, String(name)) ? actions[String(name)] : undefined
  if (!known) throw new ShapeError(`action must be one of ${actionNames.join(', ')}`)
  return known.run(known.read(rest, String(name)) as never, world)
}

function accountOf(world: World, name = demo.username) {
  const account = world.accounts.get(name.toLowerCase())
  if (!account) throw new ShapeError(`there is no account ${name}`)
  return account
}

function computerOf(world: World, name: string | undefined, device: string) {
  const computer = accountOf(world, name).computers.find((candidate) => candidate.device === device)
  if (!computer) throw new ShapeError(`there is no computer ${device}`)
  return computer
}
