/*
 * Plays random but repeatable stories of somebody who uses a chat on a test phone, and checks what
 * the assistant heard against what was made. `Story` draws one act after another from a seeded
 * source, notes what it expects in its own lists, and moves a manual clock between the acts.
 * Whatever carries words gets a unique number, so a lost, doubled or misplaced message shows up as
 * a difference in lists of numbers. `play` must finish before `wanted` is read, because the
 * expectations grow while the story runs.
 */
import { expect, test } from 'vitest'
import { editableText } from '#agent/render/message/own/resentText.ts'
import { seededRandom } from '#im/data/send/testTroubles.ts'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import { settled } from '#platform/manualClock.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { busy, kind, type Manners, plain } from '../testAssistant.ts'
import { said } from '../testComputer.ts'
import { TestPhoneInUse } from '../testPhoneInUse.ts'

const steps = 60
/** Between two steps. */
const pauses = [0, 0, 20, 60, 150, 300, 600, 1100, 2100, 4000]
const fingerMs = 300
const answerMs = 1000
/** What hasn't left after so many of them never does. */
const mostTries = 30

/** Words, files, places and recordings have numbers, which nothing else looks like. */
const firstNumber = 7_777_001
/**
 * Matches 7777001 to 7777999, which is plenty: an act makes at most one number, and a story has 60
 * steps. Order and repetitions are kept, so something heard twice is found twice.
 */
const numbersIn = (...texts: string[]) => texts.flatMap((text) => text.match(/7777\d{3}/g) ?? [])

/**
 * The order is text, place, files. `send` copies it into `#sent`, so it is also the order in which
 * the assistant has to hear them.
 */
const numbersInComposer = ({ draft }: ConversationCoordinator) => {
  const { text, files = [], place } = draft.snapshot()
  return numbersIn(text, place?.name ?? '', ...files.map(({ name }) => name))
}

/**
 * A recording has no words, so its number travels as the duration.
 */
const recordingOf = (number: string) =>
  ({
    blob: new Blob(['sound']),
    mediaType: 'audio/webm',
    extension: 'webm',
    durationMs: Number(number),
    waveform: [],
  }) as unknown as VoiceDraft

/** Messages that the user can rewrite. */
const waitingWords = ({ localQueue }: ConversationCoordinator) =>
  localQueue.snapshot().entries.flatMap(({ id, text, audio, isAside }) => {
    const typed = audio ? undefined : editableText(text, false, id)
    return typed === undefined ? [] : { id, typed, isAside }
  })

/** Those of them that the computer keeps for its next turn. */
const wordsOnComputer = ({ hostQueue, pending, edits }: ConversationCoordinator) =>
  hostQueue.snapshot().items.flatMap(({ id, text }) => {
    // Only the user's own messages without audio count, and those with an edit already open are
    // passed over.
    const isOwn = pending.snapshot().items.some((message) => message.id === id && !message.audio)
    const typed = isOwn && !edits.has(id) ? editableText(text, false, id) : undefined
    return typed === undefined ? [] : { id, typed }
  })

/** A window of the app, with the conversation while it is open there. */
interface Visit {
  window: ReturnType<TestPhoneInUse['start']>
  chat?: ConversationCoordinator
}

/** Somebody who writes, sends, stops, leaves and returns as it comes, at times in another window. */
class Story {
  readonly #phone
  #here: Visit
  /**
   * Undefined until the first change of windows, and set from then on, which also ends the check
   * of the order.
   */
  #there: Visit | undefined
  readonly #random: () => number
  /**
   * Numbers only grow, so this list is already sorted for the comparison with `all`.
   */
  readonly #made: string[] = []
  #photos = 0
  /** What was typed since something was last sent. */
  #typed: string[] = []
  /**
   * The order in which the numbers should be heard. It is compared only while `#needsNoOrder` is
   * false.
   */
  readonly #sent: string[] = []
  /** What was stopped on its way, and not sent again since. */
  #stopped: string[] = []
  #hasStopped = false
  /** What went on by itself right after a stop. */
  readonly #wentOn: string[] = []
  /** The line breaks once, or the app is killed. */
  #mayBreak = true
  /** The computer began with the old words before it heard of new ones, which stand in their editor. */
  #isStillOpen = false
  readonly #isBusy: boolean
  /** For whoever looks into a story that went wrong. */
  readonly told: string[] = []

  /**
   * Seed and manners settle the whole story, so a failing one can be played again.
   */
  constructor(seed: number, manners: Manners) {
    this.#random = seededRandom(seed)
    this.#isBusy = manners === busy
    this.#phone = new TestPhoneInUse(manners)
    this.#here = { window: this.#phone.start() }
    this.#phone.computer.write(said('m0', 'Hello', 'assistant'))
  }

  /**
   * The list must not be empty, or the result is undefined despite its type; `#step` therefore
   * offers an act only when it has something to work on. With `pauses`, a random 0.37 gives index
   * 3, thus 60 ms.
   */
  #pick = <Item>(items: readonly Item[]) => items[Math.floor(this.#random() * items.length)]!

  #make() {
    const number = String(firstNumber + this.#made.length)
    this.#made.push(number)
    return number
  }

  /**
   * Calls marked `void` are started but not awaited, so the next act can come while they are still
   * under way.
   */
  readonly #acts = {
    type: ({ draft }: ConversationCoordinator) => {
      const word = this.#make()
      this.#typed.push(word)
      draft.write(`${draft.snapshot().text} ${word}`)
    },
    'add a photo': ({ draft }: ConversationCoordinator) => {
      // The counter makes each photo's content different. Photos carry no number and are only
      // counted at the end.
      const dataBase64 = btoa(`photo ${++this.#photos}`)
      draft.attach({ type: 'image', mediaType: 'image/png', dataBase64 })
    },
    'add a file': ({ draft }: ConversationCoordinator) =>
      draft.addFiles([new File(['x'], `${this.#make()}.txt`)]),
    'point to a place': ({ draft }: ConversationCoordinator) =>
      draft.point({ coordinateSystem: 'WGS-84', lat: 31, lng: 121, name: this.#make() }),
    'rewrite what waits': async (chat: ConversationCoordinator) => {
      const { id, typed, isAside } = this.#pick(waitingWords(chat))
      const word = this.#make()
      // A word added to a message set aside must stay unheard too, until the user sends that
      // message.
      if (isAside) this.#stopped.push(word)
      chat.edits.keep(id, { text: `${typed} ${word}` })
      void chat.saveQueuedEdit(id)
      await this.#phone.clock.advance(answerMs)
    },
    'rewrite what waits on the computer': (chat: ConversationCoordinator) => {
      const { id, typed } = this.#pick(wordsOnComputer(chat))
      const word = this.#make()
      // The new word joins an existing message, so it belongs right after that message's last
      // typed number and not at the end. With 7777001 and 7777002 sent, rewriting the first with
      // 7777003 makes the expected order 7777001, 7777003, 7777002.
      this.#sent.splice(this.#sent.indexOf(numbersIn(typed).at(-1)!) + 1, 0, word)
      chat.edits.keep(id, { text: `${typed} ${word}` })
      void chat.keepQueuedHere(id)
      void chat.saveQueuedEdit(id)
    },
    speak: async (chat: ConversationCoordinator) => {
      const number = this.#make()
      // Speaking goes past the composer, so `#typed` stays as it is.
      this.#sent.push(number)
      await chat.voice.take(recordingOf(number))
      void chat.sendVoiceDraft()
    },
    send: (chat: ConversationCoordinator) => {
      // Read before `chat.send()` runs, since afterwards the composer may no longer hold these
      // numbers.
      const sent = numbersInComposer(chat)
      this.#sent.push(...sent)
      this.#typed = []
      // What was stopped and is now sent again may be heard, so it is no longer held against the
      // story.
      this.#stopped = this.#stopped.filter((number) => !sent.includes(number))
      void chat.send()
    },
    stop: async (chat: ConversationCoordinator) => {
      const { messages } = chat.transcript.snapshot()
      // What was heard and what waits must both be noted before `chat.stop()`. Numbers on their
      // way and unheard count as stopped; a number that waited and is heard only within the 300 ms
      // after the stop went on by itself, which `wanted` rules out.
      const heard = this.#heard
      const leaving = numbersIn(JSON.stringify(messages.filter(({ isLeaving }) => isLeaving)))
      this.#stopped.push(...leaving.filter((number) => !heard.includes(number)))
      this.#hasStopped = true
      const waiting = numbersIn(JSON.stringify(chat.localQueue.snapshot().entries))
      void chat.stop()
      await this.#phone.clock.advance(fingerMs)
      this.#wentOn.push(
        ...waiting.filter((number) => this.#heard.includes(number) && !heard.includes(number)),
      )
    },
    leave: () => {
      this.#here.window.leave()
      // Without a chat the next step can only be a return.
      this.#here.chat = undefined
    },
    'go to the other window': async () => {
      // The second window is started at the first change; later the two just swap places. A chat
      // left open in the other window stays open, so `#rest` has to wait for it as well.
      const other = this.#there ?? { window: this.#phone.start() }
      this.#there = this.#here
      this.#here = other
      await this.#phone.clock.advance(fingerMs)
    },
    'lose the line': async () => {
      const { computer, clock } = this.#phone
      // Shared with 'lose the app', so a story has at most one break of either kind.
      this.#mayBreak = false
      computer.cutLink()
      await clock.advance(this.#pick([100, 4000, 30_000]))
      computer.restoreLink()
    },
    'lose the app': () => {
      this.#mayBreak = false
      this.#here.window.kill()
      this.#here = { window: this.#phone.start() }
    },
  }

  /**
   * Read afresh from the assistant each time, so a value kept earlier can be compared with a later
   * one.
   */
  get #heard() {
    return numbersIn(...this.#phone.assistant.heard)
  }

  async #step() {
    const { chat } = this.#here
    if (chat) {
      const { draft, run } = chat
      // An act listed more often is drawn more often. With only text in the composer, nothing
      // running or waiting and no break yet, there are 16 entries, 4 of them 'send', so one step
      // in four sends.
      const act = this.#pick([
        ...(['type', 'type', 'add a photo', 'add a photo', 'add a file', 'speak', 'leave', 'leave'] as const),
        'go to the other window' as const,
        ...(draft.snapshot().place ? [] : (['point to a place'] as const)),
        ...(waitingWords(chat).length > 0 ? (['rewrite what waits'] as const) : []),
        ...(this.#isBusy && wordsOnComputer(chat).length > 0
          ? (['rewrite what waits on the computer'] as const)
          : []),
        ...(draft.isEmpty ? [] : (['send', 'send', 'send', 'send'] as const)),
        ...(run.running ? (['stop', 'stop'] as const) : []),
        ...(this.#mayBreak ? (['lose the line', 'lose the app'] as const) : []),
      ])
      this.told.push(act)
      await this.#acts[act](chat)
      await settled()
    } else await this.#return()
    const ms = this.#pick(pauses)
    this.told.push(`${ms} ms`)
    await this.#phone.clock.advance(ms)
  }

  async #return() {
    this.told.push('return')
    const chat = await this.#here.window.show()
    this.#here.chat = chat
    return chat
  }

  /** Until nothing goes on by itself any more. */
  async #rest(chat: ConversationCoordinator) {
    // Ten seconds pass before the first look, so work that is only about to start gets its chance.
    // A window without a chat counts as finished.
    do await this.#phone.clock.advance(10_000)
    while ([chat, this.#there?.chat].some((chat) => chat?.isUnfinished || chat?.run.running))
  }

  /** Everything that happened, and how it stands in the end. */
  async play() {
    for (let step = 0; step < steps; step++) await this.#step()
    const chat = this.#here.chat ?? (await this.#return())
    await this.#rest(chat)
    const heard = this.#heard
    // Has to be worked out before `#sendWhatWaits`, which sends messages set aside on purpose.
    const heardThoughStopped = this.#stopped.filter((number) => heard.includes(number))
    // Each window shows only what was there when it was opened, and its own.
    for (const { window } of [this.#here, this.#there ?? this.#here]) window.leave()
    await this.#sendWhatWaits(await this.#return())
    this.#here.window.leave()
    return { heardThoughStopped, wentOn: this.#wentOn, ...(await this.#end()) }
  }

  /**
   * Messages set aside go first, one per try, and then the rest of the queue is resumed. What
   * still waits after the last try is missing from `all`, so the story fails.
   */
  async #sendWhatWaits(chat: ConversationCoordinator) {
    const { localQueue, hostQueue } = chat
    for (let tries = 0; tries < mostTries; tries++) {
      const { entries } = localQueue.snapshot()
      const aside = entries.find(({ isAside }) => isAside)
      if (aside) void chat.runQueuedNow(aside.id)
      else if (entries.length + hostQueue.snapshot().items.length > 0) void chat.resumeQueue()
      else return
      await this.#rest(chat)
    }
  }

  async #end() {
    const chat = await this.#here.window.show()
    const { text, attachments } = chat.draft.snapshot()
    const { heard } = this.#phone.assistant
    const inOrder = this.#heard
    this.told.push(...heard)
    const open = numbersIn(...[...chat.edits.all().values()].map(({ text }) => text))
    // A number that is both heard and still in an open editor must count once, or `all` would show
    // it as doubled.
    const unheard = open.filter((number) => !inOrder.includes(number))
    // Must be set before `#needsNoOrder` is read below.
    this.#isStillOpen = unheard.length > 0
    // Each number has to be in exactly one place: heard, in an open editor or in the composer.
    // Photos are the plus signs heard and the attachments left: 'a+b+' splits into three parts,
    // thus two photos. For `typedLast`, two typed words give `slice(-2)`; with none, `slice(-0)`
    // would return everything, so infinity takes its place and gives an empty list.
    return {
      all: [...inOrder, ...unheard, ...numbersInComposer(chat)].toSorted(),
      photos: heard.join('').split('+').length - 1 + attachments.length,
      typedLast: numbersIn(text).slice(-this.#typed.length || Number.POSITIVE_INFINITY),
      inOrder: this.#needsNoOrder || inOrder,
    }
  }

  /** What was stopped leaves when the user says so, and two windows don't wait for each other. */
  get #needsNoOrder() {
    // `#end` and `wanted` both put this in place of the list, so when it is true they compare true
    // with true.
    return this.#hasStopped || this.#there !== undefined || this.#isStillOpen
  }

  get wanted() {
    return {
      heardThoughStopped: [],
      wentOn: [],
      all: this.#made,
      photos: this.#photos,
      typedLast: this.#typed,
      inOrder: this.#needsNoOrder || this.#sent,
    }
  }
}

/** Those that have gone wrong before; `STORIES="1000 500"` plays 500 others, from that one on. */
const [first = 0, count = 0] = (process.env.STORIES?.split(' ') ?? []).map(Number)
/**
 * `STORIES="1000 500"` gives the seeds 1000 to 1499. Without a count the fixed list is played.
 */
const seeds = count
  ? Array.from({ length: count }, (_, at) => first + at)
  : [
      17, 251, 317, 396, 700_023, 720_016, 730_044, 740_010, 740_022, 740_029, 740_033, 810_141, 840_059,
      930_013,
    ]

const stories = seeds.flatMap((seed) => [
  [seed, 'tells what it does', kind] as const,
  [seed, 'promises nothing', plain] as const,
])

/** On such a computer messages wait, and can be rewritten there. */
const busyStories = (count ? seeds : [17, 251, 5023, 5117, 7082]).map(
  (seed) => [seed, 'takes one after the other', busy] as const,
)

// Without `STORIES` this makes 33 tests: 14 seeds with two kinds of manners, and 5 seeds on a busy
// computer.
test.each([...stories, ...busyStories])(
  'in story %i with a computer that %s each message is heard once, and the composer holds what was typed last',
  async (seed, _, manners) => {
    const story = new Story(seed, manners)
    const end = await story.play()
    // The acts, the pauses and what was heard become the failure message, so the course of the
    // story can be followed.
    expect(end, story.told.join('\n')).toEqual(story.wanted)
  },
)
