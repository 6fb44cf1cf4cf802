import { expect, test } from 'vitest'
import { seededRandom } from '#im/data/send/testTroubles.ts'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import { settled } from '#platform/manualClock.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { said } from '../testComputer.ts'
import { TestPhoneInUse } from '../testPhoneInUse.ts'

const steps = 60
/** Between two steps. */
const pauses = [0, 0, 20, 60, 150, 300, 600, 1100, 2100, 4000]
const fingerMs = 100

/** Words, files and recordings have numbers, which nothing else looks like. */
const firstNumber = 7_777_001
const numbersIn = (...texts: string[]) => texts.flatMap((text) => text.match(/7777\d{3}/g) ?? [])

const numbersInComposer = ({ draft }: ConversationCoordinator) => {
  const { text, files = [] } = draft.snapshot()
  return numbersIn(text, ...files.map(({ name }) => name))
}

const recordingOf = (number: string) =>
  ({
    blob: new Blob(['sound']),
    mediaType: 'audio/webm',
    extension: 'webm',
    durationMs: Number(number),
    waveform: [],
  }) as unknown as VoiceDraft

/** Somebody who writes, sends, stops, leaves and returns as it comes. */
class Story {
  readonly #phone = new TestPhoneInUse()
  #window = this.#phone.start()
  #chat: ConversationCoordinator | undefined
  readonly #random: () => number
  readonly #made: string[] = []
  #photos = 0
  /** What was typed since something was last sent. */
  #typed: string[] = []
  readonly #sent: string[] = []
  /** What was stopped on its way, and not sent again since. */
  #stopped: string[] = []
  #hasStopped = false
  /** The line breaks once, or the app is killed. */
  #mayBreak = true
  /** For whoever looks into a story that went wrong. */
  readonly told: string[] = []

  constructor(seed: number) {
    this.#random = seededRandom(seed)
    this.#phone.computer.write(said('m0', 'Hello', 'assistant'))
  }

  #pick = <Item>(items: readonly Item[]) => items[Math.floor(this.#random() * items.length)]!

  #make() {
    const number = String(firstNumber + this.#made.length)
    this.#made.push(number)
    return number
  }

  readonly #acts = {
    type: ({ draft }: ConversationCoordinator) => {
      const word = this.#make()
      this.#typed.push(word)
      draft.write(`${draft.snapshot().text} ${word}`)
    },
    'add a photo': ({ draft }: ConversationCoordinator) => {
      const dataBase64 = btoa(`photo ${++this.#photos}`)
      draft.attach({ type: 'image', mediaType: 'image/png', dataBase64 })
    },
    'add a file': ({ draft }: ConversationCoordinator) =>
      draft.addFiles([new File(['x'], `${this.#make()}.txt`)]),
    speak: async (chat: ConversationCoordinator) => {
      const number = this.#make()
      this.#sent.push(number)
      await chat.voice.take(recordingOf(number))
      void chat.sendVoiceDraft()
    },
    send: (chat: ConversationCoordinator) => {
      const sent = numbersInComposer(chat)
      this.#sent.push(...sent)
      this.#typed = []
      this.#stopped = this.#stopped.filter((number) => !sent.includes(number))
      void chat.send()
    },
    stop: async (chat: ConversationCoordinator) => {
      const { messages } = chat.transcript.snapshot()
      const heard = this.#heard
      const leaving = numbersIn(JSON.stringify(messages.filter(({ isLeaving }) => isLeaving)))
      this.#stopped.push(...leaving.filter((number) => !heard.includes(number)))
      this.#hasStopped = true
      void chat.stop()
      await this.#phone.clock.advance(fingerMs)
    },
    leave: () => {
      this.#window.leave()
      this.#chat = undefined
    },
    'lose the line': async () => {
      const { computer, clock } = this.#phone
      this.#mayBreak = false
      computer.cutLink()
      await clock.advance(this.#pick([100, 4000, 30_000]))
      computer.restoreLink()
    },
    'lose the app': () => {
      this.#mayBreak = false
      this.#window.kill()
      this.#window = this.#phone.start()
      this.#chat = undefined
    },
  }

  get #heard() {
    return numbersIn(...this.#phone.assistant.heard)
  }

  async #step() {
    if (this.#chat) {
      const { draft, run } = this.#chat
      const act = this.#pick([
        ...(['type', 'type', 'add a photo', 'add a photo', 'add a file', 'speak', 'leave', 'leave'] as const),
        ...(draft.isEmpty ? [] : (['send', 'send', 'send', 'send'] as const)),
        ...(run.running ? (['stop', 'stop'] as const) : []),
        ...(this.#mayBreak ? (['lose the line', 'lose the app'] as const) : []),
      ])
      this.told.push(act)
      await this.#acts[act](this.#chat)
      await settled()
    } else this.#chat = await this.#return()
    const ms = this.#pick(pauses)
    this.told.push(`${ms} ms`)
    await this.#phone.clock.advance(ms)
  }

  #return() {
    this.told.push('return')
    return this.#window.show()
  }

  /** Until nothing goes on by itself any more. */
  async #rest(chat: ConversationCoordinator) {
    do await this.#phone.clock.advance(10_000)
    while (chat.isUnfinished || chat.run.running)
  }

  /** Everything that happened, and how it stands in the end. */
  async play() {
    for (let step = 0; step < steps; step++) await this.#step()
    const chat = this.#chat ?? (await this.#return())
    await this.#rest(chat)
    const heard = this.#heard
    const heardThoughStopped = this.#stopped.filter((number) => heard.includes(number))
    await this.#sendWhatWaits(chat)
    this.#window.leave()
    return { heardThoughStopped, ...(await this.#end()) }
  }

  async #sendWhatWaits(chat: ConversationCoordinator) {
    const { localQueue, hostQueue } = chat
    for (;;) {
      const { entries } = localQueue.snapshot()
      const aside = entries.find(({ isAside }) => isAside)
      if (aside) void chat.runQueuedNow(aside.id)
      else if (entries.length + hostQueue.snapshot().items.length > 0) void chat.resumeQueue()
      else return
      await this.#rest(chat)
    }
  }

  async #end() {
    const chat = await this.#window.show()
    const { text, attachments } = chat.draft.snapshot()
    const { heard } = this.#phone.assistant
    const inOrder = this.#heard
    this.told.push(...heard)
    return {
      all: [...inOrder, ...numbersInComposer(chat)].toSorted(),
      photos: heard.join('').split('+').length - 1 + attachments.length,
      typedLast: numbersIn(text).slice(-this.#typed.length || Number.POSITIVE_INFINITY),
      // What was stopped leaves when the user says so.
      inOrder: this.#hasStopped || inOrder,
    }
  }

  get wanted() {
    return {
      heardThoughStopped: [],
      all: this.#made,
      photos: this.#photos,
      typedLast: this.#typed,
      inOrder: this.#hasStopped || this.#sent,
    }
  }
}

/** Those that have gone wrong before; `STORIES="1000 500"` plays 500 others, from that one on. */
const [first = 0, count = 0] = (process.env.STORIES?.split(' ') ?? []).map(Number)
const seeds = count
  ? Array.from({ length: count }, (_, at) => first + at)
  : [1, 7, 32_144, 32_176, 33_038, 33_068]

test.each(seeds)(
  'in story %i each message is heard once, and the composer holds what was typed last',
  async (seed) => {
    const story = new Story(seed)
    const end = await story.play()
    expect(end, story.told.join('\n')).toEqual(story.wanted)
  },
)
