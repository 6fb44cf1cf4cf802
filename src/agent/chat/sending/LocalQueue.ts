import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import type { OutboxStorage } from '#shared/outboxStorage.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { LocalQueueEntry, UserInput } from '../model.ts'
import { hasContent, parseStoredList, readImages, readStoredInput, withoutCredentials } from './userInput.ts'

interface LocalQueueView {
  entries: readonly LocalQueueEntry[]
  /** The messages wait until the user lets them go on. */
  held: boolean
}

const longestStored = 1536 * 1024

/** Messages that wait on this phone for a turn of their own; those that are held or set aside, for the user. */
export class LocalQueue extends Store<LocalQueueView> {
  /** The messages whose pictures are stored by themselves. */
  readonly #beside: Set<string>
  /** Those that have been in the store: another window, or an earlier visit, may take them from there. */
  readonly #found: Set<string>
  /** Those whose turn begins, and that are still stored. */
  readonly #begun = new Set<string>()

  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
    private readonly account: string,
    private readonly outbox?: OutboxStorage,
  ) {
    // What another account left here is neither shown nor sent, but stays stored for it.
    const entries = loadLocalQueue(storage, key).filter(isOf(account))
    super({ entries, held: entries.some(isHeld) })
    this.#found = new Set(entries.map(({ id }) => id))
    this.#beside = new Set(entries.flatMap(({ id, leftOut }) => (leftOut ? [id] : [])))
  }

  /** Finds the pictures that had no room beside the text of their messages. */
  async loadPictures() {
    for (const { id, leftOut } of this.snapshot().entries) {
      if (!leftOut) continue
      const stored = await this.outbox?.get(this.#picturesKey(id)).catch(() => undefined)
      const images = readImages(parseJson(stored ?? ''))
      const { entries } = this.snapshot()
      this.change({
        entries: entries.map((entry) =>
          entry.id === id
            ? {
                ...entry,
                images,
                leftOut: undefined,
                // What the computer has already leaves without them.
                ...(images.length < leftOut && !entry.imageRefs && { lost: leftOut - images.length }),
              }
            : entry,
        ),
      })
    }
  }

  /** The message whose turn it is. One that is being rewritten waits for the user. */
  next(isRewritten: IsRewritten = () => false): LocalQueueEntry | undefined {
    const first = this.snapshot().entries.find((entry) => leavesByItself(entry) && !isRewritten(entry.id))
    return first?.leftOut ? undefined : first
  }

  /** Whether a message waits only for the end of the present turn. */
  isDue = (isRewritten: IsRewritten = () => false) =>
    !this.snapshot().held &&
    this.snapshot().entries.some(
      (entry) => Boolean(entry.isDue) && leavesByItself(entry) && !isRewritten(entry.id),
    )

  /** Takes that message out of sight for its turn; it stays stored until it is safe elsewhere. */
  begin(isRewritten?: IsRewritten): LocalQueueEntry | undefined {
    this.#followOthers()
    const first = this.next(isRewritten)
    if (!first || this.snapshot().held) return undefined
    this.#begun.add(first.id)
    this.change({ entries: without(this.snapshot().entries, first.id) })
    return first
  }

  /** Finds what another window has left here. */
  async readAgain() {
    const { entries, held } = this.snapshot()
    const known = new Set([...entries.map(({ id }) => id), ...this.#begun])
    const stored = loadLocalQueue(this.storage, this.key).filter(isOf(this.account))
    const left = stored.filter(({ id }) => !known.has(id))
    if (left.length === 0) return
    for (const { id, leftOut } of left) {
      this.#found.add(id)
      if (leftOut) this.#beside.add(id)
    }
    this.change({ entries: [...entries, ...left], held: held || left.some(isHeld) })
    await this.loadPictures()
  }

  protected override whileHeard() {
    this.#followOthers()
    const stop = this.storage.watch?.((key) => key === this.key && this.#followOthers())
    return () => stop?.()
  }

  /** Another window may have sent, rewritten or held back what waits here, or let it go on. */
  #followOthers() {
    const stored = new Map(loadLocalQueue(this.storage, this.key).map((entry) => [entry.id, entry]))
    const { entries, held } = this.snapshot()
    const followed = entries.flatMap((entry) => {
      const now = stored.get(entry.id)
      if (now) return withPicturesOf(entry, now)
      return this.#found.has(entry.id) ? [] : entry
    })
    if (sameJson(followed, entries)) return
    const isHeldThere = followed.some(leavesByItself) ? followed.some(isHeld) : held
    this.change({ entries: followed, held: isHeldThere })
  }

  /** The message is in other hands. */
  letGo(id: string) {
    this.#begun.delete(id)
    this.#store((entries) => without(entries, id))
  }

  /** The message didn't leave: it comes back and waits for the user. One that they stopped doesn't follow the next. */
  giveBack(id: string, input: UserInput, isStopped: boolean) {
    this.#begun.delete(id)
    if (isStopped) return this.setAside(id, input)
    this.addFirst(id, input)
    this.hold()
  }

  add(id: string, input: UserInput) {
    this.#setLocalQueue((entries) => [...without(entries, id), this.#entry(id, input)])
  }

  addFirst(id: string, input: UserInput) {
    this.#setLocalQueue((entries) => [this.#entry(id, input), ...without(entries, id)])
  }

  /** Keeps a message that leaves only when the user says so, behind others of that kind. */
  setAside(id: string, input: UserInput) {
    const entry: LocalQueueEntry = { ...this.#entry(id, input), isAside: true }
    this.#setLocalQueue((entries) => {
      const others = without(entries, id)
      const place = others.findLastIndex(({ isAside }) => isAside) + 1
      return [...others.slice(0, place), entry, ...others.slice(place)]
    })
  }

  remove(id: string) {
    this.#setLocalQueue((entries) => without(entries, id))
  }

  /** The user wants it to leave next, with what is left of it. */
  moveToFront(id: string) {
    this.#setLocalQueue((entries) => {
      const chosen = entries.filter((entry) => entry.id === id)
      return [...chosen.map(({ lost, isAside, ...entry }) => entry), ...without(entries, id)]
    })
  }

  rewrite(id: string, text: string) {
    this.#setLocalQueue((entries) => entries.map((entry) => (entry.id === id ? { ...entry, text } : entry)))
  }

  /** Keeps the messages back until the user lets them go on, also after a restart of the app. */
  hold(held = true) {
    this.change({ held })
    const ids = new Set(
      this.snapshot().entries.flatMap(({ id, isDue }) => (Boolean(isDue) === held ? id : [])),
    )
    if (ids.size === 0) return
    this.#setLocalQueue((entries) =>
      entries.map((entry) => (ids.has(entry.id) ? { ...entry, isDue: !held } : entry)),
    )
  }

  #entry = (id: string, input: UserInput): LocalQueueEntry => ({
    ...input,
    id,
    images: input.images ?? [],
    isDue: !this.snapshot().held,
    ...(this.account && { account: this.account }),
  })

  #setLocalQueue(change: QueueChange) {
    this.change({ entries: change(this.snapshot().entries) })
    this.#store(change)
  }

  /** Changes what is stored by now: a conversation that was closed in mid-turn mustn't undo what came since. */
  #store(change: QueueChange) {
    const shown = new Map(this.snapshot().entries.map((entry) => [entry.id, entry]))
    const stored = change(loadLocalQueue(this.storage, this.key))
    const whole = stored.map((entry) => withPicturesOf(shown.get(entry.id), entry))
    const areLeftOut = saveChatQueue(this.storage, this.key, whole)
    for (const { id } of loadLocalQueue(this.storage, this.key)) this.#found.add(id)
    // Pictures that weren't read yet are nowhere else.
    const ids = new Set(whole.flatMap(({ id, leftOut }) => (areLeftOut || leftOut ? [id] : [])))
    for (const id of this.#beside) if (!ids.has(id)) this.#dropPictures(id)
    if (areLeftOut) for (const entry of whole) this.#keepPictures(entry)
  }

  #picturesKey = (id: string) => `${this.key}.${id}.${encodeURIComponent(this.account)}`

  #keepPictures({ id, images }: LocalQueueEntry) {
    if (!images.length || this.#beside.has(id)) return
    this.#beside.add(id)
    void this.outbox?.set(this.#picturesKey(id), JSON.stringify(images)).catch(() => this.#beside.delete(id))
  }

  #dropPictures(id: string) {
    this.#beside.delete(id)
    void this.outbox?.removeAll((key) => key === this.#picturesKey(id)).catch(() => {})
  }
}

type IsRewritten = (id: string) => boolean

/** One that was taken back or has lost pictures waits for the user. */
export const leavesByItself = ({ isAside, lost }: LocalQueueEntry) => !isAside && !lost

const isHeld = (entry: LocalQueueEntry) => leavesByItself(entry) && !entry.isDue

const isOf = (account: string) => (entry: LocalQueueEntry) => !entry.account || entry.account === account

/** A message as it is stored by now, with what of it only this window has: pictures, and secrets in its words. */
function withPicturesOf(shown: LocalQueueEntry | undefined, stored: LocalQueueEntry): LocalQueueEntry {
  if (!shown) return stored
  const { audio, images, leftOut, lost } = shown
  const text = withoutCredentials(shown).text === stored.text ? shown.text : stored.text
  return { ...stored, text, audio, images, leftOut, lost }
}

type QueueChange = (entries: readonly LocalQueueEntry[]) => readonly LocalQueueEntry[]

const without = (entries: readonly LocalQueueEntry[], id: string) =>
  entries.filter((entry) => entry.id !== id)

export const loadLocalQueue = (storage: KeyValueStore, key: string): LocalQueueEntry[] =>
  parseStoredList(storage.get(key), (value) => {
    const input = readStoredInput(value)
    if (!input) return undefined
    const { images, account, isDue, isAside, leftOut, lost } = value as Record<string, unknown>
    if (!Array.isArray(images)) return undefined
    return {
      ...input,
      images: input.images ?? [],
      ...(typeof account === 'string' && { account }),
      ...(isDue === true && { isDue }),
      ...(isAside === true && { isAside }),
      ...(typeof leftOut === 'number' && { leftOut }),
      ...(typeof lost === 'number' && { lost }),
      // Without anything to send it was a picture.
      ...(!leftOut && !hasContent(input) && { lost: 1 }),
    }
  })

/** A list that is too long for the phone's small store is kept without the bytes of its images: then it says true. */
export function saveChatQueue(storage: KeyValueStore, key: string, entries: readonly LocalQueueEntry[]) {
  if (entries.length === 0) {
    storage.remove(key)
    return false
  }
  const clean = entries.map(withoutCredentials)
  const text = JSON.stringify(clean)
  if (text.length <= longestStored && storage.set(key, text)) return false
  const light = clean.map((entry) => ({
    ...entry,
    images: [],
    leftOut: entry.images.length || entry.leftOut || undefined,
  }))
  storage.set(key, JSON.stringify(light))
  return true
}
