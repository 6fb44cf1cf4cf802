import { passwordOf } from './cast.ts'
import { optional, type Reader, record, ShapeError, text } from './shape.ts'
import type { World } from './world.ts'

/** The account that orders are about unless they name another one. */
export const demo = { username: 'demo', password: passwordOf('demo') }

export interface Order {
  read: Reader<unknown>
  run(order: never, world: World): unknown
  /** What the page at /sandbox offers as buttons, by their labels. */
  buttons: Record<string, object>
}

/** `{ action: 'rename', … }`: what reads its fields and carries it out. */
export type Orders = Record<string, Order>

export const order = <Fields>(
  read: Reader<Fields>,
  run: (order: Fields, world: World) => unknown,
  buttons: Record<string, NoInfer<Fields>> = {},
): Order => ({ read, run, buttons: buttons as Record<string, object> })

/** Whom an order is about: the demo account when none is named. */
export const whose = { account: optional(text) }
/** And which of their computers. */
export const which = { ...whose, device: text }

/** Carries out `{ action, … }`; throws a `ShapeError` for an order that it doesn't understand. */
export function control(world: World, given: unknown): unknown {
  const { orders } = world.services
  const { action: name, ...rest } = record(given, 'order')
  const known = Object.hasOwn(orders, String(name)) ? orders[String(name)] : undefined
  if (!known) throw new ShapeError(`action must be one of ${Object.keys(orders).join(', ')}`)
  return known.run(known.read(rest, String(name)) as never, world)
}

export function accountOf(world: World, name = demo.username) {
  const account = world.accounts.get(name.toLowerCase())
  if (!account) throw new ShapeError(`there is no account ${name}`)
  return account
}

export function computerOf(world: World, name: string | undefined, device: string) {
  const computer = accountOf(world, name).computers.find((candidate) => candidate.device === device)
  if (!computer) throw new ShapeError(`there is no computer ${device}`)
  return computer
}
