import type { Clock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf, filledText } from '#shared/records.ts'
import type { HostRow, OutgoingFrame } from '../socket/frames.ts'

const nameMaxLength = 64
/** A list that comes this long after the relay was told, and still doesn't show a change, is its last word. */
const patienceMs = 10_000

interface Edit {
  frame: OutgoingFrame
  /** The list as the user wants it: the same one when nothing is left to change. */
  apply(rows: readonly HostRow[]): readonly HostRow[]
  /** It was asked for by mistake, as the relay's own list shows. */
  isMistaken?: (rows: readonly HostRow[]) => boolean
  /** When the relay was told over the present socket. */
  toldAt?: number
  /** Where it is kept for the next start of the app. */
  kept?: string
}

/**
 * What the user changed in the list of computers. It shows at once, and the relay is told over each new socket until
 * its own list shows it too, a new name also after a restart of the app. Only a computer that is off is removed.
 */
export class HostEdits {
  readonly #edits = new Map<string, Edit>()

  constructor(
    /** False when the frame can't leave now. */
    private readonly send: (frame: OutgoingFrame) => boolean,
    private readonly clock: Pick<Clock, 'now'>,
    /** Whose computers they are, and at which relay. */
    private readonly owner: () => readonly string[] = () => [],
    private readonly store: KeyValueStore = keyValue,
  ) {}

  /** `before` is the name that it replaces. */
  rename(device: string, wanted: string, before = '') {
    const name = wanted.trim().slice(0, nameMaxLength)
    if (!name) return
    const kept = this.#keyOf(device)
    this.store.set(kept, JSON.stringify({ name, before }))
    this.#edits.set(device, {
      kept,
      frame: { t: 'rename-host', device, name },
      apply: (rows) =>
        rows.some((row) => row.device === device && row.name !== name)
          ? rows.map((row) => (row.device === device ? { ...row, name } : row))
          : rows,
    })
  }

  forget(device: string) {
    this.#drop(device)
    this.#edits.set(device, {
      frame: { t: 'forget-host', device },
      apply: (rows) =>
        rows.some((row) => row.device === device) ? rows.filter((row) => row.device !== device) : rows,
      isMistaken: (rows) => rows.some((row) => row.device === device && row.online),
    })
  }

  /** The list with what the user changed. */
  apply = (rows: readonly HostRow[]) =>
    [...this.#edits.values()].reduce((list, edit) => edit.apply(list), rows)

  /** Tells the relay, which listens once it has greeted the phone. */
  tell() {
    for (const edit of this.#edits.values()) {
      if (edit.toldAt === undefined && this.send(edit.frame)) edit.toldAt = this.clock.now()
    }
  }

  #keyOf = (device: string) => `tovra.hostName:${JSON.stringify([...this.owner(), device])}`

  /** Takes up a name that the last run of the app was left with, unless the computer has got another one since. */
  #resume({ device, name: now }: HostRow) {
    if (this.#edits.has(device)) return
    const { name, before } = fieldsOf(parseJson(this.store.get(this.#keyOf(device)) ?? ''))
    const wanted = filledText(name)
    if (wanted && before === now) this.rename(device, wanted, now)
    else if (wanted) this.store.remove(this.#keyOf(device))
  }

  /** Takes a list of the relay: what it shows is settled, and what it was told long ago it won't do. */
  settle(rows: readonly HostRow[]) {
    for (const row of rows) this.#resume(row)
    for (const [device, { apply, isMistaken, toldAt = this.clock.now() }] of this.#edits) {
      const isSettled = apply(rows) === rows || isMistaken?.(rows)
      if (!isSettled && this.clock.now() - toldAt <= patienceMs) continue
      this.#drop(device)
    }
    this.tell()
    return this.apply(rows)
  }

  /** What was said over the socket before may have been lost with it. */
  socketChanged() {
    for (const edit of this.#edits.values()) edit.toldAt = undefined
  }

  /** The next user has other computers. */
  clear() {
    for (const device of [...this.#edits.keys()]) this.#drop(device)
  }

  #drop(device: string) {
    const { kept } = this.#edits.get(device) ?? {}
    this.#edits.delete(device)
    if (kept) this.store.remove(kept)
  }
}
