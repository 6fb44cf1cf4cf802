/*
 * Runs several windows of one app in a test, over a single simulated phone and computer.
 * `TestPhoneInUse` owns the shared clock, storage and locks and the set of open windows, and
 * `start` adds a `TestWindow` to it. A window wraps the shared parts so that calls, answers and
 * callbacks pass through its own alive and asleep flags. `show` then starts a conversation on
 * these wrapped parts, and `placesOf` searches what that conversation would draw. A successful
 * storage write in one window reaches the others through the shared clock.
 */
import { type Clock, sleep } from '#platform/clock.ts'
import type { Locks } from '#platform/locks.ts'
import { TestLocks } from '#platform/testLocks.ts'
import { Changes } from '#relay/changes.ts'
import { Listeners } from '#shared/Listeners.ts'
import { isRecord } from '#shared/records.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import type { ChatController } from './ConversationBinding.ts'
import type { ConversationCoordinator } from './ConversationCoordinator.ts'
import { LeftConversations } from './left/LeftConversations.ts'
import { assembleChatRows, type ChatListRow } from './rows/assembleChatRows.ts'
import { shownIds, unshown } from './rows/waiting.ts'
import type { ConversationSurroundings } from './surroundings.ts'
import { type Manners, TestAssistant } from './testAssistant.ts'
import { noColleagues, TestPhone } from './testComputer.ts'

const place = { id: 's1', host: 'pc' }
/** A page's database needs a while. */
const storingMs = 50

const drawnOf = (row: ChatListRow): readonly unknown[] => {
  if (row.kind === 'msg') return [row.msg]
  return row.kind === 'fusion' ? [] : row.blocks
}

/**
 * One run of the app, which can end at any moment: nothing that was under way in it does anything more. While it sleeps
 * nothing goes on there either, and all of it afterwards.
 */
class TestWindow {
  readonly name: string
  readonly closed: Promise<void>
  #closed = () => {}
  #isAlive = true
  #isAsleep = false
  /** What reached it while it slept. */
  readonly #late: (() => void)[] = []
  #chat: ConversationCoordinator | undefined
  readonly #storageChange = new Listeners<[key: string | undefined, value?: string]>()
  #close = () => {}
  readonly #around: Partial<ConversationSurroundings> & { ctl: ChatController }
  readonly #left: LeftConversations
  readonly #locks: Locks & { close(): void }

  constructor(
    private readonly phone: TestPhoneInUse,
    locks: TestLocks,
  ) {
    this.name = phone.newName()
    this.closed = new Promise((resolve) => {
      this.#closed = resolve
    })
    const { computer, storage, outbox, imageDrafts, keptFiles, voiceDrafts, mirror, clock } = phone
    const never = () => new Promise(() => {})
    // The flag is read at each call, not when the part is wrapped, so a method picked up earlier
    // is also cut off by `kill`. After that a call gets `afterDeath()`, by default a promise that
    // never settles, so code awaiting it simply stops there. Methods run on `part` itself rather
    // than on the proxy, which has none of the part's private fields.
    const mortal = <T extends object>(part: T, afterDeath: () => unknown = never): T =>
      new Proxy(part, {
        get: (_, name) => {
          const value = Reflect.get(part, name)
          if (value instanceof Changes) return mortal(value)
          if (typeof value !== 'function') return value
          return (...given: unknown[]) =>
            this.#isAlive ? this.#answer(value.apply(part, given.map(this.#hearing))) : afterDeath()
        },
      })
    const ownClock: Clock = {
      now: clock.now,
      // A timer that comes due during sleep has already left the clock and sits in `#late`, where
      // the clock's cancel can't reach it. `isWanted` stops it there.
      after: (ms, action) => {
        let isWanted = true
        const cancel = clock.after(ms, () => this.#run(() => isWanted && action()))
        return () => {
          isWanted = false
          cancel()
        }
      },
      // Ticks during sleep are dropped, not queued as in `after`, so waking up doesn't replay a
      // long row of them.
      every: (ms, action) => clock.every(ms, () => this.#isAsleep || this.#run(action)),
    }
    this.#around = {
      clock: ownClock,
      nextFrame: (action) => ownClock.after(16, action),
      onAppActive: (listener) => phone.appActive.add((isActive) => this.#run(() => listener(isActive))),
      ctl: mortal(computer.ctl),
      storage: {
        ...mortal(storage, () => undefined),
        // The other windows hear of a write only if the storage took it. The chain ends in the
        // `true` of `#tellOthers`, so the caller still learns whether it was stored.
        set: (key, value) => this.#isAlive && storage.set(key, value) && this.#tellOthers(key),
        remove: (key) => {
          if (!this.#isAlive) return
          storage.remove(key)
          this.#tellOthers(key)
        },
        watch: (listener) => this.#storageChange.add((key) => listener(key)),
      },
      onStorageChange: this.#storageChange.add,
      windows: mortal({ own: this.name, whenClosed: phone.whenClosed, isAwake: phone.isAwake }),
      outbox: {
        ...mortal({
          ...outbox,
          // The wait runs on the phone's clock and the flag is read after it: a write begun at 0
          // ms in a window killed at 30 ms finds it dead at 50 ms and stores nothing.
          set: async (key, value) => {
            await sleep(storingMs, clock)
            if (this.#isAlive) await outbox.set(key, value)
          },
        }),
        // This wait runs on the window's own clock instead, so sleep holds the edit back until the
        // window wakes, and death during the wait discards it.
        change: async (key, edit) => {
          await sleep(storingMs, ownClock)
          await outbox.change(key, edit)
        },
      },
      imageDrafts: mortal(imageDrafts),
      keptFiles: mortal(keptFiles),
      voiceDrafts: mortal(voiceDrafts),
      mirror: mortal(mirror),
    }
    this.#locks = locks.open()
    this.#left = new LeftConversations({
      ctl: this.#around.ctl,
      storage: this.#around.storage!,
      clock: ownClock,
      locks: mortal<Locks>(this.#locks),
      windows: this.#around.windows!,
      rosterFor: () => noColleagues,
      officeLease: async () => undefined,
      isCurrent: () => this.#isAlive,
      create: (ctl, place) => phone.create(place, { ...this.#around, ctl, isUnseen: true }),
    })
    this.#left.look()
  }

  /** Opens the conversation. */
  async show() {
    this.#left.release(place)
    const chat = this.phone.create(place, this.#around)
    this.#chat = chat
    const leave = this.#left.show(place)
    const close = chat.start()
    this.#close = () => {
      this.#chat = undefined
      close()
      leave()
    }
    // The clock belongs to the phone, so these 100 ms pass for its other windows too.
    await this.phone.clock.advance(100)
    return chat
  }

  leave = () => this.#close()

  /** Browsers do that to a window that nobody has looked at for a while. */
  fallAsleep() {
    this.#isAsleep = true
  }

  wakeUp() {
    this.#isAsleep = false
    // `splice(0)` empties the queue before the first action runs. Every queued entry goes through
    // `#run` again, so if one of them ends the window or sends it back to sleep, the rest are
    // dropped or queued anew.
    for (const action of this.#late.splice(0)) action()
  }

  get isAwake() {
    return this.#isAlive && !this.#isAsleep
  }

  #run = (action: () => unknown) => {
    if (this.#isAsleep) this.#late.push(() => this.#run(action))
    else if (this.#isAlive) action()
  }

  /**
   * A promise settles for the window only while it is awake: a result that comes during sleep is
   * delivered on waking, one that comes after death never. Plain values are returned at once.
   */
  #answer = (answer: unknown) =>
    answer instanceof Promise
      ? new Promise((resolve, reject) => {
          answer.then(
            (value) => this.#run(() => resolve(value)),
            (error) => this.#run(() => reject(error)),
          )
        })
      : answer

  /** Whatever calls back waits until the window is awake. */
  #hearing = (given: unknown): unknown => {
    // An awake window gives the caller the callback's result. Otherwise the call goes to `#run`
    // and the caller gets undefined.
    if (typeof given === 'function')
      return (...news: unknown[]) => (this.isAwake ? given(...news) : this.#run(() => given(...news)))
    const parts = isRecord(given) ? Object.entries(given) : []
    // Objects without functions are handed on as they are, so they keep their identity. One that
    // holds callbacks is copied, with the callbacks wrapped.
    if (!parts.some(([, part]) => typeof part === 'function')) return given
    return Object.fromEntries(parts.map(([name, part]) => [name, this.#hearing(part)]))
  }

  #tellOthers(key: string) {
    const { clock, windows, storage } = this.phone
    const value = storage.get(key)
    for (const window of windows)
      if (window !== this) clock.after(0, () => window.#run(() => window.#storageChange.tell(key, value)))
    return true
  }

  kill() {
    // The flag goes first, so that nothing set off by the steps below still acts in this window.
    // The conversation's own close isn't called, as an app that is killed gets no chance to tidy
    // up.
    this.#isAlive = false
    this.phone.windows.delete(this)
    this.#closed()
    this.#chat = undefined
    this.#locks.close()
  }

  /** Where the conversation shows what holds these words; nothing while it isn't open. */
  placesOf = (words: string) => {
    if (!this.#chat) return undefined
    const { transcript, run, pending, hostQueue, localQueue, draft, voice } = this.#chat
    const { messages, msgOffset, shownCount } = transcript.snapshot()
    const { live, runId, retained, running } = run.snapshot()
    const queue = hostQueue.snapshot()
    const { entries, held } = localQueue.snapshot()
    const isHeld = !running && (held || queue.drain?.drainPaused === true)
    const waiting = unshown(pending.snapshot().items, queue, shownIds({ messages, live }), isHeld)
    const shown = {
      message: assembleChatRows({ messages, msgOffset, shownCount, live, runId, retained }).flatMap(drawnOf),
      'on its way': waiting.pending,
      'on the computer': waiting.queued,
      waiting: entries,
      composer: [draft.snapshot(), voice.snapshot()],
    }
    // Gives one entry per matching row: words in a message and in a waiting entry yield
    // `['message', 'waiting']`, and an open conversation without them yields an empty list. The
    // search runs on JSON, so the words must read the same there, without quotes or line breaks.
    return Object.entries(shown).flatMap(([where, rows]) =>
      rows.flatMap((row: unknown) => (JSON.stringify(row).includes(words) ? where : [])),
    )
  }
}

/** A phone whose windows show a conversation as the app's do, with an assistant that works through what it is told. */
export class TestPhoneInUse extends TestPhone {
  readonly assistant
  readonly #locks = new TestLocks()
  /** Those that are open. */
  readonly windows = new Set<TestWindow>()
  #names = 0

  constructor(manners?: Manners) {
    super()
    this.assistant = new TestAssistant(this.computer, manners)
  }

  /** Starts the app, or opens another window of it. */
  start() {
    // This cache lives in the module and outlasts a window, while a fresh run of the app would
    // start without it. The key has to match `place`.
    transcriptWindowCache.delete('demo|pc|code|s1')
    const window = new TestWindow(this, this.#locks)
    this.windows.add(window)
    return window
  }

  newName = () => `window-${++this.#names}`

  /**
   * A killed window is no longer in the set, so asking for it resolves at once. Whoever asked
   * earlier holds its `closed` promise, which `kill` resolves.
   */
  whenClosed = async (name: string) => this.#find(name)?.closed

  isAwake = async (name: string) => this.#find(name)?.isAwake === true

  #find = (name: string) => [...this.windows].find((window) => window.name === name)
}
