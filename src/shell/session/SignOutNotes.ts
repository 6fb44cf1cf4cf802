import { type Clock, inTime, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

/** Whoever signed out on this phone. */
export interface FormerAccount {
  /** The id under which most is kept; empty where this phone never learnt it. */
  account: string
  username: string
}

/** A room's own function that forgets the account; fetched only when it is needed, so that the start stays light. */
export type Forget = () => Promise<(former: SignOutNote) => unknown>

export interface Rooms {
  /** Copies of what the relay has: they go whenever somebody signs out. */
  signOut: readonly Forget[]
  /** What the account finds again when it returns. It goes only when the account was deleted for good. */
  deletion: readonly Forget[]
  /** What `deletion` would take, but that doesn't tell whose it is: it stays once somebody else may have signed in. */
  ownerless: readonly Forget[]
}

interface SignOutNote extends FormerAccount {
  isDeleted: boolean
  /** The relay confirmed the deletion only after the account had signed out here. */
  isLate?: boolean
  /** The relay ended the sign-in, and tells every window why. */
  isByRelay: boolean
}

const keyPrefix = 'tovra.signedOut.'
const patienceMs = 5000

/**
 * Notes whose things have to go from this phone, until they are gone: a page that closes meanwhile goes on at its next
 * start. Other windows of the app learn of a sign-out by the note.
 */
export class SignOutNotes {
  #forgotten: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly fetchRooms: () => Promise<Rooms>,
    private readonly store: KeyValueStore = keyValue,
    private readonly clock: Clock = systemClock,
  ) {}

  add(note: SignOutNote) {
    this.store.set(keyPrefix + note.username, JSON.stringify({ ...note, at: this.clock.now() }))
  }

  /** Forgets what has to go of an account that has just signed out here. */
  forget(note: SignOutNote) {
    this.add(note)
    this.begin(note)
  }

  /** Forgets what has to go after a sign-out that another window has noted: this one has caches of its own. */
  begin(note: SignOutNote) {
    this.#forgotten = Promise.all([this.#forgotten, this.#forget(note)])
  }

  /** Goes on with what an earlier page left undone. */
  resume() {
    for (const { note } of this.#left()) this.begin(note)
  }

  /**
   * Somebody has signed in. What earlier sign-outs left undone must not take what is written from now on: of an account
   * that was deleted only that goes which bears its name, and copies wait for the next sign-out.
   */
  welcome(username: string) {
    for (const { key, note } of this.#left()) {
      if (note.isDeleted && note.username !== username) this.add({ ...note, isLate: true })
      else this.store.remove(key)
    }
  }

  #left = () =>
    this.store.keys().flatMap((key) => {
      const note = readSignOutNote(key, this.store.get(key))
      return note ? [{ key, note }] : []
    })

  /** Settles when the next account can sign in without losing anything to the one before; it never takes long. */
  forgotten = () => inTime(this.clock, patienceMs, this.#forgotten, undefined)

  /** A room that fails keeps none of the others from it, and is asked again at the next start. */
  async #forget(note: SignOutNote) {
    const key = keyPrefix + note.username
    const text = this.store.get(key)
    const fetched = await this.fetchRooms().catch(() => undefined)
    if (!fetched) return
    const { signOut, deletion, ownerless } = fetched
    const rooms = [
      ...(note.isLate ? [] : signOut),
      ...(note.isDeleted ? deletion : []),
      ...(note.isDeleted && !note.isLate ? ownerless : []),
    ]
    const outcomes = await Promise.allSettled(rooms.map(async (load) => (await load())(note)))
    const failures = outcomes.filter((outcome) => outcome.status === 'rejected')
    for (const { reason } of failures) console.error(reason)
    if (!failures.length && this.store.get(key) === text) this.store.remove(key)
  }
}

export function readSignOutNote(key: string | undefined, text: string | undefined): SignOutNote | undefined {
  const note = key?.startsWith(keyPrefix) ? parseJson(text ?? '') : undefined
  if (!isRecord(note)) return undefined
  const { account, username, isDeleted, isByRelay, isLate } = note
  if (typeof account !== 'string' || typeof username !== 'string') return undefined
  return {
    account,
    username,
    isDeleted: isDeleted === true,
    isByRelay: isByRelay === true,
    ...(isLate === true && { isLate }),
  }
}
