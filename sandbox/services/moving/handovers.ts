/*
 * Simulates a colleague passing from one person's computer to another's. An offer waits until
 * accept() gives it a place; run() then walks through course one step at a time on the world's
 * clock, and relocate() is called when the end is reached. Nothing is really uploaded: the byte
 * counts are shares of a fixed size. A run stops when a computer is offline or a failure is set,
 * and another call of run() goes on from the same step.
 */
import { randomUUID } from 'node:crypto'
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import type { Account } from '../../core/account.ts'
import { personOf } from '../../core/cast.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import type { Colleague } from '../colleagues/state.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { profileOf } from '../people/state.ts'
import { relocate } from './relocate.ts'

const week = 7 * 24 * 60 * 60_000
const postingMs = 2000
const thinkingMs = 8000
const stepMs = 1500
const packageBytes = 48_000_000

type Stage =
  | 'accepted'
  | 'cancelled'
  | 'committed'
  | 'committing'
  | 'completed'
  | 'declined'
  | 'expired'
  | 'offered'
  | 'preparing'
  | 'ready'
  | 'uploading'

/** What follows what, and how much of the package has left and arrived by then. */
const course: readonly { state: Stage; up: number; down: number }[] = [
  { state: 'accepted', up: 0, down: 0 },
  { state: 'preparing', up: 0, down: 0 },
  { state: 'uploading', up: 0.3, down: 0 },
  { state: 'uploading', up: 0.8, down: 0 },
  { state: 'ready', up: 1, down: 0.1 },
  { state: 'ready', up: 1, down: 0.7 },
  { state: 'committing', up: 1, down: 1 },
  { state: 'committed', up: 1, down: 1 },
  { state: 'completed', up: 1, down: 1 },
]
/**
 * The states in which it can still be ended; from 'committing' on it can't.
 */
const open: readonly Stage[] = ['offered', 'accepted', 'preparing', 'uploading', 'ready']

interface Offer {
  id: string
  sender: Account
  recipient: Account
  source: Computer
  colleague: Colleague
}

interface Place {
  computer: Computer
  cwd: string
  name: string
}

/** A colleague on the way from one person to another. */
export class Handover {
  state: Stage = 'offered'
  /** Why the next step fails. */
  failure = ''
  /**
   * Index into course of the last step taken, -1 before the first. It outlives a stopped run,
   * which is how the next one knows where to go on.
   */
  #at = -1
  #isRunning = false
  #error = ''
  #place: Place | undefined
  #card: { conv: string; messageId: string } | undefined
  readonly #expiresAt: number

  constructor(
    private readonly world: World,
    readonly offer: Offer,
  ) {
    this.#expiresAt = world.clock.now() + week
    void this.#announce()
  }

  /** Sender and recipient know of it, and nobody else. */
  roleOf(account: Account) {
    if (account === this.offer.sender) return 'sender'
    return account === this.offer.recipient ? 'recipient' : undefined
  }

  /** The colleague leaves this computer or comes to it. */
  isPartOf(computer: Computer) {
    return computer === this.offer.source || computer === this.#place?.computer
  }

  get isOpen() {
    return open.includes(this.state)
  }

  row() {
    const { colleague, id, recipient, sender, source } = this.offer
    // Before the first step #at is -1, so the first entry with its zeros is used. At the first
    // uploading step, 0.3 of 48,000,000 makes uploadedBytes 14,400,000.
    const { up, down } = course[Math.max(this.#at, 0)]!
    return {
      id,
      state: this.state,
      name: colleague.name,
      title: colleague.title,
      senderAccountId: sender.id,
      recipientAccountId: recipient.id,
      senderName: profileOf(sender).nickname || sender.name,
      recipientName: profileOf(recipient).nickname || recipient.name,
      sourceHostId: source.device,
      bytes: this.#at < 1 ? 0 : packageBytes,
      uploadedBytes: packageBytes * up,
      downloadedBytes: packageBytes * down,
      expiresAt: this.#expiresAt,
      warnings: [],
      ...(this.#place && {
        transport: 'relay',
        targetHostId: this.#place.computer.device,
        targetCwd: this.#place.cwd,
        targetName: this.#place.name,
      }),
      ...this.#card,
      ...(this.#error && { error: this.#error }),
    }
  }

  end(state: 'cancelled' | 'declined' | 'expired') {
    // A loop that is waiting isn't woken; it finds the new state after its wait and breaks off.
    this.state = state
  }

  accept(place: Place) {
    this.#place = place
    this.state = 'accepted'
    void this.run()
  }

  /** Goes on where it had stopped. */
  async run() {
    // A second loop beside the first would advance the same steps twice as fast.
    if (this.#isRunning || !this.#place) return
    this.#isRunning = true
    this.#error = ''
    while (this.#isUnderWay && !this.#isStopped()) {
      await this.world.clock.wait(stepMs)
      // Asked again, because a computer may have gone offline or somebody may have ended the
      // hand-over during the wait.
      if (!this.#isUnderWay || this.#isStopped()) break
      // accept() has set 'accepted' already and the first step sets it once more, so 'preparing'
      // comes after two waits.
      this.state = course[++this.#at]!.state
    }
    this.#isRunning = false
    if (this.state === 'completed') this.#deliver(this.#place)
  }

  get #isUnderWay() {
    return this.isOpen || this.state === 'committing' || this.state === 'committed'
  }

  /**
   * Not a plain question: it writes the error that row() shows and uses up failure. An offline
   * computer is reported first. A failure counts only once #at is above 1, so from the first
   * uploading step on, and is cleared when it has stopped the run, so that the next run() gets
   * past it.
   */
  #isStopped() {
    const isAway = ![this.offer.source, this.#place!.computer].every(({ online }) => online)
    this.#error = isAway ? '所属电脑不在线，请等它上线后再操作。' : this.#at > 1 ? this.failure : ''
    this.failure = this.#error ? '' : this.failure
    return this.#error !== ''
  }

  /**
   * Hands relocate() a fresh id, a session named after it and no knowledge bases for the
   * colleague's new place.
   */
  #deliver({ computer, cwd, name }: Place) {
    const id = randomUUID()
    relocate(
      this.offer.colleague,
      this.offer.source,
      { computer, cwd },
      { id, name, sessionId: `colleague-${id}`, kbIds: undefined },
    )
  }

  /** The card comes a moment after the offer. Who lives here only in name accepts it. */
  async #announce() {
    const { clock, relay } = this.world
    const { colleague, id, recipient, sender } = this.offer
    await clock.wait(postingMs)
    const chat = chatsOf(this.world).direct(sender, recipient)
    const message = chatsOf(this.world).post(chat, {
      sender: sender.name,
      type: 'system',
      body: `AI 同事转交：${colleague.name}`,
      quote: { handover: { id, name: colleague.name } },
    })
    this.#card = { conv: chat.id, messageId: message.id }
    await clock.wait(thinkingMs)
    const computer = recipient.computers.find(({ old, online }) => online && !old)
    // A member of the cast counts as played only while no phone is connected for them.
    const isPlayed = personOf(recipient.name) && relay.phonesOf(recipient).length === 0
    // The state is checked again, since the offer may have been accepted or ended during the
    // waits.
    if (isPlayed && computer && this.state === 'offered') this.acceptOn(computer)
  }

  acceptOn(computer: Computer, name = this.offer.colleague.name) {
    const cwd = filesOf(computer).inHome(`colleagues/${name}`)
    filesOf(computer).makeFolder(cwd)
    this.accept({ computer, cwd, name })
  }
}

/** All hand-overs by their ids, the newest last. */
export const handoversOf = stateOf((_: World) => new Map<string, Handover>())
