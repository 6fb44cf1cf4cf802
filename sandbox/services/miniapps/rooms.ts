/*
 * Keeps the open rooms of each world by code and lets apps act in them through one endpoint. A
 * request is checked for its launch and permission, then finds its room, acts inside `change` and
 * answers with the room as the caller sees it. `change` compares versions to decide whether
 * players are told, and it drops rooms that have ended or emptied. The computer opponent uses
 * `change` as well, so pushes and clean-up are the same for both.
 */
import { randomInt } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import {
  anything,
  count,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  type Reader,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { computersRegion } from '../../relay/relay.ts'
import { Room } from './Room.ts'
import { expectPermission } from './runs.ts'
import { runIn } from './state.ts'

/**
 * Leaves out 0, 1, I, L, O and U, which are easily misread or misheard. There are capitals only,
 * since a given code is capitalised before the lookup.
 */
const letters = '23456789ABCDEFGHJKMNPQRSTVWXYZ'
export const roomsOf = stateOf((_: World) => new Map<string, Room>())

const newCode = () => Array.from({ length: 8 }, () => letters[randomInt(letters.length)]).join('')

const ops = [
  'create',
  'join',
  'poll',
  'start',
  'move',
  'state',
  'slot',
  'deal',
  'signal',
  'end',
  'leave',
] as const

/** The phone sends an app's parameters on as they are; whether they make sense is between the app and the relay. */
const request = object({
  launchId: text,
  op: oneOf(...ops),
  ...Object.fromEntries(
    'code seats turnBased name since payload value state expectedVersion items perSeat remainder'
      .split(' ')
      .map((key) => [key, anything]),
  ),
})

/** What an app got wrong is told to the app. */
function given<Value>(reader: Reader<Value>, params: Record<string, unknown>, name: string): Value {
  try {
    return reader(params[name], name)
  } catch (error) {
    // Only shape errors become a 422 with a code; anything else passes through unchanged.
    throw error instanceof ShapeError ? new Decline(422, error.message, 'invalid_params') : error
  }
}

type Params = Record<string, unknown>

interface Place {
  room: Room
  seat: number
  params: Params
}

/** What somebody who sits in a room can do there. */
const actions: Record<string, (place: Place) => void> = {
  // Does nothing itself, but the caller's seat is looked up before any action, so outsiders are
  // declined here too.
  poll: () => {},
  start: ({ room }) => room.start(),
  // A missing payload becomes null, because JSON would drop an undefined field from the move.
  move: ({ room, seat, params }) => room.move(seat, params.payload ?? null),
  state: ({ room, params }) =>
    room.setState(params.state ?? null, given(optional(count), params, 'expectedVersion')),
  slot: ({ room, seat, params }) => room.setSlot(seat, params.value ?? null),
  deal: ({ room, params }) =>
    room.deal(
      given(listOf(anything), params, 'items'),
      given(count, params, 'perSeat'),
      given(optional(flag), params, 'remainder') ?? false,
    ),
  end: ({ room }) => room.end(),
}

export const miniAppRoomEndpoints: Endpoints = {
  'POST /app/miniapps/:app/room': signedIn({ body: request }, (visit) => {
    const { launchId, op, ...params } = visit.body as { launchId: string; op: string } & Params
    const { own, app } = runIn(visit, launchId)
    expectPermission(app, 'multiplayer')
    const { account, world } = visit
    const rooms = roomsOf(world)
    const sitDown = (room: Room) => {
      const name = given(optional(text), params, 'name') ?? ''
      room.join({ account, playerId: own.playerIdIn(app), name: name.slice(0, 24) })
    }

    // Creating goes round `change`: nobody else sits there yet who would have to be told. The
    // answer already has version 2, as sitting down counts as a change.
    if (op === 'create') {
      const seats = given(optional(count), params, 'seats') ?? 2
      if (seats < 2 || seats > 8) throw new Decline(422, 'A room has 2 to 8 seats', 'invalid_params')
      const room = new Room(app.id, newCode(), seats, given(optional(flag), params, 'turnBased') ?? false)
      rooms.set(room.code, room)
      sitDown(room)
      return room.viewOf(account)
    }

    const room = rooms.get(given(text, params, 'code').toUpperCase())
    // A room of another app is answered like one that doesn't exist.
    if (room?.appId !== app.id) throw new Decline(404, 'There is no such room', 'room_not_found')
    // Only prepared here, because `change` must note the version before anything happens.
    const act = () => {
      // These three have no entry in `actions`, and create has returned above, so the lookup below
      // finds one for every remaining op.
      if (op === 'join') sitDown(room)
      else if (op === 'leave') room.leave(account)
      else if (op === 'signal') sendSignal(visit, room, params.payload ?? null)
      else actions[op]!({ room, seat: room.seatOf(account), params })
    }
    change(world, room, act)
    // After leaving, the caller still gets a view, with `you` as -1 and an empty hand.
    return room.viewOf(account, given(optional(count), params, 'since'))
  }),
}

/** Carries out what somebody does in a room, and tells all who sit there. */
export function change(world: World, room: Room, act: () => void) {
  const before = room.version
  act()
  // Must come before the players are told, since a missing room is what turns the news into
  // "closed".
  if (room.status === 'ended' || room.players.length === 0) roomsOf(world).delete(room.code)
  if (!roomsOf(world).has(room.code)) tellPlayers(world, room, { event: 'closed' })
  else if (room.version > before) {
    tellPlayers(world, room, { event: 'changed', version: room.version })
    // Comes after the push, so that players hear of this change before an opponent answers it.
    room.onChange()
  }
}

function sendSignal({ account, world }: Pick<SignedInVisit, 'account' | 'world'>, room: Room, data: unknown) {
  // Declines whoever has no seat, which is why the player below is sure to be found.
  const seat = room.seatOf(account)
  const { playerId } = room.players.find((player) => player.account === account)!
  // Reaches everyone seated, the sender included, and isn't stored: a later poll won't show it.
  tellPlayers(world, room, { event: 'signal', seat, playerId, data })
}

/**
 * `players` is read at this moment, so somebody who has just left gets no frame.
 */
function tellPlayers(world: World, { appId, code, players }: Room, event: Record<string, unknown>) {
  const frame = { t: 'miniapp-room', appId, code, ...event }
  for (const { account } of players) world.relay.push(account, frame, computersRegion)
}
