/*
 * Lets the sandbox play four in a row against an account. It seats the opponent in the room,
 * starts the game if it still waits, and hooks into `onChange` to think after each change. All its
 * changes go through `change`, so the host's phone hears of them like those of a person.
 */
import type { Account } from '../../core/account.ts'
import { ShapeError } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { change, roomsOf } from './rooms.ts'
import { findApp, ownMiniAppsOf } from './state.ts'

const columns = 7
const height = 6
const thinkingMs = 900

/** Takes the free seat in somebody's latest game and drops a piece anywhere whenever it is their turn. */
export function joinFourInARow(world: World, host: Account, opponent: Account) {
  const app = findApp('four-in-a-row')!
  // A map keeps the order of insertion, so the last match is the room created latest.
  const room = [...roomsOf(world).values()].findLast(
    ({ appId, players }) => appId === app.id && players.some(({ account }) => account === host),
  )
  if (!room) throw new ShapeError(`${host.name} has no game of four in a row`)
  change(world, room, () => {
    room.join({ account: opponent, playerId: ownMiniAppsOf(opponent).playerIdIn(app), name: opponent.name })
  })
  if (room.status === 'waiting') change(world, room, () => room.start())

  // Other changes, such as a new slot, may come while it waits; without this flag each would bring
  // another move.
  let isThinking = false
  const think = async () => {
    const { status, turn, you } = room.viewOf(opponent)
    if (isThinking || status !== 'playing' || turn !== you || you < 0) return
    isThinking = true
    await world.clock.wait(thinkingMs)
    isThinking = false
    // Fetched anew after the wait. A payload is the column of a piece, so a column found six times
    // is full; if all are, `column` is undefined and no move follows.
    const { moves } = room.viewOf(opponent)
    const open = Array.from({ length: columns }, (_, column) => column).filter(
      (column) => moves.filter(({ payload }) => payload === column).length < height,
    )
    const column = open[Math.floor(Math.random() * open.length)]
    if (column !== undefined) change(world, room, () => room.move(you, column))
  }
  room.onChange = () => void think()
  // Called once by hand, as it may be the opponent's turn already.
  room.onChange()
  return { code: room.code }
}
