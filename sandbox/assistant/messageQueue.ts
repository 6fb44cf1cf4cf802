import { randomUUID } from 'node:crypto'
import type { AudioPart, ImagePart } from './messages.ts'

/** A user's message that waits for its turn, or the result of a background task that does. */
export interface QueuedMessage {
  id: string
  text: string
  images: ImagePart[]
  audio?: AudioPart
  bgTaskId?: string
  /** Handed to the running turn, which reads it before its next step. */
  offered?: boolean
}

/** What waits for a conversation, and whether it may go on by itself. */
export class MessageQueue {
  items: readonly QueuedMessage[] = []
  isPaused = false
  #heldByStop = false
  #pauseReason?: string
  #version = 1
  readonly #epoch = randomUUID()

  find(id: string) {
    return this.items.find((item) => item.id === id)
  }

  add(item: QueuedMessage) {
    this.#set([...this.items, item])
  }

  remove(id: string) {
    this.#set(this.items.filter((item) => item.id !== id))
  }

  promote(id: string) {
    const item = this.find(id)
    if (item) this.#set([item, ...this.items.filter((other) => other !== item)])
  }

  rewrite(id: string, text: string) {
    this.#set(this.items.map((item) => (item.id === id ? { ...item, text } : item)))
  }

  /** What the running turn reads now. */
  takeOffered() {
    const offered = this.items.filter((item) => item.offered)
    if (offered.length > 0) this.#set(this.items.filter((item) => !item.offered))
    return offered
  }

  next() {
    const [first, ...rest] = this.items
    this.#set(rest)
    return first
  }

  /** Keeps what waits until somebody resumes: after a stop, or after a turn that failed for this reason. */
  pause(reason?: string) {
    this.isPaused = true
    this.#heldByStop = reason === undefined
    this.#pauseReason = reason
    this.#set(this.items.map(({ offered: _, ...item }) => item))
  }

  resume() {
    this.isPaused = false
    this.#heldByStop = false
    this.#pauseReason = undefined
    this.#version++
  }

  state() {
    const heldWakes = this.isPaused ? this.items.filter(({ bgTaskId }) => bgTaskId).length : 0
    return {
      drainPaused: this.isPaused,
      drainVersion: this.#version,
      heldByStop: this.#heldByStop,
      drainEpoch: this.#epoch,
      ...(heldWakes > 0 && { heldWakes }),
      ...(this.#pauseReason && { pauseReason: this.#pauseReason }),
    }
  }

  #set(items: readonly QueuedMessage[]) {
    this.items = items
    this.#version++
  }
}
