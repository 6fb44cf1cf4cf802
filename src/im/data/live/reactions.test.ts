/*
 * Plays taps and lists against each other on a manual clock, with a relay whose lists lag behind
 * its true state. A post toggles the one reaction and sends an event soon after, while a GET still
 * gives the state of lagMs ago. The tests check that the view never flickers back to an old list,
 * that the relay ends up as the user wished, and that the requests stop.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Notice } from '../Notice.ts'
import { News } from '../news/News.ts'
import { Reactions } from './Reactions.ts'

type Answer = 'lost' | 'nothing heard' | 'twice' | 'usual'

/** A relay whose lists are as they were some time ago. */
class LateRelay {
  readonly clock = new ManualClock()
  readonly news = new News(() => 'g:1')
  readonly notice = new Notice(this.clock)
  /**
   * The entry at 0 is what lists show until a turn is older than the lag. The clock must stand at
   * lagMs or later when the first answer is due, or no entry is found and ask fails.
   */
  readonly #states: { at: number; isOn: boolean }[] = [{ at: 0, isOn: false }]
  readonly answers: Answer[] = []
  readonly asked: string[] = []

  constructor(private readonly lagMs: number) {}

  get isOn() {
    return this.#states.at(-1)!.isOn
  }

  #turn() {
    this.#states.push({ at: this.clock.now(), isOn: !this.isOn })
    // The event comes after 20 ms, before the post's own answer at 40 ms and, with a lag, long
    // before a list shows the turn.
    this.clock.after(20, () => this.news.tell('reactions', 'g:1', true))
  }

  ask = async (method: string) => {
    this.asked.push(method)
    await new Promise<void>((resolve) => this.clock.after(40, resolve))
    const { isOn } = this.#states.findLast(({ at }) => at <= this.clock.now() - this.lagMs)!
    if (method === 'GET') return { ok: { reactions: isOn ? [{ seq: 1, emoji: '👍', username: 'ann' }] : [] } }
    // Only posts use up the prepared answers, as a GET has returned by now; once they run out,
    // posts go as usual.
    const answer = this.answers.shift() ?? 'usual'
    if (answer !== 'nothing heard') this.#turn()
    // Two turns leave the relay as it was, though it answers that all went well. With "lost" it is
    // the reverse: the turn happens and the answer is an error.
    if (answer === 'twice') this.#turn()
    return answer === 'lost' || answer === 'nothing heard'
      ? { error: 'Bad gateway', status: 502 }
      : { ok: { ok: true } }
  }
}

// Taps are in milliseconds and must be multiples of 100 to be met by the loop. A second post for
// one tap is the repair: after "nothing heard" the relay is still off, after "twice" it is off
// again, and one more post turns it on.
test.each<[string, { lagMs: number; taps: number[]; answers?: Answer[]; posts: number }]>([
  ['at once', { lagMs: 0, taps: [0], posts: 1 }],
  ['late', { lagMs: 3000, taps: [0], posts: 1 }],
  ['very late', { lagMs: 8000, taps: [0], posts: 1 }],
  ['late, after a change of mind', { lagMs: 3000, taps: [0, 300], posts: 2 }],
  ['late, after two', { lagMs: 8000, taps: [0, 300, 1500], posts: 3 }],
  ['late, when it is taken back in between', { lagMs: 3000, taps: [0, 3500], posts: 2 }],
  ['late, though its answer was lost', { lagMs: 3000, taps: [0], answers: ['lost'], posts: 1 }],
  ['never, as the relay heard nothing', { lagMs: 3000, taps: [0], answers: ['nothing heard'], posts: 2 }],
  ['never, as the relay heard it twice', { lagMs: 3000, taps: [0], answers: ['twice'], posts: 2 }],
])('a reaction that the list has %s shows as it was tapped, and comes to be so', async (_, story) => {
  const { answers = [], lagMs, posts, taps } = story
  const relay = new LateRelay(lagMs)
  const { asked, clock, news, notice } = relay
  relay.answers.push(...answers)
  const signIn = { me: 'ann', isCurrent: () => true, ask: relay.ask }
  const chat = new Reactions({ news, notice, signIn, surroundings: { clock } }).of('g:1')
  let isWanted = false
  for (let ms = 0; ms < 40_000; ms += 100) {
    if (taps.includes(ms)) {
      void chat.react(1, '👍')
      isWanted = !isWanted
    }
    // At each step, the moment of the tap included, the view must match the wish. The time is
    // compared along with it so that a failure tells when it went wrong.
    expect([ms, chat.snapshot().bySeq.has(1)]).toEqual([ms, isWanted])
    await clock.advance(100)
  }
  expect([relay.isOn, notice.snapshot().text]).toEqual([isWanted, ''])
  expect(asked.filter((method) => method === 'POST')).toHaveLength(posts)
  expect(asked.length).toBeLessThan(20)
  asked.length = 0
  // Ten more minutes without a single request: once list and wish agree, asking has to end.
  await clock.advance(600_000)
  expect(asked).toEqual([])
})

test.each([0, 3000, 8000])(
  'what others react shows soon, also in lists that are %i ms late',
  async (lagMs) => {
    const relay = new LateRelay(lagMs)
    const { asked, clock, news, notice } = relay
    const signIn = { me: 'lin', isCurrent: () => true, ask: relay.ask }
    const chat = new Reactions({ news, notice, signIn, surroundings: { clock } }).of('g:1')
    // Asked of the relay directly, past Reactions, this is somebody else's tap: the list names
    // ann, while the user here is lin.
    void relay.ask('POST')
    await clock.advance(lagMs + 2500)
    expect(chat.snapshot().bySeq.get(1)).toHaveLength(1)
    // One more, just as the list shows the first.
    void relay.ask('POST')
    await clock.advance(lagMs + 2500)
    expect(chat.snapshot().bySeq.size).toBe(0)
    await clock.advance(60_000)
    // The two posts made above count too, which leaves fewer than 14 list requests with a lag and
    // fewer than three without.
    expect(asked.length).toBeLessThan(lagMs ? 16 : 5)
  },
)

test('a reaction that no list ever shows is posted again only once', async () => {
  // With an hour's lag each list within the minute below still shows the first state. Taking ask
  // out of the relay works because it is an arrow function and keeps its this.
  const { ask, asked, clock, news, notice } = new LateRelay(3_600_000)
  const signIn = { me: 'ann', isCurrent: () => true, ask }
  void new Reactions({ news, notice, signIn, surroundings: { clock } }).of('g:1').react(1, '👍')
  await clock.advance(60_000)
  expect(asked.filter((method) => method === 'POST')).toHaveLength(2)
})
