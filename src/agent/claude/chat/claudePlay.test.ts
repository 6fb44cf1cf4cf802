/*
 * Drives a chat through forty random moves on a bad line and then checks that no word is lost or
 * run twice. A Player sends numbered words through the real conversation to a TestMac, and after
 * each move the manual clock jumps, so nothing waits in real time. lookAround has to come last: it
 * mends the line, ends what runs and gathers what still stands in drafts and queues. The test then
 * weighs what was sent against what the Mac began and what was left.
 */
import { expect, test } from 'vitest'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import { TestMac, words } from './testMac.ts'

/** Somebody who writes wherever they like, on a bad line, while the app does what it has to. */
class Player {
  readonly mac = new TestMac()
  readonly sent: string[] = []
  readonly #doubted = new Set<string>()
  readonly #questions = new Set<(agrees: boolean) => void>()
  #chat = this.mac.open()

  constructor(private seed: number) {
    this.mac.trusted.add('/projects/new')
  }

  /** The same for the same seed. */
  random(below: number) {
    // The product stays below 2^53 and is therefore exact, and a seed from 1 to 15 never turns
    // into 0. Seed 1 gives 48271, and 48271 % 16 is 15, so its first move is the last of #moves.
    this.seed = (this.seed * 48271) % 2147483647
    return this.seed % below
  }

  #oneOf = <Item>(items: readonly Item[]) => items[this.random(items.length)]!

  #open(session: string) {
    this.#chat.close()
    this.#chat = this.mac.open(session, '/projects/new')
  }

  get typed() {
    return this.#chat.outbox.snapshot().draft.snapshot().text.split(/\s+/)
  }

  async #say() {
    const word = `word${this.sent.length}.`
    this.sent.push(word)
    // Whoever was told of a trouble looks before sending the same again.
    const kept = this.typed.filter((one) => !this.#doubted.has(one) || !this.begun.includes(one))
    this.#chat.outbox.snapshot().draft.write([...kept, word].join(' ').trim())
    await this.#chat.send()
  }

  get begun() {
    return this.mac.begun.flatMap((prompt) => prompt.split(/\s+/))
  }

  #hinder() {
    const order = this.#oneOf(['claude.run', 'claude.create', 'claude.sessions.get', 'claude.sessions.list'])
    const troubles = [
      'lost',
      'late',
      new RelayLinkError('连接已断开'),
      new HostReplyError('额度已用完'),
    ] as const
    this.mac.refuse[order] = this.#oneOf(troubles)
  }

  /** Whether AI may be used is asked, and every message waits for that. */
  #ask() {
    // Messages that ask from now on share this one open promise. A later #ask replaces it for new
    // messages while older ones still wait on theirs, so the answers are kept in a set.
    const question = new Promise<boolean>((resolve) => this.#questions.add(resolve))
    this.mac.consents = () => question
  }

  #agree() {
    for (const answer of this.#questions) answer(true)
    this.#questions.clear()
  }

  readonly #moves = [
    () => this.#say(),
    () => this.#say(),
    () => this.#open(this.#oneOf(['', ...this.mac.sessions.map(({ id }) => id)])),
    () => this.#open(''),
    () => this.#hinder(),
    () => this.mac.turn?.say(words('working')),
    () => this.mac.turn && this.mac.finish(),
    () => this.mac.turn && this.mac.finish(),
    () => this.mac.cutLink(),
    () => this.mac.goAway(),
    () => this.mac.restoreLink(),
    () => this.mac.restoreLink(),
    () => this.#chat.run.stop(),
    () => this.#ask(),
    () => this.#agree(),
    () => this.#agree(),
  ]

  async play(moves: number) {
    for (let move = 0; move < moves; move++) {
      await this.#oneOf(this.#moves)()
      // Of these only 7000 outlasts the 5000 ms after which a late order is carried out; after a
      // shorter step other moves can come first.
      await this.mac.clock.advance(this.#oneOf([10, 10, 300, 7000]))
      if (this.#chat.snapshot().error) for (const word of this.typed) this.#doubted.add(word)
    }
  }

  /** All is well again, and the user looks into each chat: what is written there and waits. */
  async lookAround() {
    const { mac } = this
    for (const order of Object.keys(mac.refuse)) delete mac.refuse[order]
    this.#agree()
    await mac.restoreLink()
    const left: string[] = []
    // Read anew at each step, since a waiting message may begin a session during the walk.
    // Sessions are only appended, so places already seen keep their index.
    const places = () => ['', ...mac.sessions.map(({ id }) => id)]
    for (let place = 0; place < places().length; place++) {
      this.#open(places()[place]!)
      await mac.clock.advance(15_000)
      while (mac.turn) {
        await mac.finish()
        await mac.clock.advance(15_000)
      }
      const { draft, queue } = this.#chat.outbox.snapshot()
      left.push(draft.snapshot().text, ...queue.snapshot().entries.map(({ text }) => text))
    }
    return left.flatMap((text) => text.split(/\s+/))
  }
}

test.each(Array.from({ length: 15 }, (_, i) => i + 1))(
  'whatever happens, no message vanishes and none runs twice (%i)',
  async (seed) => {
    const player = new Player(seed)
    await player.play(40)
    const left = await player.lookAround()
    const { begun, sent } = player
    // In a, b, a the last word sits at 2 but is first found at 0, so it is reported as run twice.
    expect(begun.filter((word, at) => begun.indexOf(word) < at)).toEqual([])
    expect(sent.filter((word) => !begun.includes(word) && !left.includes(word))).toEqual([])
  },
)
