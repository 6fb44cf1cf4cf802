/*
 * Follows one friend's help on another's computer from the offer to its end. Creating an
 * Assistance registers it, tells both accounts and posts a message to their chat; later calls move
 * its state, and each move is pushed to both. No timer runs here: expiry is worked out from the
 * clock whenever the state is read.
 */
import { randomInt, randomUUID } from 'node:crypto'
import type { Computer } from '../../../computer/computer.ts'
import type { Account } from '../../../core/account.ts'
import { stateOf } from '../../../core/stateOf.ts'
import type { World } from '../../../core/world.ts'
import { chatsOf } from '../../messaging/Chats.ts'
import type { FriendLink } from './FriendLink.ts'

/**
 * An offer lapses after ten minutes; accepting it starts a new term of one hour.
 */
const invitedMs = 10 * 60_000
const assistedMs = 60 * 60_000

type Direction = 'invite' | 'request'
type Ending = 'cancelled' | 'declined' | 'ended' | 'expired'
type State = 'pending' | 'accepted' | 'active' | Ending

interface Offer {
  direction: Direction
  creator: Account
  friend: Account
  /** What an invitation shares. */
  computer?: Computer | undefined
}

/** Letters and digits that nobody takes for one another. */
const codeSigns = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
/**
 * 32 signs in 8 places make 2^40 codes, about 1.1 trillion.
 */
const newCode = () => Array.from({ length: 8 }, () => codeSigns[randomInt(codeSigns.length)]).join('')

/** One of two friends lets the other use a computer. */
export class Assistance {
  readonly id = randomUUID()
  readonly code = newCode()
  readonly conv: string
  readonly owner: Account
  readonly controller: Account
  computer: Computer | undefined
  /** What the controller's phone has bound. */
  link: FriendLink | undefined
  expiresAt: number
  #state: State = 'pending'
  #connectedAt: number | undefined
  #updatedAt = 0

  constructor(
    private readonly world: World,
    readonly offer: Offer,
  ) {
    // Whoever invites owns the computer, whoever requests wants to control it, so the roles swap
    // with the direction.
    const { creator, direction, friend } = offer
    this.owner = direction === 'invite' ? creator : friend
    this.controller = direction === 'invite' ? friend : creator
    this.computer = offer.computer
    this.expiresAt = world.clock.now() + invitedMs
    const chat = chatsOf(world).direct(creator, friend)
    // Has to be set before #changed, because the row pushed to both accounts contains it.
    this.conv = chat.id
    assistancesOf(world).set(this.id, this)
    this.#changed()
    const body = direction === 'invite' ? '邀请你协助操作电脑' : '申请操作你的电脑'
    const quote = { remoteAssistance: { id: this.id } }
    chatsOf(world).post(chat, { sender: creator.name, type: 'system', body, quote })
  }

  get state(): State {
    // Only an open state can run out, and it does so at the very millisecond of expiresAt. The
    // stored state stays as it was.
    const isOver = this.#isOpen && this.world.clock.now() >= this.expiresAt
    return isOver ? 'expired' : this.#state
  }

  get #isOpen() {
    return this.#state === 'pending' || this.#state === 'accepted' || this.#state === 'active'
  }

  /** The computer is chosen, and both have agreed. */
  get isAgreed() {
    // Reads the state with expiry applied, so an agreement stops counting when its hour is over.
    return this.state === 'accepted' || this.state === 'active'
  }

  isOf = (account: Account) => account === this.owner || account === this.controller

  /** The record as one of the two gets it. */
  row(viewer: Account) {
    // The two viewers get different rows: the code goes to the creator alone, and only while the
    // offer is pending.
    const { code, computer, controller, conv, expiresAt, id, offer, owner, state } = this
    return {
      id,
      direction: offer.direction,
      state,
      creatorUsername: offer.creator.name,
      ownerUsername: owner.name,
      controllerUsername: controller.name,
      ownerId: owner.name,
      controllerId: controller.name,
      conv,
      expiresAt,
      updatedAt: this.#updatedAt,
      ...(this.#connectedAt && { connectedAt: this.#connectedAt }),
      ...(computer && { hostDevice: computer.device, hostName: computer.name }),
      ...(state === 'pending' && viewer === offer.creator && { code }),
    }
  }

  /**
   * An invitation already carries its computer, so the argument can be left out; for a request it
   * has to be passed in.
   */
  accept(computer = this.computer) {
    this.computer = computer
    this.expiresAt = this.world.clock.now() + assistedMs
    this.#become('accepted')
  }

  /** The controller's phone is about to connect. */
  activate() {
    // Does nothing in any other state, so a repeated call pushes no frames.
    if (this.#state === 'accepted') this.#become('active')
  }

  /** The controller sees the computer. */
  connected() {
    // Keeps the time of the first connection when the phone connects again.
    this.#connectedAt ??= this.world.clock.now()
    this.#become('active')
  }

  finish(ending: Ending) {
    // The first ending stands, but a link that is still there is closed in any case.
    if (this.#isOpen) this.#become(ending)
    this.link?.end()
    this.link = undefined
  }

  #become(state: State) {
    this.#state = state
    this.#changed()
  }

  #changed() {
    // Grows with each change, even when two fall in the same millisecond: after 1000 comes 1001.
    // That keeps the records in order for whoever receives them.
    this.#updatedAt = Math.max(this.world.clock.now(), this.#updatedAt + 1)
    this.tell(this.owner)
    this.tell(this.controller)
  }

  tell(account: Account) {
    this.world.relay.push(account, { t: 'friend-remote-state', session: this.row(account) })
  }
}

/** All of them by their ids, the newest last. */
export const assistancesOf = stateOf((_: World) => new Map<string, Assistance>())
