/*
 * Plays random stories of a user writing in one or two windows against a simulated relay in manual
 * time, and checks that nothing is lost, doubled or out of step. Messages carry whole numbers in
 * sequence, so the expected outcome is 1 up to the last number made, less what was deleted in
 * time. A story takes forty random acts with pauses between them, then mends the line, retries
 * what failed and compares the relay's chat with each open window. The seed decides the picks, and
 * a failed expectation prints the acts.
 */
import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { memoryPhone } from '../testSurroundings.ts'
import { submitComposer } from './submitComposer.ts'
import { type Line, type TestPage, TestRelayLine } from './testRelayLine.ts'
import { seededRandom } from './testTroubles.ts'
import { numberOf } from './testWriter.ts'

vi.stubGlobal('window', new EventTarget())
vi.stubGlobal('fetch', async () => new Response('{}', { status: 404 }))

const steps = 40
const chat = 'd:1'
/** Between two steps. */
const pauses = [0, 0, 20, 50, 100, 300, 1000, 3000, 9000, 35_000]
/**
 * 3000 outlasts the 2500 ms that a socket send waits for its answer, 40 000 also the 20 000 ms of
 * a request, and 100 neither.
 */
const absences = [100, 3000, 40_000, 300_000]
/** So long after a tap the phone has a message safe. */
const safeMs = 10
const minute = 60_000

const file = (number: number) => new File(['%PDF'], `${number}.pdf`, { type: 'application/pdf' })

/** Somebody who writes to a friend while the line comes and goes, at times in another window. */
class Story {
  readonly #relay = new TestRelayLine()
  readonly #phone = memoryPhone()
  readonly #random: () => number
  /** The one in use comes first. */
  #pages: TestPage[] = []
  #made = 0
  readonly #deleted = new Set<number>()
  /** What a window has ever shown twice. */
  readonly #doubles = new Set<number>()
  /** For whoever looks into a story that went wrong. */
  readonly told: string[] = []

  constructor(seed: number) {
    this.#random = seededRandom(seed)
  }

  /**
   * An empty list gives undefined in spite of the type, which the act of deleting checks for.
   */
  #pick = <Item>(items: readonly Item[]) => items[Math.floor(this.#random() * items.length)]!

  get #sending() {
    return this.#pages[0]!.messaging.sending
  }

  #rows = ({ messaging }: TestPage) =>
    messaging.threads
      .of(chat)
      .snapshot()
      .rows.filter(({ sender, type }) => sender === 'ann' && type !== 'revoked')

  /**
   * Numbers run from 1 without gaps and the final check expects each one, so a number may be made
   * only for a message that is really sent.
   */
  #make() {
    this.told.push(`${++this.#made}`)
    return this.#made
  }

  async #open() {
    const page = await this.#relay.open(this.#phone)
    // Looks at each change the window reports, since a double that is gone by the end would
    // otherwise escape. In 4, 7, 4 the last 4 stands at 2 but is first found at 0.
    page.messaging.threads.of(chat).subscribe(() => {
      const numbers = this.#rows(page).map(numberOf)
      for (const number of numbers.filter((one, at) => numbers.indexOf(one) !== at)) this.#doubles.add(number)
    })
    this.#pages.unshift(page)
  }

  async #close(pages: readonly TestPage[]) {
    // Time for the last tap to be stored; closing sooner could lose a message that the story still
    // expects.
    await this.#relay.clock.advance(safeMs)
    for (const page of pages) page.close()
    this.#pages = this.#pages.filter((page) => !pages.includes(page))
  }

  #write({ files = 0, hasWords = true }) {
    const composer = this.#sending.composers.of(chat)
    if (files) composer.addToAttachmentTray(Array.from({ length: files }, () => file(this.#make())))
    if (hasWords) composer.write(`${this.#make()}`)
    void submitComposer(this.#pages[0]!.messaging, chat)
  }

  readonly #acts: Record<string, () => unknown> = {
    write: () => this.#write({}),
    'send a file with words': () => this.#write({ files: 1 }),
    'send files': () => this.#write({ files: 3, hasWords: false }),
    speak: () => {
      // A recording has no text or name to hold its number, so the length does: number 7 lasts
      // 1007 ms.
      const recording = { blob: new Blob(['sound']), durationMs: 1000 + this.#make() }
      void this.#sending.sendVoiceRecording(chat, recording)
    },
    'send a place': () =>
      void this.#sending.sendChatMessage(chat, { type: 'location', body: `${this.#make()}` }),
    'change the line': () => {
      const line = this.#pick<Line>(['open', 'open', 'cut', 'deaf', 'silent'])
      this.told.push(line)
      this.#relay.change(line)
    },
    'renew the sign-in': () => this.#relay.renewSignIn(),
    'put the phone away': async () => {
      await this.#relay.clock.advance(safeMs)
      const state = this.#pick(['asleep', 'awake'] as const)
      for (const page of this.#pages) page.putAway(state)
      await this.#relay.clock.advance(this.#pick(absences))
      for (const page of this.#pages) page.takeUp()
    },
    'lose the app': async () => {
      await this.#close(this.#pages)
      await this.#open()
    },
    'go to another window': async () => {
      if (this.#pages.length < 2) await this.#open()
      else this.#pages.reverse()
    },
    'close the other window': () => this.#close(this.#pages.slice(1)),
    'send again what has failed': () => this.#sendAgain(),
    'delete one': async () => {
      const row = this.#pick(this.#rows(this.#pages[0]!).filter(({ local }) => local))
      if (!row) return
      this.told.push(`${numberOf(row)}`)
      this.#deleted.add(numberOf(row))
      // Manual time stands still until the act returns, so a discard that waits on the clock must
      // not be awaited alone.
      await Promise.race([this.#sending.discardLocalMessage(chat, row), settled()])
    },
  }

  async #sendAgain() {
    for (const row of this.#rows(this.#pages[0]!))
      if (row.local === 'failed') await this.#sending.retryFailedMessage(row, async () => true)
  }

  /** Everything that happened, and how it stands in the end. */
  async play() {
    await this.#open()
    // The repeats are weights: of 18 entries 4 write and 3 change the line.
    const acts = [...Object.keys(this.#acts), 'write', 'write', 'write', 'change the line', 'change the line']
    for (let step = 0; step < steps; step++) {
      const act = this.#pick(acts)
      this.told.push(act)
      await this.#acts[act]!()
      await this.#relay.clock.advance(this.#pick(pauses))
    }
    this.#relay.change('open')
    for (let tries = 0; tries < 6; tries++) {
      await this.#relay.clock.advance(minute)
      await this.#sendAgain()
      // Retrying works on the first window only, so the six rounds take two windows in turn, three
      // each.
      this.#pages.reverse()
    }
    for (const { messaging } of this.#pages) void messaging.threads.catchUp(chat)
    await this.#relay.clock.advance(minute)
    const arrived = this.#relay.chat.shown
      .filter(({ sender, type }) => sender === 'ann' && type !== 'revoked')
      .map(numberOf)
    // A row that is still local shows its state instead of its number, so an unfinished message
    // can't equal the relay's list.
    const shown = this.#pages.map((page) =>
      this.#rows(page).map((row) => (row.local ? row.local : numberOf(row))),
    )
    // What was deleted may have been at the relay already, and the line too bad to withdraw it.
    const wanted = Array.from({ length: this.#made }, (_, at) => at + 1).filter(
      (number) => !this.#deleted.has(number) || arrived.includes(number),
    )
    return { arrived, wanted, shown, doubles: [...this.#doubles] }
  }
}

/** `STORIES="1000 500"` plays 500 others, from that one on. */
const [first = 1, count = 5] = (process.env.STORIES?.split(' ') ?? []).map(Number)
const seeds = Array.from({ length: count }, (_, at) => first + at)

test.each(seeds)(
  'in story %i each message arrives once, and every window shows all of them',
  async (seed) => {
    const story = new Story(seed)
    const { arrived, doubles, shown, wanted } = await story.play()
    const told = story.told.join('\n')
    // Sorted, because messages may overtake each other on a bad line; comparing whole lists finds
    // missing and repeated numbers alike.
    expect(
      arrived.toSorted((one, other) => one - other),
      told,
    ).toEqual(wanted)
    // Here the relay's own order counts, for each window.
    expect([doubles, shown], told).toEqual([[], shown.map(() => arrived)])
  },
)
