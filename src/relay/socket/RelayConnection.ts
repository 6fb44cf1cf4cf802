import type { Clock } from '#platform/clock.ts'
import type { ControllerAdapters, RelaySocket } from '../adapters.ts'
import { frameText, type OutgoingFrame, type RelayFrame, readFrame } from './frames.ts'

/** "pending" means that the relay holds the connection until one of the user's computers approves this phone. */
export type RelayStatus = 'disconnected' | 'connecting' | 'pending' | 'online' | 'offline' | 'denied'

/** Whether the relay answers, as it does already while it is "pending". */
export const isLinked = (status: string) => status === 'online' || status === 'pending'

const socketOpenTimeoutMs = 20_000
const greetTimeoutMs = 25_000
const pingIntervalMs = 30_000
const resumePongTimeoutMs = 2500
const checkPongTimeoutMs = 8000
const staleFrameMs = 45_000
/** How long a ping may wait behind something large. */
const patienceMs = 120_000
const uncodedErrorLimit = 5
const outboxLimit = 50

const connecting = 0
const open = 1

interface ConnectionEvents {
  /** The address of the next socket; undefined while signed out. */
  address(): string | undefined
  frame(frame: RelayFrame): void
  /** A new socket is about to replace whatever was there. */
  opening(): void
  /** The socket is open, and what has waited for it leaves right after this. */
  opened(): void
  /** The socket is gone, and with it every answer that it owed. */
  lost(): void
  status(status: RelayStatus, previous: RelayStatus): void
}

/** The one socket to a relay: opened, greeted, kept alive, and opened again when it goes. */
export class RelayConnection {
  status: RelayStatus = 'disconnected'
  /** The relay answered a ping on this socket, so silence means that the link is dead. */
  pongCapable = false

  #socket: RelaySocket | undefined
  #outbox: OutgoingFrame[] = []
  /** Signed out, or refused for good: nothing reconnects. */
  #manualClose = true
  #reconnectAttempts = 0
  #uncodedErrors = 0
  #awaitingPong = false
  #lastFrameAt = 0
  /** Since when each large thing is on its way. */
  readonly #large = new Set<{ since: number }>()

  #stopReconnect = () => {}
  #stopGreeting = () => {}
  #stopVerify = () => {}
  #stopCheck: (() => void) | undefined
  #stopLiveness = () => {}

  readonly #clock: Clock

  constructor(
    private readonly adapters: Pick<ControllerAdapters, 'WebSocket' | 'clock'>,
    private readonly events: ConnectionEvents,
  ) {
    this.#clock = adapters.clock
  }

  /** The current socket, by which a command notices that the link changed under it. */
  get socket() {
    return this.#socket
  }

  get isOpen() {
    return this.#socket?.readyState === open
  }

  /** Opens a socket for a new sign-in. */
  start() {
    this.#manualClose = false
    this.#reconnectAttempts = 0
    this.#uncodedErrors = 0
    this.openSocket()
  }

  /** Opens a socket to another relay for the same sign-in. */
  restart() {
    this.#manualClose = false
    this.openSocket()
  }

  /** Replaces the socket, whatever state it is in. */
  openSocket() {
    const url = this.events.address()
    if (!url) return
    this.events.opening()
    const { WebSocket } = this.adapters
    if (!WebSocket) {
      throw new Error('本环境没有 WebSocket 实现，请在创建 Controller 时注入 adapters.WebSocket')
    }
    this.#stopReconnect()
    this.#dropSocket()
    this.set('connecting')
    this.pongCapable = false
    const socket = new WebSocket(url)
    this.#socket = socket
    this.#listen(socket)
  }

  #listen(socket: RelaySocket) {
    const stopOpening = this.#clock.after(socketOpenTimeoutMs, () => {
      if (socket.readyState !== open) this.#giveUp(socket)
    })
    socket.addEventListener('open', () => {
      stopOpening()
      if (socket !== this.#socket) return
      this.#lastFrameAt = 0
      this.#startLiveness(socket)
      this.events.opened()
      for (const frame of this.#outbox.splice(0)) socket.send(frameText(frame))
    })
    socket.addEventListener('message', ({ data }) => {
      if (socket !== this.#socket) return
      this.#awaitingPong = false
      this.#lastFrameAt = this.#clock.now()
      const frame = readFrame(data)
      if (frame) this.events.frame(frame)
    })
    socket.addEventListener('close', () => {
      stopOpening()
      if (socket === this.#socket) this.#handleClose()
    })
  }

  /** Closes the socket in whose place another comes; what it still owed an answer to fails now. */
  #dropSocket() {
    const socket = this.#socket
    if (!socket) return
    this.#forgetSocket()
    closeQuietly(socket)
    this.events.lost()
  }

  #forgetSocket() {
    this.#socket = undefined
    this.#stopLiveness()
    this.#stopVerify()
    this.#stopCheck?.()
    this.#stopCheck = undefined
    this.#awaitingPong = false
  }

  /** Doesn't wait for the socket's own farewell: on a dead link the browser takes a minute over it. */
  #giveUp(socket: RelaySocket) {
    closeQuietly(socket)
    if (socket === this.#socket) this.#handleClose()
  }

  #handleClose() {
    this.#forgetSocket()
    this.events.lost()
    if (this.#manualClose || this.status === 'denied' || this.status === 'disconnected') return
    this.#retryLater()
  }

  #retryLater() {
    this.set('offline')
    if (!this.events.address()) return
    const delay = Math.min(1000 * 2 ** Math.min(this.#reconnectAttempts, 5), 30_000)
    this.#reconnectAttempts++
    this.#stopReconnect()
    this.#stopReconnect = this.#clock.after(delay, () => this.#reopen())
  }

  /** An address that no socket takes leaves the status at "connecting" until the greeting is overdue. */
  #reopen() {
    try {
      this.openSocket()
    } catch {
      // The error names the address, and with it the token: it belongs in no log.
    }
  }

  set(status: RelayStatus) {
    const previous = this.status
    this.status = status
    this.#stopGreeting()
    // A relay that takes the call and hangs up is called less and less often, like one that doesn't answer.
    if (isLinked(status)) this.#reconnectAttempts = 0
    if (status === 'connecting') {
      this.#stopGreeting = this.#clock.after(greetTimeoutMs, () => {
        if (this.#socket) this.#giveUp(this.#socket)
        else this.#retryLater()
      })
    }
    this.events.status(status, previous)
  }

  /** The relay let this phone in. */
  greeted() {
    this.#uncodedErrors = 0
    const isNew = this.status !== 'online'
    this.set('online')
    // Silence is noticed only once a ping was answered, and this link may die before the next one.
    if (isNew && this.#socket) this.#ping(this.#socket)
  }

  /** The relay won't have this sign-in any more. It closes the socket itself. */
  end() {
    this.#manualClose = true
    this.set('disconnected')
  }

  /** A failure of the relay: the socket is opened anew, but not for ever when no reason is given. */
  failed(hasCode: boolean) {
    this.#uncodedErrors++
    if (!hasCode && this.#uncodedErrors >= uncodedErrorLimit) this.end()
    else if (this.#socket) this.#giveUp(this.#socket)
  }

  #startLiveness(socket: RelaySocket) {
    this.#stopLiveness()
    this.#awaitingPong = false
    this.#stopLiveness = this.#clock.every(pingIntervalMs, () => {
      if (socket !== this.#socket || socket.readyState !== open) this.#stopLiveness()
      else if (!this.#awaitingPong || !this.pongCapable) this.#ping(socket)
      else if (!this.#isCarrying) this.#giveUp(socket)
    })
  }

  #ping(socket: RelaySocket) {
    this.#awaitingPong = true
    try {
      socket.send(frameText({ t: 'ping' }))
    } catch {
      this.#giveUp(socket)
    }
  }

  /** Looks after the link when the app comes back to the foreground, or when the phone says that its network went. */
  resume(isNetworkGone = false) {
    if (this.#manualClose || !this.events.address()) return
    const socket = this.#socket
    if (socket?.readyState === connecting) return
    if (socket?.readyState === open) this.#verify(socket, isNetworkGone)
    else {
      this.#reconnectAttempts = 0
      this.#reopen()
    }
  }

  /** Somebody waits in vain for an answer: a link that is dead as well is given up. */
  check() {
    const socket = this.#socket
    if (socket?.readyState !== open || !this.pongCapable || this.#stopCheck) return
    if (!this.#awaitingPong) this.#ping(socket)
    this.#stopCheck = this.#clock.after(checkPongTimeoutMs, () => {
      this.#stopCheck = undefined
      if (this.#awaitingPong && !this.#isCarrying) this.#giveUp(socket)
    })
  }

  /** Something large leaves, or was asked for: a ping waits behind it. The answer tells that it has arrived. */
  carryLarge() {
    const transfer = { since: this.#clock.now() }
    this.#large.add(transfer)
    return () => void this.#large.delete(transfer)
  }

  get #isCarrying() {
    const now = this.#clock.now()
    return [...this.#large].some(({ since }) => now - since < patienceMs)
  }

  #verify(socket: RelaySocket, isNetworkGone: boolean) {
    if (!isNetworkGone && this.#isCarrying) return
    if (isNetworkGone || (this.pongCapable && !this.#awaitingPong)) {
      this.#stopVerify()
      this.#stopVerify = this.#clock.after(resumePongTimeoutMs, () => {
        if (this.#awaitingPong) this.#giveUp(socket)
      })
      this.#ping(socket)
    } else if (this.#lastFrameAt && this.#clock.now() - this.#lastFrameAt > staleFrameMs) {
      this.#giveUp(socket)
    }
  }

  /** Sends the frame, or keeps it for the next socket and returns it, so that the caller can take it back. */
  send(frame: OutgoingFrame) {
    if (this.sendNow(frame) || this.#outbox.length >= outboxLimit) return undefined
    this.#outbox.push(frame)
    return frame
  }

  /** Sends the frame if the socket is open; fails when the socket refuses it. */
  sendNow(frame: OutgoingFrame) {
    if (!this.#socket || !this.isOpen) return false
    this.#socket.send(frameText(frame))
    return true
  }

  evictQueued(frame: OutgoingFrame) {
    this.#outbox = this.#outbox.filter((other) => other !== frame)
  }

  forgetOutbox() {
    this.#outbox = []
  }

  /** Signs out: nothing is sent, received or retried from here on. */
  close() {
    const socket = this.#socket
    this.#forgetSocket()
    this.#stopReconnect()
    this.forgetOutbox()
    this.end()
    if (socket) closeQuietly(socket)
  }
}

function closeQuietly(socket: RelaySocket) {
  try {
    socket.close()
  } catch {
    // A socket that can't be closed is as good as closed.
  }
}
