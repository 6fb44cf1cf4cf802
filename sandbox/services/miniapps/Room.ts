import type { Account } from '../../core/account.ts'
import { Decline } from '../../core/endpoint.ts'

interface Seat {
  account: Account
  playerId: string
  name: string
  /** What this player shows to all others. */
  slot?: unknown
  /** What was dealt to them; nobody else sees it. */
  hand?: readonly unknown[]
}

const mostMoves = 400

/** Where people play one app together. Every change has a number, and each player sees what is theirs to see. */
export class Room {
  version = 1
  status: 'waiting' | 'playing' | 'ended' = 'waiting'
  /** For a player whom the sandbox plays. */
  onChange = () => {}
  readonly #seats: (Seat | undefined)[]
  readonly #moves: { version: number; seat: number; payload: unknown }[] = []
  #state: unknown = null
  #rest: readonly unknown[] = []
  #turn = 0

  constructor(
    readonly appId: string,
    readonly code: string,
    seats: number,
    private readonly isTurnBased: boolean,
  ) {
    this.#seats = Array.from({ length: seats })
  }

  get players() {
    return this.#seats.filter((seat) => seat !== undefined)
  }

  /** Whoever sits here already keeps their place. */
  join(player: Seat) {
    if (this.#seatOf(player.account) >= 0) return
    const free = this.#seats.indexOf(undefined)
    if (free < 0) throw new Decline(409, 'The room is full', 'room_full')
    this.#seats[free] = player
    this.#changed()
  }

  seatOf(account: Account) {
    const seat = this.#seatOf(account)
    if (seat < 0) throw new Decline(403, 'You are not in this room', 'not_in_room')
    return seat
  }

  start() {
    this.#expect('waiting')
    this.status = 'playing'
    this.#changed()
  }

  move(seat: number, payload: unknown) {
    this.#expect('playing')
    if (this.#moves.length >= mostMoves) throw new Decline(409, 'Too many moves', 'room_full')
    if (this.isTurnBased && seat !== this.#turn)
      throw new Decline(409, 'It is not your turn', 'not_your_turn')
    this.#changed()
    this.#moves.push({ version: this.version, seat, payload })
    do this.#turn = (this.#turn + 1) % this.#seats.length
    while (!this.#seats[this.#turn])
  }

  setState(state: unknown, expectedVersion: number | undefined) {
    if (expectedVersion !== undefined && expectedVersion !== this.version)
      throw new Decline(409, 'The room has changed meanwhile', 'room_conflict', { version: this.version })
    this.#state = state
    this.#changed()
  }

  setSlot(seat: number, value: unknown) {
    this.#seats[seat]!.slot = value
    this.#changed()
  }

  /** Shuffles and deals; what is left over stays hidden unless it shall lie open. */
  deal(items: readonly unknown[], perSeat: number, showsRest: boolean) {
    if (perSeat * this.players.length > items.length) throw new Decline(422, 'There is too little to deal')
    const pile = items
      .map((item) => ({ item, place: Math.random() }))
      .sort((one, other) => one.place - other.place)
      .map(({ item }) => item)
    for (const player of this.players) player.hand = pile.splice(0, perSeat)
    this.#rest = showsRest ? pile : []
    this.#changed()
  }

  end() {
    this.status = 'ended'
    this.#changed()
  }

  leave(account: Account) {
    const seat = this.#seatOf(account)
    if (seat < 0) return
    this.#seats[seat] = undefined
    this.#changed()
  }

  /** The room as one of its players sees it, with the moves after a version. */
  viewOf(account: Account, since = 0) {
    const you = this.#seatOf(account)
    return {
      ...{ code: this.code, version: this.version, status: this.status, you },
      seats: this.#seats.map(
        (seat) => seat && { playerId: seat.playerId, name: seat.name, slot: seat.slot ?? null },
      ),
      ...(this.isTurnBased && { turn: this.#turn }),
      moves: this.#moves.filter(({ version }) => version > since),
      state: this.#state,
      hand: this.#seats[you]?.hand ?? [],
      rest: this.#rest,
    }
  }

  #seatOf(account: Account) {
    return this.#seats.findIndex((seat) => seat?.account === account)
  }

  #expect(status: Room['status']) {
    if (this.status !== status)
      throw new Decline(409, `The room is ${this.status}, not ${status}`, 'room_status')
  }

  #changed() {
    this.version++
  }
}
