import { hindrancesOf } from '../../core/endpoint.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, flag, number, object, oneOf, optional, record, ShapeError, text } from '../../core/shape.ts'
import { disturbanceOf, type Frame } from '../../relay/phone.ts'

export const linkOrders: Orders = {
  /** Breaks the phones' sockets off, and new ones for so many milliseconds. */
  cut: order(
    object({ ...whose, ms: optional(count) }),
    ({ account, ms = 0 }, world) => world.relay.cut(accountOf(world, account), world.clock.now() + ms),
    { 'Cut the relay for 10 s': { ms: 10_000 } },
  ),

  /** Loses everything that the relay would send in the next milliseconds. What phones send still arrives. */
  silence: order(
    object({ ...whose, ms: count }),
    ({ account, ms }, world) => {
      disturbanceOf(accountOf(world, account)).silentUntil = world.clock.now() + ms
    },
    { 'Lose all answers for 30 s': { ms: 30_000 } },
  ),

  /** Loses everything that phones send in the next milliseconds. What the relay sends still arrives. */
  deafness: order(
    object({ ...whose, ms: count }),
    ({ account, ms }, world) => {
      disturbanceOf(accountOf(world, account)).deafUntil = world.clock.now() + ms
    },
    { 'Lose all questions for 30 s': { ms: 30_000 } },
  ),

  /** Sends each frame to the phones twice, or once again. */
  stutter: order(
    object({ ...whose, on: flag }),
    ({ account, on }, world) => {
      disturbanceOf(accountOf(world, account)).stutters = on
    },
    { 'Say everything twice': { on: true }, 'Say everything once': { on: false } },
  ),

  /** Makes each frame to the phones late by so many milliseconds. */
  delay: order(
    object({ ...whose, ms: count }),
    ({ account, ms }, world) => {
      disturbanceOf(accountOf(world, account)).delay = ms
    },
    { 'Slow network': { ms: 1500 }, 'Fast network': { ms: 0 } },
  ),

  /**
   * Loses the next answers to one kind of request, which is carried out, or makes them late; with an error it is
   * refused. It is named as the sandbox's tables do: "POST /app/oa/orgs/:org/rename".
   */
  hinder: order(
    object({ ...whose, request: text, times: optional(count), ms: optional(count), error: optional(text) }),
    ({ account, request, times = 1, ...effect }, world) => {
      if (!world.services.endpoints[request]) throw new ShapeError(`there is no endpoint ${request}`)
      hindrancesOf(accountOf(world, account)).push({ request, times, ...effect })
    },
  ),

  /** Puts the relay's clock ahead of the machine's. */
  clock: order(
    object({ hours: number }),
    ({ hours }, { clock }) => {
      clock.ahead = hours * 3_600_000
    },
    { Tomorrow: { hours: 24 }, Today: { hours: 0 } },
  ),

  /** What a computer answers to the question whether these phones may connect. */
  approval: order(
    object({ ...whose, answer: oneOf('approved', 'pending', 'denied') }),
    ({ account: name, answer }, world) => {
      const account = accountOf(world, name)
      account.approval = answer
      world.relay.push(account, { t: answer })
      world.relay.sendHosts(account)
    },
    {
      'Let the phone wait for consent': { answer: 'pending' },
      'Turn the phone away': { answer: 'denied' },
      'Let the phone in': { answer: 'approved' },
    },
  ),

  /** Sends any frame to the account's phones. */
  push: order(object({ ...whose, frame: record }), ({ account, frame }, world) =>
    world.relay.push(accountOf(world, account), frame as Frame),
  ),
}
