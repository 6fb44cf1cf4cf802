import type { Clock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf, filledText, readRows } from '#shared/records.ts'
import type { HostRow, OutgoingFrame } from '../socket/frames.ts'

const nameMaxLength = 64
/** A list that comes this long after the relay was told, and still doesn't show a change, is its last word. */
const patienceMs = 10_000

interface Edit {
  device: string
  /** None for a computer that is to go. */
  name?: string
  /** The names that it had before: whoever gives it another one meanwhile has the last word. */
  before: readonly unknown[]
  /** When the relay was told over the present socket. */
  toldAt?: number
}

/**
 * What the user changed in the list of computers. It shows at once, and the relay is told over each new socket until
 * its own list shows it too, also after a restart of the app. Only a computer that is off is removed.
 */
export class HostEdits {
  #edits: readonly Edit[] = []
  /** Where they are kept, once they have been read. */
  #key = ''

  constructor(
    /** False when the frame can't leave now. */
    private readonly send: (frame: OutgoingFrame) => boolean,
    private readonly clock: Pick<Clock, 'now'>,
    /** Whose computers they are, and at which relay. */
    private readonly owner: () => readonly string[] = () => [],
    private readonly store: KeyValueStore = keyValue,
  ) {}

  /** `shown` is the name that it replaces. */
  rename(device: string, wanted: string, shown = '') {
    const name = wanted.trim().slice(0, nameMaxLength)
    const { before = [] } = this.#all.find((edit) => edit.device === device) ?? {}
    if (name) this.#add({ device, name, before: [...before, shown] })
  }

  forget(device: string) {
    this.#add({ device, before: [] })
  }

  /** The list with what the user changed. */
  apply = (rows: readonly HostRow[]) => this.#all.reduce(edited, rows)

  /** Tells the relay, which listens once it has greeted the phone. */
  tell() {
    for (const edit of this.#all) {
      if (edit.toldAt === undefined && this.send(frameOf(edit))) edit.toldAt = this.clock.now()
    }
  }

  /** Takes a list of the relay: what it shows is settled, and what it was told long ago it won't do. */
  settle(rows: readonly HostRow[]) {
    const now = this.clock.now()
    const isOpen = (edit: Edit) =>
      edited(rows, edit) !== rows && !isMistaken(rows, edit) && now - (edit.toldAt ?? now) <= patienceMs
    if (!this.#all.every(isOpen)) this.#keep(this.#all.filter(isOpen))
    this.tell()
    return this.apply(rows)
  }

  /** What was said over the socket before may have been lost with it. */
  socketChanged() {
    for (const edit of this.#all) edit.toldAt = undefined
  }

  /** The next user has other computers. */
  clear() {
    if (this.#edits.length) this.#keep([])
  }

  get #all() {
    const key = `tovra.hostEdits:${JSON.stringify(this.owner())}`
    if (key !== this.#key) {
      this.#key = key
      this.#edits = readRows(parseJson(this.store.get(key) ?? ''), readEdit)
    }
    return this.#edits
  }

  #add(edit: Edit) {
    this.#keep([...this.#all.filter(({ device }) => device !== edit.device), edit])
  }

  #keep(edits: readonly Edit[]) {
    this.#edits = edits
    if (edits.length) this.store.set(this.#key, JSON.stringify(edits))
    else this.store.remove(this.#key)
  }
}

function readEdit(row: unknown): Edit | undefined {
  const { device, name, before } = fieldsOf(row)
  if (typeof device === 'string' && Array.isArray(before)) return { device, name: filledText(name), before }
}

const frameOf = ({ device, name }: Edit): OutgoingFrame =>
  name === undefined ? { t: 'forget-host', device } : { t: 'rename-host', device, name }

/** The list as the user wants it: the same one when nothing is left to change. */
function edited(rows: readonly HostRow[], { device, name }: Edit) {
  if (!rows.some((row) => row.device === device && row.name !== name)) return rows
  if (name === undefined) return rows.filter((row) => row.device !== device)
  return rows.map((row) => (row.device === device ? { ...row, name } : row))
}

/** The relay's own list shows that this was asked for by mistake, or is out of date. */
const isMistaken = (rows: readonly HostRow[], { device, name, before }: Edit) =>
  rows.some((row) => row.device === device && (name === undefined ? row.online : !before.includes(row.name)))
